#pragma once

// What controls work out from the parameter of a registration. Without a parameter it is 0, or nothing.

#include "Params/Registration.h"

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

/// Copies the beginning of the parameter's graph data. False: there are fewer bytes.
bool ReadGraphBytes(const KCParamRegistrationData& registration, void* out, size_t count);
/// The number with which the graph data begins.
template <class T> std::optional<T> GetGraphNumber(const KCParamRegistrationData& registration) {
    T number;
    return ReadGraphBytes(registration, &number, sizeof number) ? std::optional(number) : std::nullopt;
}
