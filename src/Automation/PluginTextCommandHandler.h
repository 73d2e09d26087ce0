#pragma once

#include "Automation/TextCommandHandler.h"

class cALGORITHM;

namespace kvKelvoV13_1_0_186 {

/// The commands of a plug-in instance: presets, setups, controls, the selection in its window, and reports.
class KELVO_API KCPluginTextCommandHandler : public KCKelvoTextCommandHandler {
public:
    explicit KCPluginTextCommandHandler(cALGORITHM* alg);

    void BuildCommandTable() override;
    Redis::KCKelvoRedisReporter* GetRedisReporter() override;
    cALGORITHM& GetAlg() const { return *m_Alg; }

private:
    cALGORITHM* m_Alg;
};

} // namespace kvKelvoV13_1_0_186
