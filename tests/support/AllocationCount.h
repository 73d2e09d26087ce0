#pragma once

#include <atomic>
#include <cstdlib>
#include <new>

/// Counts what the whole program takes from `new`, the library included. For one test file of a program.
inline std::atomic<int> allocationCount;
inline std::atomic<size_t> allocatedBytes;

[[gnu::noinline]] void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    ++allocationCount;
    allocatedBytes += size;
    return std::malloc(size != 0 ? size : 1);
}
[[gnu::noinline]] void* operator new(std::size_t size) {
    if (void* block = operator new(size, std::nothrow)) return block;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* block) noexcept { std::free(block); }
[[gnu::noinline]] void operator delete(void* block, std::size_t) noexcept { std::free(block); }
