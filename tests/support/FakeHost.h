#pragma once

#include "Components/ProcessMemory.h"

#include <algorithm>
#include <cstring>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <vector>

/// The host side of an instance: a process memory of 32-bit words, a log of all calls, and answers that a
/// test may take away. Hand `Call` and `Refcon()` to the instance.
class FakeHost {
public:
    using Buffer = KPAPI_PROCESS_MEMORY::BUFFER_HEADER;

    struct Entry {
        int operation;
        void *a, *b, *c;
    };

    ~FakeHost() {
        for (Buffer* buffer : live) Delete(buffer);
    }

    static int Call(int operation, int64_t refcon, void* a, void* b, void* c) {
        return reinterpret_cast<FakeHost*>(refcon)->Handle(operation, a, b, c);
    }
    int64_t Refcon() { return reinterpret_cast<int64_t>(this); }

    /// The operations in the order in which they came.
    std::vector<int> Operations() const {
        std::vector<int> operations;
        for (const Entry& entry : log) operations.push_back(entry.operation);
        return operations;
    }
    size_t Count(int operation) const {
        return size_t(std::ranges::count(log, operation, &Entry::operation));
    }
    void Forget() {
        log.clear();
        requests.clear();
    }

    template <class T> T Word(int memorySpace, int offset) {
        T value;
        std::memcpy(&value, Place(memorySpace, offset), sizeof value);
        return value;
    }
    template <class T> void SetWord(int memorySpace, int offset, T value) {
        std::memcpy(Place(memorySpace, offset), &value, sizeof value);
    }

    // Both grow without moving what they hold: after millions of calls, that would last seconds under the lock.
    std::deque<Entry> log;
    std::deque<Buffer> requests;               ///< what was asked for, without data
    std::set<Buffer*> live;                    ///< not freed yet
    std::function<bool(const Buffer&)> grants; ///< none: every request is granted
    std::function<void()> onSend;              ///< buffers arrive
    std::function<void(const Entry&)> onOther; ///< answers what this host doesn't know
    bool answersQueries = true;
    KCFourCC dspType{"    "};

private:
    char* Place(int memorySpace, int offset) {
        std::vector<char>& memory = m_Memory[memorySpace];
        if (memory.size() < size_t(offset + 1) * 4) memory.resize(size_t(offset + 1) * 4);
        return &memory[size_t(offset) * 4];
    }

    static void Delete(Buffer* buffer) {
        delete[] buffer->m_Data;
        delete buffer;
    }

    int Handle(int operation, void* a, void* b, void* c) {
        using namespace KPAPI_PROCESS_MEMORY;
        std::unique_lock guard(m_Lock); // instances call on any thread
        log.push_back({operation, a, b, c});
        auto* chain = static_cast<Buffer*>(a);
        switch (operation) {
        case eHostAllocate: return Allocate(*chain, *static_cast<Buffer**>(c));
        case eHostExecute:
        case eHostExecuteNow:
            if (onSend) onSend();
            for (; chain; chain = chain->m_Next) Execute(*chain);
            return 0;
        case eHostChain: {
            auto* second = static_cast<Buffer*>(b);
            if (chain && second) {
                Buffer* last = chain;
                while (last->m_Next) last = last->m_Next;
                last->m_Next = second;
            }
            *static_cast<Buffer**>(c) = chain ? chain : second;
            return 0;
        }
        case eHostFree:
            while (chain) {
                Buffer* next = chain->m_Next;
                live.erase(chain);
                Delete(chain);
                chain = next;
            }
            return 0;
        case eHostGetDSPType:
            if (answersQueries) *static_cast<KCFourCC*>(c) = dspType;
            return answersQueries ? 0 : -1;
        default:
            guard.unlock();
            if (onOther) onOther({operation, a, b, c});
            return onOther ? 0 : -1;
        }
    }

    int Allocate(const Buffer& request, Buffer*& out) {
        requests.push_back(request);
        if (grants && !grants(request)) return -1;
        out = new Buffer(request);
        out->m_Data = new char[size_t(std::max(request.m_Size, 0)) * 4 + 1];
        std::memset(out->m_Data, 0x55, size_t(std::max(request.m_Size, 0)) * 4);
        live.insert(out);
        return 0;
    }

    /// 0 writes, 1 reads, 2 exchanges, 4 fills.
    void Execute(Buffer& buffer) {
        for (int i = 0; i < buffer.m_Size; ++i) {
            char* place = Place(buffer.m_MemorySpace, buffer.m_Offset + i);
            char* word = buffer.m_Data + (buffer.m_MemoryOperation == 4 ? 0 : i * 4);
            if (buffer.m_MemoryOperation == 1)
                std::memcpy(word, place, 4);
            else if (buffer.m_MemoryOperation == 2)
                std::swap_ranges(word, word + 4, place);
            else
                std::memcpy(place, word, 4);
        }
    }

    std::map<int, std::vector<char>> m_Memory;
    std::recursive_mutex m_Lock;
};
