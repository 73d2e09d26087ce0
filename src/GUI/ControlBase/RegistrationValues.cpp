/*
 * Turns the parameter behind a registration into the numbers that a control draws with.
 * GetFraction takes its range from GetLastState, so a change to the last state moves both. The
 * functions that go to the algorithm test GetParam before they use its parameter.
 */
#include "GUI/ControlBase/RegistrationValues.h"

#include "Algorithm/Algorithm.h"
#include "Drawing/GraphData.h"

#include <algorithm>
#include <cstring>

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
    // A discrete parameter with three states has 2 as its last one. The lower bound keeps a count
    // of 0 from giving -1.
    return registration.IsActiveControllerParameterDiscrete() ? std::max(registration.GetNumStates() - 1, 0.0)
                                                              : 1000;
}

double GetFraction(const KCParamRegistrationData& registration, double state) {
    const double last = GetLastState(registration);
    // A single state makes the last one 0, so the test avoids a division by it. With 1000, a state
    // of 250 gives 0.25.
    return last > 0 ? std::clamp(state * (1 / last), 0.0, 1.0) : 0;
}

double GetQuantizedState(const KCParamRegistrationData& registration) {
    const size_t param = registration.GetParamID();
    const cALGORITHM* alg = registration.GetAlg();
    return registration.GetParam() ? alg->RealWorldToState(param, alg->GetParamRealWorld(param)) : 0;
}

bool ReadGraphBytes(const KCParamRegistrationData& registration, void* out, size_t count) {
    if (!registration.GetParam()) return false;
    const KCAlgorithmLocker lock(*registration.GetAlg()); // a copied setup replaces its graphs
    KCGraphDataBase* graph = registration.GetAlg()->GetParamGraphData(registration.GetParamID());
    // Comes before the copy so that it can't read beyond the graph; on failure the caller's buffer
    // stays as it was.
    if (!graph || graph->GetGraphSizeInBytes() < count) return false;
    std::memcpy(out, graph->GetGraphData(), count);
    return true;
}
