#pragma once

#include <cstdarg>
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <string>

/// The rest of the input; behind its end come zeros.
class KCBytes {
public:
    KCBytes(const uint8_t* data, size_t size) : m_Data(data), m_End(data + size) {}
    bool IsAtEnd() const { return m_Data == m_End; }
    int Next() { return IsAtEnd() ? 0 : *m_Data++; }
    int Below(int count) { return Next() % count; }
    template <size_t N> std::string Pick(const char* const (&words)[N]) { return words[Next() % N]; }

private:
    const uint8_t *m_Data, *const m_End;
};

/// For whoever reads an input that was found: with FUZZ_SAY=1 it tells what happens.
[[gnu::format(printf, 1, 2)]] inline void Say(const char* format, ...) {
    static const bool isOn = std::getenv("FUZZ_SAY");
    if (!isOn) return;
    va_list values;
    va_start(values, format);
    std::vfprintf(stderr, format, values);
    va_end(values);
}

/// What must be so. The text says what isn't.
[[gnu::format(printf, 2, 3)]] inline void Expect(bool isSo, const char* format, ...) {
    if (isSo) return;
    std::fputs("Not so: ", stderr);
    va_list values;
    va_start(values, format);
    std::vfprintf(stderr, format, values);
    va_end(values);
    std::fputc('\n', stderr);
    std::abort();
}
