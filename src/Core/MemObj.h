#pragma once

#include "Export.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <limits>
#include <new>
#include <type_traits>
#include <utility>

namespace kvKelvoV13_1_0_186 {

/// Raw blocks and the two classes that own them. Every `int` result is an error code, 0 is success; a refused
/// allocation is reported, never thrown.
namespace Utils {

/// An uninitialised block; null for size 0 and when there is no memory.
KELVO_API void* NewKTPtr(std::uint64_t size);
/// The same, filled with zeros.
KELVO_API void* NewKTPtrClear(std::uint64_t size);
/// Keeps the content up to the smaller size. After a failure `block` is still the old one.
KELVO_API int ResizeKTPtr(void*& block, std::uint64_t newSize);
KELVO_API int DuplicateKTPtr(const void* source, std::uint64_t size, void*& out);
/// Releases the block and sets the pointer to null.
KELVO_API void DisposeKTPtr(void*& block);

/// Bytes that the machine can still give out, swap included.
KELVO_API int GetPhysicalMemoryRawData(std::uint64_t& total, std::uint64_t& available, std::uint64_t& used);
/// Address space of this process.
KELVO_API int GetVirtualMemoryRawData(std::uint64_t& total, std::uint64_t& available, std::uint64_t& used);
/// Used part from 0 to 100. The last 7 % of the address space already count as full.
KELVO_API int GetNormalizedMemoryUsagePercent(double& percent, bool virtualSpace);
/// The rule behind it, for a machine that has so much left.
KELVO_API double NormalizeMemoryUsage(double availablePercent, bool virtualSpace);

/// Lets standard containers live in these blocks.
template <typename T> struct KTPtrSTLAllocator {
    static_assert(alignof(T) <= alignof(std::max_align_t));
    using value_type = T;

    KTPtrSTLAllocator() = default;
    template <typename U> KTPtrSTLAllocator(const KTPtrSTLAllocator<U>&) {}

    T* allocate(std::size_t count) {
        if (count > std::numeric_limits<std::size_t>::max() / sizeof(T)) throw std::bad_alloc();
        void* block = NewKTPtr(count * sizeof(T));
        if (!block && count != 0) throw std::bad_alloc();
        return static_cast<T*>(block);
    }
    void deallocate(T* items, std::size_t) {
        void* block = items;
        DisposeKTPtr(block);
    }
    template <typename U> bool operator==(const KTPtrSTLAllocator<U>&) const { return true; }
};

/// Owns a block of fixed length. Without memory it is empty.
class KELVO_API KCStConstMemObj {
public:
    explicit KCStConstMemObj(std::uint64_t length);
    KCStConstMemObj(const void* data, std::uint64_t length);
    KCStConstMemObj(const KCStConstMemObj& other) : KCStConstMemObj(other.m_Ptr, other.m_Length) {}
    KCStConstMemObj& operator=(const KCStConstMemObj&) = delete;
    ~KCStConstMemObj() { DisposeKTPtr(m_Ptr); }

    void* GetPtr() { return m_Ptr; }
    const void* GetPtr() const { return m_Ptr; }
    void* GetPtrEnd() { return static_cast<char*>(m_Ptr) + m_Length; }
    const void* GetPtrEnd() const { return static_cast<const char*>(m_Ptr) + m_Length; }
    std::uint64_t GetPtrSize() const { return m_Length; }
    bool Empty() const { return m_Length == 0 || !m_Ptr; }
    /// The difference of the lengths; for equally long blocks the order of their bytes.
    static int Compare(const KCStConstMemObj& a, const KCStConstMemObj& b);

    void Memset(char c);

protected:
    KCStConstMemObj() = default;

    void* m_Ptr = nullptr;
    std::uint64_t m_Length = 0;
};

/// Owns a growable run of bytes. The block only grows; a smaller length keeps it. An operation that fails
/// leaves everything as it was. Data may come from inside the block itself.
class KELVO_API KCStMemObj : public KCStConstMemObj {
public:
    KCStMemObj() = default;
    explicit KCStMemObj(std::uint64_t size) : KCStConstMemObj(size), m_Allocated(m_Length) {}
    KCStMemObj(const void* data, std::uint64_t length)
        : KCStConstMemObj(data, length), m_Allocated(m_Length) {}
    KCStMemObj(const KCStConstMemObj& other) : KCStConstMemObj(other), m_Allocated(m_Length) {}
    KCStMemObj(const KCStMemObj& other) : KCStConstMemObj(other), m_Allocated(m_Length) {}
    KCStMemObj(KCStMemObj&& other) noexcept { Swap(*this, other); }
    /// When the block can't grow, only as many bytes as it held before are copied.
    KCStMemObj& operator=(const KCStConstMemObj& other);
    KCStMemObj& operator=(const KCStMemObj& other) {
        return *this = static_cast<const KCStConstMemObj&>(other);
    }
    KCStMemObj& operator=(KCStMemObj&& other) noexcept {
        TakeOver(other);
        return *this;
    }

    std::uint64_t GetAllocatedPtrSize() const { return m_Allocated; }
    bool operator==(const KCStMemObj& other) const { return Compare(*this, other) == 0; }

    /// These allocate exactly what they need.
    int Append(const KCStMemObj& other) {
        return Append(static_cast<const char*>(other.m_Ptr), other.m_Length);
    }
    int Append(const char* data, std::uint64_t n);
    int Assign(const char* data, std::uint64_t n);
    int Assign(const char* begin, const char* end) {
        return Assign(begin, static_cast<std::uint64_t>(end - begin));
    }
    int ReservePtr(std::uint64_t n) { return n <= m_Allocated ? 0 : Grow(n); }
    int ReserveHeadroom(std::uint64_t n);
    int ResizePtr(std::uint64_t n);
    int ResizePtrDelta(std::uint64_t delta);
    /// Pads the length up to a multiple of `alignment`; 0 pads nothing.
    int ResizePtrAlign(std::uint64_t alignment, char fill);

    /// These allocate twice the need, for many small additions.
    int AppendAndReserve(const KCStMemObj& other) {
        return AppendAndReserve(static_cast<const char*>(other.m_Ptr), other.m_Length);
    }
    int AppendAndReserve(const char* data, std::uint64_t n);
    /// Adds `n` bytes for the caller to fill. Null, with the length unchanged, when there is no memory.
    void* InPlaceAppendAndReserve(std::uint64_t n) {
        if (n > m_Allocated - m_Length && MakeRoom(n) != 0) return nullptr;
        void* added = GetPtrEnd();
        m_Length += n;
        return added;
    }

    static void Swap(KCStMemObj& a, KCStMemObj& b) noexcept {
        std::swap(a.m_Ptr, b.m_Ptr);
        std::swap(a.m_Length, b.m_Length);
        std::swap(a.m_Allocated, b.m_Allocated);
    }
    /// Takes the block of `other` and leaves that empty.
    void TakeOver(KCStMemObj& other) noexcept {
        KCStMemObj taken(std::move(other));
        Swap(*this, taken);
    }
    /// The caller owns the block from here on; this object is empty.
    void GiveAway(void*& block, std::uint64_t& length);
    /// Becomes empty without releasing the block, which belongs to somebody else by now.
    void Forget();
    void DisposePtr();

private:
    int Grow(std::uint64_t newAllocated);
    int MakeRoom(std::uint64_t n);

    std::uint64_t m_Allocated = 0;
};

/// Reads a block as an array of records.
template <typename T> class KCStMemObjVecConst {
    static_assert(std::is_trivially_copyable_v<T>);

public:
    explicit KCStMemObjVecConst(const KCStMemObj& block) : m_Block(block) {}

    const T* begin() const { return static_cast<const T*>(m_Block.GetPtr()); }
    const T* end() const { return begin() + size(); }
    std::uint64_t size() const { return m_Block.GetPtrSize() / sizeof(T); }
    std::uint64_t capacity() const { return m_Block.GetAllocatedPtrSize() / sizeof(T); }
    const T& operator[](std::uint64_t i) const { return begin()[i]; }

protected:
    const KCStMemObj& m_Block;
};

/// Reads and changes a block as an array of records.
template <typename T> class KCStMemObjVec : public KCStMemObjVecConst<T> {
public:
    explicit KCStMemObjVec(KCStMemObj& block) : KCStMemObjVecConst<T>(block), m_Changeable(block) {}
    using KCStMemObjVecConst<T>::size;
    using KCStMemObjVecConst<T>::capacity;

    T* begin() const { return static_cast<T*>(m_Changeable.GetPtr()); }
    T* end() const { return begin() + size(); }
    T& operator[](std::uint64_t i) const { return begin()[i]; }

    int push_back(const T& item) {
        const T added = item; // may be one of our own
        if (const int error = reserve(size() + 1)) return error;
        if (const int error = m_Changeable.ResizePtrDelta(sizeof(T))) return error;
        std::memcpy(end() - 1, &added, sizeof(T));
        return 0;
    }
    /// At least doubles the capacity when it has to grow.
    int reserve(std::uint64_t n) {
        if (n <= capacity()) return 0;
        const std::uint64_t records = std::max(n, 2 * capacity());
        constexpr std::uint64_t most = std::numeric_limits<std::uint64_t>::max();
        return m_Changeable.ReservePtr(records > most / sizeof(T) ? most : records * sizeof(T));
    }

private:
    KCStMemObj& m_Changeable;
};

} // namespace Utils
} // namespace kvKelvoV13_1_0_186
