/*
 * Supplies number converters that copy values to and from words in the machine's own form, each
 * returning the word's size in bytes.
 */
#include "Components/ProcessMemory.h"

#include <cstring>

namespace kvKelvoV13_1_0_186::ProcessMemory {

namespace {

template <class Word, class Value> int Write(Value value, char* word) {
    const Word converted = static_cast<Word>(value);
    // Copied bytewise because a char pointer needn't be aligned for the word type.
    std::memcpy(word, &converted, sizeof converted);
    return sizeof converted;
}

template <class Word, class Value> int Read(const char* word, Value* value) {
    Word converted;
    std::memcpy(&converted, word, sizeof converted);
    *value = converted;
    return sizeof converted;
}

// Fits Read to the converter's signature, whose middle argument is ignored.
int ReadDouble(const char* word, double*, double* value) { return Read<double>(word, value); }

} // namespace

KSValueConverters DefaultConverters() {
    return {Write<float, double>, Write<float, double>, Write<int32_t, int>, Write<double, double>,
            Read<float, double>,  Read<float, double>,  Read<int32_t, int>,  ReadDouble};
}

} // namespace kvKelvoV13_1_0_186::ProcessMemory
