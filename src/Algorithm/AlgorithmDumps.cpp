/*
 * Shows states, coefficients, program code and external buffers as text for debugging.
 * NewReadBuffer or NewBuffer describes the block, and ReadWords has the host fill it, decodes it
 * word by word, passes the wanted words to a callback and frees the buffer. Coefficients that live
 * in an image are formatted straight from there, without a request to the host. The text ends in a
 * message box, except in DumpDSP, which reads and discards.
 */
#include "Algorithm/Algorithm.h"

#include "Core/Convert.h"
#include "Platform/user.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>
#include <sstream>

using namespace KPAPI_PROCESS_MEMORY;
using namespace ProcessMemory;

namespace {

constexpr int kMostExternalWords = 29;

void Show(const char* title, const std::string& text) {
    platform::message_box(nullptr, KCFixedString<127>(title).c_str(),
                          KCFixedString<2047>(text.c_str()).c_str(), false);
}

// Pads to eight digits: 255 gives 0x000000ff. The unsigned cast turns -1 into 0xffffffff and keeps
// the digits at eight or fewer, so the padding length can't go below zero.
std::string Hex(int value) {
    KCFixedString<15> digits;
    digits.append_uint(uint32_t(value), 16);
    return "0x" + std::string(8 - digits.size(), '0') + digits.to_lower().c_str();
}

/// As a text stream writes it.
std::string Number(double value) { return FormatGeneral(value).c_str(); }

} // namespace

/// Reads a block of process memory and calls `show(index, integer, fraction)` for the words from first to
/// last.
template <class Show> void cALGORITHM::ReadWords(KTBuffers* buffer, int64_t first, int64_t last, Show show) {
    // Takes over the buffer and frees it at the end; a null one, as from a failed request, means
    // no words.
    if (!buffer) return;
    CallHost(eHostExecuteNow, buffer);
    const char* word = buffer->m_Data;
    // The limit is the buffer's own size, so callers may pass a last that is far too large.
    last = std::min(last, int64_t{buffer->m_Size});
    for (int64_t i = 0; word && i < last; ++i) {
        int integer = 0;
        double fraction = 0;
        // Both conversions read the same word. The fraction comes first because the integer
        // conversion returns the word's length in bytes, which moves the pointer on. For the same
        // reason words before first are decoded too and merely not shown.
        m_Converters.m_WordToFrac(word, &fraction);
        word += m_Converters.m_WordToInt(word, &integer);
        if (i >= first) show(i, integer, fraction);
    }
    FreeBuffers(buffer);
}

KTBuffers* cALGORITHM::NewReadBuffer(int which) {
    const int read = m_MemOperations.m_Read;
    switch (which) {
    case eStates: return NewBuffer(eStates, read, 0, m_StatesOfs, GetStatesNum(), 0);
    case eCoefficients: return NewBuffer(eCoefficients, read, 1, m_CoefsOfs, GetCoefsNum(), 0);
    case eProgramCode: return NewBuffer(eProgramCode, read, 0, m_CodeOfs, GetCodeNum(), 0);
    default: return nullptr;
    }
}

void cALGORITHM::DumpDSPToScreen(int which, int page, int perPage) {
    // Indexed by which, so the rows must keep the order of the enumerators; the range check below
    // guards the access.
    const struct {
        const char *m_Title, *m_Header;
        int m_NumWords;
    } blocks[] = {
        {"======== States ========\n", " ===  index: int32_t = double  ====\n", GetStatesNum()},
        {"======== Coefs ========\n", " ===  index: int32_t = double = hex   ====\n", GetCoefsNum()},
        {"======== Program ========\n", " ===  index: hex   ====\n", GetCodeNum()},
    };
    if (which < eStates || which > eProgramCode) return Show("", "Invalid DSP type to dump");

    const auto& block = blocks[which];
    // Page 2 with 50 words per page covers 100 to 149. The 64-bit product can't overflow, and a
    // negative page leaves an empty range, so only the header appears.
    const int64_t first = std::max(int64_t{page} * perPage, int64_t{0});
    const int64_t last = std::min((int64_t{page} + 1) * perPage, int64_t{block.m_NumWords});
    std::string text = block.m_Header;
    // States show integer and fraction, coefficients add the hex form, and program code shows hex
    // alone.
    const auto show = [&](int64_t i, int integer, double fraction) {
        text += std::to_string(i) + ": ";
        if (which != eProgramCode) text += std::to_string(integer) + " = " + Number(fraction);
        if (which == eCoefficients) text += " = ";
        if (which != eStates) text += Hex(integer);
        text += '\n';
    };
    if (which == eProgramCode && m_IsNative) {
        text += "Invalid request to read program memory in native\n";
    } else if (which == eCoefficients && HasCoefsInImage()) {
        // The image holds four-byte floats. Copying the bytes avoids misaligned access, and the
        // same bits serve as integer and as float. The loop also stops at the image's end, which
        // may come before the coefficient count.
        const std::vector<char>& image = m_CoefImages[m_ActiveSetup];
        for (int64_t i = first; i < std::min(last, int64_t(image.size() / 4)); ++i) {
            int32_t integer;
            std::memcpy(&integer, &image[size_t(i) * 4], 4);
            show(i, integer, std::bit_cast<float>(integer));
        }
    } else {
        ReadWords(NewReadBuffer(which), first, last, show);
    }
    Show(block.m_Title, text);
}

// Dumps the one external with this index; if there is none, the box appears without text.
void cALGORITHM::DumpAllDSPExternalsToScreen(int external) {
    std::ostringstream text;
    const sEXT_BUFF* buffer = GetExternalBuffer(size_t(external));
    if (buffer) DumpAnExternalToScreen(external, 0, buffer->m_Size, text);
    Show("======== DSP Externals ========\n", text.str());
}

void cALGORITHM::DumpAnExternalToScreen(int index, unsigned first, int count, std::ostringstream& out) {
    const sEXT_BUFF* external = GetExternalBuffer(size_t(index));
    if (!external) return;
    const int size = external->m_Size;
    // For a size of 100, first 90 and count 50 give start 90 and wanted 10. Comparing in 64 bits
    // keeps a large unsigned first from turning negative, and the lower limit of 0 for size keeps
    // the bounds of clamp in order.
    const int start = int(std::min<int64_t>(first, std::max(size, 0)));
    const int wanted = std::clamp(count, 0, std::max(size, 0) - start);
    // All wanted words are read from the host, but at most kMostExternalWords of them are printed.
    const int shown = std::min(wanted, kMostExternalWords);
    std::string text = "===== External #" + std::to_string(index) + " Count=" + std::to_string(size) +
                       ", Offset=" + std::to_string(external->m_Offset) + " - " +
                       std::to_string(int64_t{external->m_Offset} + size - 1) +
                       " *****\n===== Dumping Externals 0.." + std::to_string(shown) + "  =====\n";
    const auto dump = [&](int memorySpace, const char* title) {
        KTBuffers* buffer = NewBuffer(memorySpace, m_MemOperations.m_Read, 0, external->m_Offset + start,
                                      wanted, external->m_Reference);
        if (!buffer) return;
        text += std::string(title) + "===== index: int: double: =====";
        ReadWords(buffer, 0, shown, [&](int64_t i, int integer, double fraction) {
            // ReadWords counts from the start of the buffer, so start is added to show the
            // position within the external.
            text +=
                std::to_string(start + i) + ": " + std::to_string(integer) + "  : " + Number(fraction) + "\n";
        });
    };
    // An external that lies in both memory spaces is read and listed twice, X before Y.
    if (external->InX()) dump(eExternalX, "===== XMEM =====\n");
    if (external->InY()) dump(eExternalY, "===== YMEM =====\n");
    out << text;
}

// Has the host read the block and decodes each word, but shows nothing. It leaves out the same two
// cases that DumpDSPToScreen doesn't read from the host: coefficients held in an image, and
// program code of a native instance.
void cALGORITHM::DumpDSP(int which) {
    const bool isReadable = which == eStates || (which == eCoefficients && !HasCoefsInImage()) ||
                            (which == eProgramCode && !m_IsNative);
    if (isReadable)
        ReadWords(NewReadBuffer(which), 0, std::numeric_limits<int>::max(), [](int64_t, int, double) {});
}
