/*
 * Checks how error codes get their names, how Windows error numbers map to them, and how an
 * object's error and its own condition combine.
 */
#include "Core/Errors.h"

#include <gtest/gtest.h>

namespace kvKelvoV13_1_0_186 {
namespace {

TEST(Errors, NamesAndSystemErrors) {
    EXPECT_STREQ(KTErrName(0), "eNoErr");
    EXPECT_STREQ(KTErrName(-1012), "eFMIllegalPathRef");
    EXPECT_STREQ(KTErrName(-25002), "eWrongValueType");
    for (const int code : {1, -3507, -2012, -11003}) EXPECT_STREQ(KTErrName(code), "Unnamed error") << code;
    EXPECT_EQ(ConvertErrorWIN(126), eFMFileNotFound);
    EXPECT_EQ(ConvertErrorWIN(193), -2012);
    EXPECT_EQ(ConvertErrorWIN(5), eGenericErr) << "a refused access has no code of its own";
}

TEST(Errors, AValidatableObjectAsksItsOwnConditionToo) {
    // Valid takes both: no stored error and a true IsValidSelf().
    struct KCDoor : KUValidatable {
        KCDoor() : KUValidatable(eNoErr) {}
        bool IsValidSelf() const override { return m_Open; }
        bool m_Open = false;
    } door;
    int code = 5;
    EXPECT_FALSE(door.IsValid(code));
    // Overwritten with 0, since the door is closed but holds no error.
    EXPECT_EQ(code, 0);
    door.m_Open = true;
    EXPECT_TRUE(door);
    door.SetError(eFMBusyErr);
    EXPECT_FALSE(door);
    // The error travels with a copy.
    EXPECT_STREQ(KCDoor(door).ErrorName(), "eFMBusyErr");
}

} // namespace
} // namespace kvKelvoV13_1_0_186
