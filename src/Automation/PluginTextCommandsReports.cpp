/*
 * Answers questions about parameters, controls, values, graphs and menus, and passes some commands
 * on to the plug-in itself. Results leave by two ways: through the Redis reporter, or in the
 * output object that the caller gets back. Which one is used depends on the command and, for the
 * parameter report, on its mode. Several commands return eNoErr even when they had nothing to
 * report, so the code alone doesn't prove that data was sent.
 */
#include "Automation/PluginTextCommands.h"

#include "Algorithm/Algorithm.h"
#include "Automation/PluginRedisReporter.h"
#include "GraphicStream/Writer.h"

#include <yaml-cpp/yaml.h>

namespace kvKelvoV13_1_0_186::TextCommands {

/// A short text, or what counts without one.
static KCFixedString<15> TextOr(const YAML::Node& message, const char* name, const char* standard) {
    return Has(message, name) ? KCFixedString<15>(Text(message, name).c_str()) : KCFixedString<15>(standard);
}

// `full` goes out through the reporter in the given order; `short` is written to the output and
// ignores `sort-by`. Another mode, or no connected reporter, yields eNoErr without a report.
int ReportParams(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj* output) {
    const KCFixedString<15> order = TextOr(message, "sort-by", "id"), mode = TextOr(message, "mode", "full");
    KCPluginRedisReporter* reporter = GetValidReporter(alg);
    if (!reporter) return eNoErr;
    if (mode == "full") reporter->report_params(order.c_str());
    if (mode == "short" && output) {
        std::string params;
        reporter->report_params_short(params);
        Answer(output, params);
    }
    return eNoErr;
}

// The result is eNoErr whether or not a reporter was there to take the report.
int ReportControls(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj*) {
    const KCFixedString<15> order = TextOr(message, "sort-by", "id"),
                            which = TextOr(message, "which", "auto");
    if (KCPluginRedisReporter* reporter = GetValidReporter(alg))
        reporter->report_controls(which.c_str(), order.c_str());
    return eNoErr;
}

int GetPluginValue(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj* output) {
    const YAML::Node key = message["key"];
    if (!key || !key.IsScalar()) return eNoErr;
    KCFixedString<511> value;
    const int result = alg.GetPluginValueStr(key.Scalar().c_str(), value);
    KCPluginRedisReporter* reporter = alg.GetRedisReporter();
    // Without a reporter or an `output` map, only the lookup's result is returned and the value
    // isn't passed on. Otherwise the result of the write takes its place.
    if (!reporter || !HasMap(message, "output")) return result;
    Answer(output, value.view()); // it goes to the same place next
    return reporter->write_data(value, message["output"]);
}

int GetGraph(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj* output) {
    if (!Has(message, "controller") || !Has(message, "param")) return eGenericErr;
    const int control = Number<int>(message, "controller");
    const unsigned param = Number<unsigned>(message, "param");
    // The message is checked first, so a bad one is an error even when there is no output to draw
    // into.
    if (!output) return eNoErr;
    kvGS::KCGraphicStreamBinaryWriter writer(*output, 0); // no addresses: it may leave the process
    // Held while the plug-in draws the graph straight into the output through the writer.
    const KCAlgorithmLocker lock(alg);
    alg.GetGraphDataAsGraphicStreamForControl(size_t(control), writer, param);
    return eNoErr;
}

// What the plug-in does itself

int GetChildren(cALGORITHM& alg, const YAML::Node&, Utils::KCStMemObj* output) {
    alg.GetChildrenSubcompAndAlg(output);
    return eNoErr;
}

int GetMenu(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj* output) {
    alg.GetMenuByParam(Number<int>(message, "param"), output);
    return eNoErr;
}

// `param` is passed as a number, as in GetMenu, and `selection-index` picks the entry. The result
// doesn't tell whether the plug-in accepted the choice.
int SetMenuSelection(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj*) {
    const int param = Number<int>(message, "param");
    alg.SetMenuSelectionByParam(param, Number<int>(message, "selection-index"));
    return eNoErr;
}

int RescanPlugins(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj* output) {
    alg.RescanPlugins(Number<size_t>(message, "index"), output);
    return eNoErr;
}

// The whole message is handed over, and the plug-in's own result is returned, unlike in the
// commands above that answer eNoErr.
int HandleChainCommand(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj* output) {
    return alg.HandleRedisTextCommandForChainer(message, output);
}

} // namespace kvKelvoV13_1_0_186::TextCommands
