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
    case platform::error_none: return eNoErr;
    case platform::error_missing_file:
    case platform::error_missing_path:
    case platform::error_missing_module: return eFMFileNotFound;
    case platform::error_exists: return eFMFileAllreadyExists;
    case platform::error_memory: return eMemOutOfMemory;
    case 14: return eMemNewFailed; // memory, by its other number
    case platform::error_bad_handle: return kBadHandle;
    case platform::error_in_use: return kInUse;
    case platform::error_not_a_module: return kNotAModule;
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
