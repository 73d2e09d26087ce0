// The smallest plug-in: it turns the volume. Its process code multiplies by the one coefficient.

#include <Algorithm/Algorithm.h>
#include <DSP/Conversions.h>

class Gain : public cALGORITHM {
    using cALGORITHM::cALGORITHM;

    KTBuffers* UpdateAlgSelf() override {
        ConvertFracToCoefs(dbToGain(GetParamRealWorld(0)), 0);
        return PrepareCoefBuffer(0, 1, GetPointerToCoef(GetActiveSetup(), 0), true);
    }
    void SetBypassCoefsSelf() override { ConvertFracToCoefsWithBypass(1, 0); } // the sound passes as it is
    KTBuffers* UpdateParamSelf(size_t param) override {
        SetParamToUpdateFlag(param, kRefreshDisplay); // the next idle call shows the value
        return UpdateAlgSelf();
    }
    KTBuffers* InitAlgSelf(bool) override { return UpdateAlgSelf(); }
    int UpdateDisplaySelf(size_t param) override {
        SetParamToUpdateFlag(param, 0);
        return 0;
    }
    bool GetInitialStatesSelf(char*) override { return true; }
};

extern "C" KELVO_API cALGORITHM* CreateAlgorithm(const KelvoComponentInfo& info,
                                                 KTResContainerType*& container) {
    return new Gain(info, container);
}
