#pragma once

// What controls work out from the parameter of a registration. Without a parameter it is 0, or nothing.

#include "Params/Registration.h"

#include <cstring>
#include <optional>

/// The first one for this gesture or role. Null: there is none.
const KCParamRegistrationData* FindRegistration(const std::vector<KCParamRegistrationData>& registrations,
                                                ERegisterType type);

/// 1000, or that of a discrete parameter. The first one is 0.
double GetLastState(const KCParamRegistrationData& registration);
/// How far a state is from the first to the last one: 0 to 1.
double GetFraction(const KCParamRegistrationData& registration, double state);
/// The state that belongs to the present value, to which the state itself may not have been rounded.
double GetQuantizedState(const KCParamRegistrationData& registration);

/// The graph data of the parameter. Null: there are fewer bytes.
const void* GetGraphBytes(const KCParamRegistrationData& registration, size_t count);
/// The number with which the graph data begins.
template <class T> std::optional<T> GetGraphNumber(const KCParamRegistrationData& registration) {
    const void* bytes = GetGraphBytes(registration, sizeof(T));
    if (!bytes) return std::nullopt;
    T number;
    std::memcpy(&number, bytes, sizeof number);
    return number;
}
