#pragma once

// Code that descriptions of parameters name by text: the library and the plug-in enter it into these maps
// before a list of parameters is read.

#include "Params/ParamBase.h"

#include <concepts>
#include <functional>
#include <map>

class KCGraphDataBase;

namespace kvKelvoV13_1_0_186 {

class KCParamExtension;
class KTResContainerType;

/// A display function, or a factory that binds one to a parameter.
class DisplayFunctionProxy {
public:
    using Factory = std::function<KTDisplayFunc(void* param)>;

    DisplayFunctionProxy() = default;
    /// Anything that displays a value: a function, an object or a lambda.
    template <std::convertible_to<KTDisplayFunc> Function>
    DisplayFunctionProxy(Function function) : plainFunction(std::move(function)) {}
    DisplayFunctionProxy(Factory factory) : bindsParameter(true), paramFactory(std::move(factory)) {}

    KTDisplayFunc GetFunction(void* param) const {
        return bindsParameter && !bindingDisabled ? paramFactory(param) : plainFunction;
    }

    bool bindsParameter = false;
    bool bindingDisabled = false; ///< use the plain function all the same
    KTDisplayFunc plainFunction;
    Factory paramFactory;
};

/// A scale of a plug-in's own.
struct sUserScaleFunctions {
    KTScaleFunc m_Scale = nullptr;
    KTScaleFunc m_Inverse = nullptr;
};

using KTMouseDeltaFunc = double (*)(double delta);

template <class Value> using KTNameMap = std::map<KCFixedString<127>, Value>;
using KTDisplayFunctions = KTNameMap<DisplayFunctionProxy>;
using KTScaleFunctions = KTNameMap<sUserScaleFunctions>;
using KTMouseDeltaFunctions = KTNameMap<KTMouseDeltaFunc>;
/// Creators of objects that load resources from the container; the caller owns what they return.
using KTDrawClasses = KTNameMap<std::function<KCGraphDataBase*(KTResContainerType*&)>>;
using KTExtensionClasses = KTNameMap<std::function<KCParamExtension*(KTResContainerType*&)>>;

/// Enters the library's own display functions: numbers (DisplayFloat0 to DisplayFloat4, DisplayGainWithDB,
/// DisplayFloat0WithHz, DisplayFloat1WithKHz, DisplayRatioFloat2 and the like), switches (DisplayOnOff,
/// DisplayInOut) and the parameter's own texts (DisplayRealWorldString).
KELVO_API void AddDisplayFunctions(KTDisplayFunctions& map);

} // namespace kvKelvoV13_1_0_186
