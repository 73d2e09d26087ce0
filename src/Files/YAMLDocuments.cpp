/*
 * Parses the text twice. The first pass uses a handler that builds nothing and only watches where
 * documents start; it throws when two in a row start at the same position. Only a text that gets
 * through it reaches LoadAll, which builds the nodes.
 */
#include "Files/YAMLDocuments.h"

#include <yaml-cpp/eventhandler.h>
#include <yaml-cpp/yaml.h>

#include <sstream>

namespace kvKelvoV13_1_0_186::FM {
namespace {

/// The parser finds the same empty document for ever where one begins with ",": this one ends it.
struct KCDocumentCheck : YAML::EventHandler {
    using Mark = YAML::Mark;
    using Anchor = YAML::anchor_t;
    using Style = YAML::EmitterStyle::value;

    void OnDocumentStart(const Mark& mark) override {
        if (mark.pos == m_Start) throw YAML::ParserException(mark, "no document");
        m_Start = mark.pos;
    }
    void OnDocumentEnd() override {}
    void OnNull(const Mark&, Anchor) override {}
    void OnAlias(const Mark&, Anchor) override {}
    void OnScalar(const Mark&, const std::string&, Anchor, const std::string&) override {}
    void OnSequenceStart(const Mark&, const std::string&, Anchor, Style) override {}
    void OnSequenceEnd() override {}
    void OnMapStart(const Mark&, const std::string&, Anchor, Style) override {}
    void OnMapEnd() override {}

    // Lies before the first position of a text, so a document that starts at 0 passes.
    int m_Start = -1;
};

} // namespace

std::vector<YAML::Node> LoadDocuments(std::istream& text) {
    // The stream can be read only once, so both passes work on this copy.
    const std::string content(std::istreambuf_iterator<char>(text), {});
    std::istringstream checked(content);
    YAML::Parser parser(checked);
    KCDocumentCheck check;
    while (parser.HandleNextDocument(check)) continue;
    return YAML::LoadAll(content);
}

} // namespace kvKelvoV13_1_0_186::FM
