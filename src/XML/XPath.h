#pragma once

#include "XML/Element.h"

namespace kvKelvoV13_1_0_186::XML {

/// Finds elements by a path such as "/Skins/Skin[@name=\"Dark\"]".
///
/// The first step, and one after "//", searches the whole tree and takes the uppermost matches; any other
/// looks at the element found so far and its children. Steps of one character are left out. Every result is
/// 0.
class KELVO_API KCXPathUtils {
public:
    /// The first character of `separator` parts the steps; null means "/". A path without steps leaves
    /// `found` as it is.
    static int GetXPathElements(CXMLElement& root, std::vector<CXMLElement*>& found, const char* path,
                                const char* separator);
    /// Searches from the root's first child on, and gives each element as its parent and its index there.
    static int GetXPathElements(CXMLElement& root, std::vector<std::pair<CXMLElement*, int>>& found,
                                const char* path);

private:
    struct Step;
    struct Place;

    static int ParseXpathExpression(const char* path, std::vector<Step>& steps, const char* separator);
    static bool GetXPathElements1(std::vector<Place>& places, const char* path, const char* separator);
    static void GetXPathElements2(const Place& place, const Step& step, int levels,
                                  std::vector<Place>& found);
};

} // namespace kvKelvoV13_1_0_186::XML
