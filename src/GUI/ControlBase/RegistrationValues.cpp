#include "GUI/ControlBase/RegistrationValues.h"

#include "Algorithm/Algorithm.h"
#include "Drawing/GraphData.h"

#include <algorithm>

const KCParamRegistrationData* FindRegistration(const std::vector<KCParamRegistrationData>& registrations,
                                                ERegisterType type) {
    const auto found =
        std::ranges::find_if(registrations, [type](const KCParamRegistrationData& registration) {
            return registration.GetRegisterFlag(type);
        });
    return found == registrations.end() ? nullptr : &*found;
}

double GetLastState(const KCParamRegistrationData& registration) {
    if (!registration.GetParam()) return 0;
    return registration.IsActiveControllerParameterDiscrete() ? std::max(registration.GetNumStates() - 1, 0.0)
                                                              : 1000;
}

double GetFraction(const KCParamRegistrationData& registration, double state) {
    const double last = GetLastState(registration);
    return last > 0 ? std::clamp(state * (1 / last), 0.0, 1.0) : 0;
}

double GetQuantizedState(const KCParamRegistrationData& registration) {
    const size_t param = registration.GetParamID();
    const cALGORITHM* alg = registration.GetAlg();
    return registration.GetParam() ? alg->RealWorldToState(param, alg->GetParamRealWorld(param)) : 0;
}

const void* GetGraphBytes(const KCParamRegistrationData& registration, size_t count) {
    KCGraphDataBase* graph = registration.GetParam()
                                 ? registration.GetAlg()->GetParamGraphData(registration.GetParamID())
                                 : nullptr;
    return graph && graph->GetGraphSizeInBytes() >= count ? graph->GetGraphData() : nullptr;
}
