#include "Core/FixedVector.h"

#include "Core/FixedString.h"
#include "Core/ProcessorType.h"

#include <gtest/gtest.h>

namespace kvKelvoV13_1_0_186 {
namespace {

TEST(FixedVector, HoldsNoMoreThanItsCapacity) {
    KCFixedVector<KCFixedString<31>, 4> names(6, "name");
    EXPECT_EQ(names.size(), 4u);
    EXPECT_EQ(names[3], "name");
    KCFixedVector<ProcessorType, 4> types(2, eProcessorMultiCoreAVX);
    types[3] = eProcessorMultiCore;
    const auto copy = types;
    EXPECT_EQ(copy.size(), 2u);
    EXPECT_EQ(copy[3], eProcessorMultiCore) << "a copy takes what lies beyond the count too";
}

} // namespace
} // namespace kvKelvoV13_1_0_186
