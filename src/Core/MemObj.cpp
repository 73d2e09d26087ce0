/*
 * Hands out raw blocks of the C heap, builds a fixed and a growable owner on them, and turns the
 * platform's memory figures into totals and percentages. The growable owner enlarges its block
 * only through Grow and keeps its length within the allocated size, which the subtractions in its
 * room checks rely on. Append and Assign note where their data lies before they reserve, since
 * growing can move the block.
 */
#include "Core/MemObj.h"

#include "Core/Errors.h"

#include "Platform/process.h"

#include <cmath>
#include <cstdlib>

namespace kvKelvoV13_1_0_186 {
namespace Utils {

namespace {

constexpr std::uint64_t Most = std::numeric_limits<std::uint64_t>::max();

/// A sum of sizes that would wrap becomes a size that no allocation grants.
std::uint64_t Sum(std::uint64_t a, std::uint64_t b) { return b > Most - a ? Most : a + b; }

/// Where data lies inside a block that may move while the data is needed.
class Source {
public:
    // Data before the block wraps to a huge offset, so one comparison covers both sides: with 50
    // bytes at 1000, data at 1010 is inside at offset 10, data at 990 is outside.
    Source(const char* data, const void* block, std::uint64_t allocated)
        : m_Data(data),
          m_Offset(reinterpret_cast<std::uintptr_t>(data) - reinterpret_cast<std::uintptr_t>(block)),
          m_Inside(block && m_Offset < allocated) {}
    const char* In(const void* block) const {
        return m_Inside ? static_cast<const char*>(block) + m_Offset : m_Data;
    }

private:
    const char* m_Data;
    std::uintptr_t m_Offset;
    bool m_Inside;
};

} // namespace

void* NewKTPtr(std::uint64_t size) { return size == 0 ? nullptr : std::malloc(size); }

void* NewKTPtrClear(std::uint64_t size) { return size == 0 ? nullptr : std::calloc(size, 1); }

int ResizeKTPtr(void*& block, std::uint64_t newSize) {
    if (!block && newSize == 0) return 0;
    // Asked for nothing, realloc would release the block.
    void* resized = std::realloc(block, std::max<std::uint64_t>(newSize, 1));
    if (!resized) return eMemOutOfMemory;
    block = resized;
    return 0;
}

int DuplicateKTPtr(const void* source, std::uint64_t size, void*& out) {
    // A null source or size 0 also ends with null here, and counts as success.
    out = nullptr;
    if (size == 0 || !source) return 0;
    void* copy = NewKTPtr(size);
    if (!copy) return eMemOutOfMemory;
    out = std::memcpy(copy, source, size);
    return 0;
}

void DisposeKTPtr(void*& block) {
    std::free(block);
    block = nullptr;
}

static int Report(std::uint64_t systemTotal, std::uint64_t systemFree, std::uint64_t& total,
                  std::uint64_t& available, std::uint64_t& used) {
    total = systemTotal;
    // More free than total would make the subtraction below wrap.
    available = std::min(systemFree, systemTotal);
    used = total - available;
    return total == 0 ? eGenericSystemError : 0;
}

int GetPhysicalMemoryRawData(std::uint64_t& total, std::uint64_t& available, std::uint64_t& used) {
    const platform::memory_figures memory = platform::memory();
    return Report(memory.paging_total, memory.paging_free, total, available, used);
}

int GetVirtualMemoryRawData(std::uint64_t& total, std::uint64_t& available, std::uint64_t& used) {
    const platform::memory_figures memory = platform::memory();
    return Report(memory.address_total, memory.address_free, total, available, used);
}

int GetNormalizedMemoryUsagePercent(double& percent, bool virtualSpace) {
    std::uint64_t total, available, used;
    const auto read = virtualSpace ? GetVirtualMemoryRawData : GetPhysicalMemoryRawData;
    // A total of 0 is an error here, so the division below never sees it; percent then stays
    // untouched.
    if (const int error = read(total, available, used)) return error;
    percent =
        NormalizeMemoryUsage(static_cast<double>(available) * 100 / static_cast<double>(total), virtualSpace);
    return 0;
}

double NormalizeMemoryUsage(double availablePercent, bool virtualSpace) {
    const double available = std::min(100.0, availablePercent);
    if (!virtualSpace) return 100 - available;
    // With 53.5 % left, 46.5 of the upper 93 remain, so usage is 50; at exactly 7 % left it is
    // 100.
    const double full = std::min(7.0, std::floor(available));
    return 100 - (available - full) / (100 - full) * 100;
}

// m_Ptr is declared before m_Length, so the length can depend on whether the allocation succeeded.
KCStConstMemObj::KCStConstMemObj(std::uint64_t length)
    : m_Ptr(NewKTPtr(length)), m_Length(m_Ptr ? length : 0) {}

KCStConstMemObj::KCStConstMemObj(const void* data, std::uint64_t length) {
    DuplicateKTPtr(data, length, m_Ptr);
    if (m_Ptr) m_Length = length;
}

int KCStConstMemObj::Compare(const KCStConstMemObj& a, const KCStConstMemObj& b) {
    if (a.m_Length != b.m_Length) {
        using Limits = std::numeric_limits<int>;
        const auto difference = static_cast<std::int64_t>(a.m_Length - b.m_Length);
        // Clamped, since a plain cast would turn a difference of 2^32 into 0, which means equal.
        return static_cast<int>(std::clamp<std::int64_t>(difference, Limits::min(), Limits::max()));
    }
    return a.m_Length == 0 ? 0 : std::memcmp(a.m_Ptr, b.m_Ptr, a.m_Length);
}

void KCStConstMemObj::Memset(char c) {
    if (!Empty()) std::memset(m_Ptr, c, m_Length);
}

KCStMemObj& KCStMemObj::operator=(const KCStConstMemObj& other) {
    if (this == &other) return *this;
    if (ReservePtr(other.GetPtrSize()) == 0) m_Length = other.GetPtrSize();
    // After a failed reservation the old length is still below the other's, so the copy stays
    // within both blocks.
    if (m_Length != 0) std::memcpy(m_Ptr, other.GetPtr(), m_Length);
    return *this;
}

int KCStMemObj::Append(const char* data, std::uint64_t n) {
    if (n == 0) return 0;
    const Source source(data, m_Ptr, m_Allocated);
    if (const int error = ReserveHeadroom(n)) return error;
    std::memmove(GetPtrEnd(), source.In(m_Ptr), n);
    m_Length += n;
    return 0;
}

int KCStMemObj::Assign(const char* data, std::uint64_t n) {
    if (!data || n == 0) {
        m_Length = 0;
        return 0;
    }
    const Source source(data, m_Ptr, m_Allocated);
    if (const int error = ReservePtr(n)) return error;
    // The ranges may overlap, hence memmove: assigning 3 bytes from offset 2 of "abcde" leaves
    // "cde".
    std::memmove(m_Ptr, source.In(m_Ptr), n);
    m_Length = n;
    return 0;
}

int KCStMemObj::ReserveHeadroom(std::uint64_t n) {
    // Compared by subtraction, because m_Length + n could wrap and seem to fit.
    return n <= m_Allocated - m_Length ? 0 : Grow(Sum(m_Length, n));
}

int KCStMemObj::ResizePtr(std::uint64_t n) {
    if (const int error = ReservePtr(n)) return error;
    // Bytes gained by a larger length are not initialised.
    m_Length = n;
    return 0;
}

int KCStMemObj::ResizePtrDelta(std::uint64_t delta) { return ResizePtr(Sum(m_Length, delta)); }

int KCStMemObj::ResizePtrAlign(std::uint64_t alignment, char fill) {
    const std::uint64_t beyond = alignment == 0 ? 0 : m_Length % alignment;
    if (beyond == 0) return 0;
    // Length 10 with alignment 8 is 2 beyond, so 6 fill bytes bring it to 16.
    const std::uint64_t pad = alignment - beyond;
    if (const int error = ReserveHeadroom(pad)) return error;
    std::memset(GetPtrEnd(), fill, pad);
    m_Length += pad;
    return 0;
}

int KCStMemObj::AppendAndReserve(const char* data, std::uint64_t n) {
    const Source source(data, m_Ptr, m_Allocated);
    if (const int error = MakeRoom(n)) return error;
    // The room is there by now, so Append doesn't grow the block to an exact size again.
    return Append(source.In(m_Ptr), n);
}

void KCStMemObj::GiveAway(void*& block, std::uint64_t& length) {
    block = m_Ptr;
    length = m_Length;
    Forget();
}

void KCStMemObj::Forget() {
    m_Ptr = nullptr;
    m_Length = m_Allocated = 0;
}

void KCStMemObj::DisposePtr() {
    DisposeKTPtr(m_Ptr);
    Forget();
}

int KCStMemObj::Grow(std::uint64_t newAllocated) {
    if (const int error = ResizeKTPtr(m_Ptr, newAllocated)) return error;
    // Set only after success, so a refused growth leaves pointer and size matching.
    m_Allocated = newAllocated;
    return 0;
}

int KCStMemObj::MakeRoom(std::uint64_t n) {
    if (n <= m_Allocated - m_Length) return 0;
    const std::uint64_t needed = Sum(m_Length, n);
    // Length 10 plus 5 needs 15: 30 is tried first, and the bare 15 only when that is refused.
    return Grow(Sum(needed, needed)) == 0 ? 0 : Grow(needed);
}

} // namespace Utils
} // namespace kvKelvoV13_1_0_186
