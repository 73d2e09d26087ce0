#include "Core/Errors.h"

#include "Platform/errors.h"

namespace kvKelvoV13_1_0_186 {

const char* KTErrName(int code) {
    switch (code) {
#define KELVO_ERROR_NAME(name, value)                                                                        \
    case name: return #name;
        KELVO_ERROR_CODES(KELVO_ERROR_NAME)
#undef KELVO_ERROR_NAME
    }
    return "Unnamed error";
}

int ConvertErrorWIN(uint32_t systemError) {
    switch (systemError) {
    case 0: return eNoErr;
    case 2:   // file not found
    case 3:   // path not found
    case 126: // module not found
        return eFMFileNotFound;
    case 183: return eFMFileAllreadyExists;
    case 8: return eMemOutOfMemory;
    case 14: return eMemNewFailed;
    case 6: return -2013;   // invalid handle
    case 32: return -2014;  // sharing violation
    case 193: return -2012; // not a module
    default: return eGenericErr;
    }
}

int LastSystemError() {
    int code = ConvertErrorWIN(platform::last_error());
    return code != eNoErr ? code : int{eGenericErr};
}

KUValidatable::~KUValidatable() = default;

bool KUValidatable::IsValidSelf() const { return true; }

} // namespace kvKelvoV13_1_0_186
