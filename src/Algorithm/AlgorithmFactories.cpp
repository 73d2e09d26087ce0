/*
 * Fills the maps that turn names into display functions, drawing classes and parameter extensions.
 * The two class maps hold function pointers to instances of Make, so registering a class creates
 * no object; that happens when an entry is called with a resource container. Each Prepare method
 * enters the library's own names first and then calls the plug-in's hook with the same map, whose
 * result it returns.
 */
#include "Algorithm/Algorithm.h"

#include "Drawing/LineStrips.h"
#include "Drawing/Shapes.h"
#include "Drawing/TextAndTexture.h"
#include "Params/Meters.h"
#include "Params/ParamExtensions.h"

namespace {

// Returning the base pointer gives all instances for one Base the same signature, so they fit as
// values of one map. The object is made with plain new, so whoever calls the entry has to take
// ownership.
template <class Made, class Base> Base* Make(KTResContainerType*& container) { return new Made(container); }

// Base is fixed here and Made varies, so a class that doesn't derive from KCGraphDataBase fails to
// compile. Assigning by name replaces an earlier entry with the same name.
template <class Made> void AddDrawClass(KTDrawClasses& map, const char* name) {
    map[name] = Make<Made, KCGraphDataBase>;
}
template <class Made> void AddExtension(KTExtensionClasses& map, const char* name) {
    map[name] = Make<Made, KCParamExtension>;
}

} // namespace

int cALGORITHM::PrepareDisplayFunctionsMap(KTDisplayFunctions& map) {
    AddDisplayFunctions(map);
    // Called last so that a plug-in can add names or replace those just entered; the default hook
    // adds nothing and returns 0.
    return PrepareDisplayFunctionsMapSelf(map);
}

int cALGORITHM::PrepareDrawClassFactoryMap(KTDrawClasses& map) {
    AddDrawClass<KCGraphData<KCPoint2D<short>>>(map, "GraphData_Point");
    AddDrawClass<KCGraphData<KCPoint2D<double>>>(map, "GraphData_dPoint");
    AddDrawClass<KCGraphData<KCPoint2D<float>>>(map, "GraphData_fPoint");
    // The key says long but the elements are int. Keys are plain text, independent of the C++
    // type, so renaming a class doesn't change them.
    AddDrawClass<KCGraphData<int>>(map, "GraphData_long");
    AddDrawClass<KCGraphData<double>>(map, "GraphData_double");
    AddDrawClass<KCGraphData<float>>(map, "GraphData_float");
    AddDrawClass<KCGraphData<char>>(map, "GraphData_char");
    AddDrawClass<KCDrawGraph_ColorRect>(map, "DrawColorRect");
    AddDrawClass<KCDrawGraph_Polygon>(map, "DrawPolygon");
    AddDrawClass<KCDrawGraph_LineStrip>(map, "DrawLineStrip");
    AddDrawClass<TKCDrawGraph_LineStrip<KCPoint2D<short>>>(map, "DrawLineStripShort");
    AddDrawClass<TKCDrawGraph_LineStrip<KCPoint2D<float>>>(map, "DrawLineStripFloat");
    AddDrawClass<KCDrawGraph_Text>(map, "DrawText");
    AddDrawClass<KCDrawGraph_ClippedTexture>(map, "DrawClippedTexture");
    AddDrawClass<KCDrawGraph_GradientPipe>(map, "DrawGradientPipe");
    AddDrawClass<KCDrawGraph_LineSeries>(map, "DrawLineSeries");
    AddDrawClass<KCDrawGraph_PointSeries>(map, "DrawPointSeries");
    AddDrawClass<KCDrawGraph_SurroundScope>(map, "DrawSurroundScope");
    AddDrawClass<KCDrawGraph_OvalSeries>(map, "DrawOvalSeries");
    // A plug-in can put its own class under one of the names above, since its assignment comes
    // later.
    return PrepareDrawClassFactoryMapSelf(map);
}

int cALGORITHM::PrepareParamExtensionFactoryMap(KTExtensionClasses& map) {
    AddExtension<KCParamExtensionMenu>(map, "Menu");
    AddExtension<KCParamExtensionDynamicMarkers>(map, "DynamicMarkers");
    // The key differs from the class name here, so search for both when changing either.
    AddExtension<KCParamExtensionImage>(map, "ImageList");
    AddExtension<KCParamExtensionMeter>(map, "Meter");
    AddExtension<KCParamExtensionMeterWithClip>(map, "MeterWithClip");
    AddExtension<KCParamExtensionAttenuationMeter>(map, "AttenuationMeter");
    AddExtension<KCParamExtensionBoostAttenMeter>(map, "BoostAttenMeter");
    AddExtension<KCParamExtensionMatrix>(map, "Matrix");
    return PrepareParamExtensionFactoryMapSelf(map);
}
