/*
 * Reads two settings from the description and passes other child elements on to ReadFromXMLCustom.
 */
#include "GUI/Controls/ControlForAutomation.h"

#include "XML/Values.h"

KCBaseControl* CControlForAutomation_X::Clone() const { return new CControlForAutomation_X(*this); }

void CControlForAutomation_X::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    for (const XML::CXMLElement* child : element->m_SubElements) {
        if (child->m_Name == "Steps")
            XML::ReadFromXML_Int(child, m_Steps);
        else if (child->m_Name == "DiscreteStep")
            m_IsDiscreteStep = true;
        else
            ReadFromXMLCustom(child);
    }
}
