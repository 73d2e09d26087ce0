#pragma once

#include "Params/NamedFunctions.h"
#include "Params/Param.h"
#include "XML/XMLable.h"

namespace kvKelvoV13_1_0_186 {

/// Reads and writes one "Parameter" element, such as this menu:
///
///     <Parameter Name="Phase">
///       <Scale><ScaleType>toggle</ScaleType><Resolution>3</Resolution></Scale>
///       <InitialValue Type="RealWorld">1</InitialValue>
///       <DisplayFunction>DisplayRealWorldString</DisplayFunction>
///       <DisplayStrings><RealWorld Value="0" String="Normal"/> ... </DisplayStrings>
///       <ExtensionClass Type="Menu"/>
///     </Parameter>
///
/// Scales are "linear" and "logarithmic" with "Minimum" and "Maximum", "toggle", whose "Resolution" is the
/// number of states, "STDFreq", those of "Params/Scale.h" that go through points, and the plug-in's own. What
/// nobody knows is passed over. Reading doesn't start anew: a parameter inherits by having its parent's
/// element read first. One reader serves a whole list; the maps must outlive it.
class KELVO_API sCONTROL_PARAMXML : public CXMLable, public RM::KCResContainerUser {
public:
    sCONTROL_PARAMXML(KTResContainerType*& container, const KTDisplayFunctions&, const KTScaleFunctions&,
                      const KTMouseDeltaFunctions&, const KTDrawClasses&, const KTExtensionClasses&);
    ~sCONTROL_PARAMXML() override;

    /// Back to a parameter of which nothing is known yet.
    void MembersDefaults();
    using CXMLable::ReadFromXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    void ReadFromXML_ControlledLinkGroups(const XML::CXMLElement* element);
    /// Hands what was read to a new parameter, which takes the display strings along.
    void WriteDataToMembers(sCONTROL_PARAM& param);

    void ReadDataFromMembers(const sCONTROL_PARAM& param);
    using CXMLable::WriteToXML;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;

    KCFixedString<127> paramName, scaleTypeName, mouseDeltaFunctionName, displayFunctionName;
    KCFixedString<127> labelText, unitsText;
    int numberOfStates;
    double minimumValue, maximumValue, scaleVar, resolutionValue;
    double resetValue, initialValue, mouseAcceleration;
    TBitVector<unsigned int> paramFlags;
    KCFixedString<127> resetValueType, initialValueType, mouseAccelerationType;
    std::unique_ptr<KCGraphDataBase> drawClassObject; ///< the parameter gets copies of these two
    std::unique_ptr<KCParamExtension> extensionObject;
    std::vector<double> realWorldPoints, statePoints;
    std::vector<int> omitFromMap; ///< real-world values of a "toggleMap" that have no state
    std::vector<KCFixedString<127>> displayStrings;
    std::vector<int> linkGroups;
    std::vector<ControlledLinkGroup> controlledLinkGroups;

private:
    void ReadScale(const XML::CXMLElement&);
    void ReadFlags(const XML::CXMLElement&);
    void ReadDisplayStrings(const XML::CXMLElement&);
    void ReadExtensionClass(const XML::CXMLElement&);
    void ReadDrawClass(const XML::CXMLElement&);
    void handleToggleMapWriteToParam();

    const KTDisplayFunctions& m_DisplayFunctions;
    const KTScaleFunctions& m_ScaleFunctions;
    const KTMouseDeltaFunctions& m_MouseDeltaFunctions;
    const KTDrawClasses& m_DrawClasses;
    const KTExtensionClasses& m_ExtensionClasses;
};

} // namespace kvKelvoV13_1_0_186
