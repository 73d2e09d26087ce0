/*
 * Cuts a path into steps and narrows a list of places step by step: the matches of one step are
 * where the next one starts. A place carries the parent and index besides the element, so both
 * public searches share the same walk and differ only in their starting place and in what they
 * copy out. For `/Skins/Skin[@name="Dark"]` the first step finds `Skins` anywhere below the start,
 * and the second keeps its children `Skin` with that name.
 */
#include "XML/XPath.h"

namespace kvKelvoV13_1_0_186::XML {

struct KCXPathUtils::Step {
    KCFixedString<63> m_Name;
    KCFixedStringPair<31, 255> m_Condition; // an attribute and its value, or both empty
};

struct KCXPathUtils::Place {
    CXMLElement* m_Element;
    CXMLElement* m_Parent;
    int m_Index;
};

namespace {

// Bounds the recursion; elements deeper than this aren't found.
constexpr int deepLevels = 1000;
constexpr int nearLevels = 2;

/// Reads the condition in `Name[@attrib="value"]`; anything else is none.
void ParseCondition(std::string_view text, KCFixedStringPair<31, 255>& condition) {
    if (!text.starts_with("[@")) return;
    text.remove_prefix(2);
    const size_t equals = text.find('=');
    if (equals == 0 || equals == text.npos || !text.substr(equals).starts_with("=\"")) return;
    std::string_view value = text.substr(equals + 2);
    // Without a closing quotation mark the value runs to the end of the piece.
    value = value.substr(0, value.find('"'));
    if (value.empty()) return;
    condition.m_Name.assign(text.data(), equals);
    condition.m_Value.assign(value.data(), value.size());
}

} // namespace

int KCXPathUtils::ParseXpathExpression(const char* path, std::vector<Step>& steps, const char* separator) {
    std::string text = path;
    // Marks the step after the first `//`: `/A//B` becomes `/A/!B` and gives the steps `A` and
    // `!B`.
    if (const size_t deep = text.find("//"); deep != text.npos) text[deep + 1] = '!';
    std::string_view rest = text;
    while (!rest.empty()) {
        const size_t end = rest.find(separator ? *separator : '/');
        const std::string_view piece = rest.substr(0, end);
        rest.remove_prefix(end == rest.npos ? rest.size() : end + 1);
        // Also drops the empty piece before a leading separator.
        if (piece.size() < 2) continue;

        Step& step = steps.emplace_back();
        // A bracket counts only in a piece with an `@`; `Skin[2]` is taken as a name as a whole.
        const size_t bracket = piece.find('@') == piece.npos ? piece.npos : piece.find('[');
        step.m_Name.assign(piece.data(), std::min(bracket, piece.size()));
        if (bracket != 0 && bracket != piece.npos) ParseCondition(piece.substr(bracket), step.m_Condition);
    }
    return eNoErr;
}

void KCXPathUtils::GetXPathElements2(const Place& place, const Step& step, int levels,
                                     std::vector<Place>& found) {
    if (levels == 0) return;
    CXMLElement& element = *place.m_Element;
    // A matching name ends the descent even when the condition fails, so a `Skin` inside another
    // `Skin` isn't reached in this step.
    if (element.m_Name != step.m_Name) {
        // Counts children of any name, so the number is a position in `m_SubElements`.
        int index = 0;
        for (CXMLElement* child : element.m_SubElements)
            GetXPathElements2({child, &element, index++}, step, levels - 1, found);
        return;
    }
    KCFixedString<127> value;
    if (step.m_Condition.m_Name.empty() ||
        (element.GetAttrib(step.m_Condition.m_Name.c_str(), value) && value == step.m_Condition.m_Value))
        found.push_back(place);
}

bool KCXPathUtils::GetXPathElements1(std::vector<Place>& places, const char* path, const char* separator) {
    std::vector<Step> steps;
    ParseXpathExpression(path, steps, separator);
    int levels = deepLevels;
    for (Step& step : steps) {
        if (step.m_Name[0] == '!') {
            step.m_Name.erase(0, 1);
            levels = deepLevels;
        }
        // A vector of its own, because the search holds references into `places` while it adds
        // matches.
        std::vector<Place> found;
        for (const Place& place : places) GetXPathElements2(place, step, levels, found);
        places = std::move(found);
        levels = nearLevels;
    }
    return !steps.empty();
}

int KCXPathUtils::GetXPathElements(CXMLElement& root, std::vector<CXMLElement*>& found, const char* path,
                                   const char* separator) {
    std::vector<Place> places{{&root, nullptr, 0}};
    if (!GetXPathElements1(places, path, separator)) return eNoErr;
    // Cleared only for a path with steps; if those match nothing, the result is empty.
    found.clear();
    for (const Place& place : places) found.push_back(place.m_Element);
    return eNoErr;
}

int KCXPathUtils::GetXPathElements(CXMLElement& root, std::vector<std::pair<CXMLElement*, int>>& found,
                                   const char* path) {
    std::vector<Place> places;
    // Starting below the root gives each result a parent that isn't null.
    if (!root.m_SubElements.empty()) places.push_back({root.m_SubElements.front(), &root, 0});
    if (!GetXPathElements1(places, path, nullptr)) return eNoErr;
    found.clear();
    for (const Place& place : places) found.emplace_back(place.m_Parent, place.m_Index);
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186::XML
