#include "Automation/TextCommandHandler.h"

#include "Core/MemObj.h"
#include "Files/YAMLDocuments.h"
#include "Redis/KelvoRedisReporter.h"

#include <charconv>
#include <cmath>
#include <iostream>
#include <sstream>
#include <yaml-cpp/yaml.h>

namespace kvKelvoV13_1_0_186 {

// Arguments and answers

namespace TextCommands {

bool Has(const YAML::Node& message, const char* name) { return bool(message[name]); }

bool HasMap(const YAML::Node& message, const char* name) {
    const YAML::Node value = message[name];
    return value && value.IsMap();
}

std::string Text(const YAML::Node& message, const char* name) { return message[name].as<std::string>(); }

template <class T> T Number(const YAML::Node& message, const char* name) {
    const YAML::Node node = message[name];
    const std::string text = node.as<std::string>(); // throws when it is missing or a list
    const char *first = text.data() + text.starts_with('+'), *last = text.data() + text.size();
    T value{};
    const auto [end, error] = std::from_chars(first, last, value);
    if (error != std::errc() || end != last || !std::isfinite(value))
        throw YAML::TypedBadConversion<T>(node.Mark());
    return value;
}
template KELVO_API int Number(const YAML::Node&, const char*);
template KELVO_API unsigned Number(const YAML::Node&, const char*);
template KELVO_API size_t Number(const YAML::Node&, const char*);
template KELVO_API double Number(const YAML::Node&, const char*);

void Answer(Utils::KCStMemObj* output, std::string_view text) {
    if (output) output->Assign(text.data(), text.size());
}

} // namespace TextCommands

// Running

KCKelvoTextCommandHandler::~KCKelvoTextCommandHandler() = default;

int KCKelvoTextCommandHandler::ExecuteTextCommands(const char* yamlText, Utils::KCStMemObj* output) {
    int result = 0;
    try {
        std::istringstream text(yamlText ? yamlText : "");
        for (const YAML::Node& document : FM::LoadDocuments(text)) {
            if (document.IsMap()) result = ExecuteTextCommand(document, output);
            if (document.IsScalar()) result = HandleScalarMessage(document.Scalar());
            if (!document.IsSequence()) continue;
            for (const YAML::Node& message : document) {
                if (!message.IsMap()) continue;
                if (output) output->ResizePtr(0);
                result = ExecuteTextCommand(message, output);
                if (result != 0) break;
            }
        }
    } catch (const std::exception& error) {
        std::cout << error.what() << std::endl;
        return -1;
    } catch (...) { // a plug-in may throw anything; nobody above a command's thread catches it
        return -1;
    }
    return result;
}

int KCKelvoTextCommandHandler::ExecuteTextCommand(const YAML::Node& message, Utils::KCStMemObj* output) {
    const YAML::Node command = message["command"];
    if (!command || !command.IsScalar()) return -1;
    int result = 0;
    const KCFixedString<127> name(command.Scalar().c_str());
    const auto found = m_Commands.find(name);
    const bool isKnown = found != m_Commands.end();
    if (isKnown)
        result = found->second.function(this, message, output);
    else
        std::cout << "Unknown text command: " << name << std::endl;

    Redis::KCKelvoRedisReporter* reporter = GetRedisReporter();
    if (!reporter) return 0;
    if (TextCommands::HasMap(message, "return-value")) {
        const YAML::Node target = message["return-value"];
        std::string text = std::to_string(result);
        if (target["command-id"]) text = TextCommands::Text(target, "command-id") + ";" + text;
        reporter->write_data(text, target);
    }
    if (output && TextCommands::HasMap(message, "output")) {
        // One that failed, or is misspelt, and has nothing to say doesn't empty a file.
        const bool keepsFile = (!isKnown || result != 0) && output->Empty();
        YAML::Node target = keepsFile ? YAML::Clone(message["output"]) : message["output"];
        if (keepsFile) target.remove("path");
        reporter->write_data(std::string(static_cast<const char*>(output->GetPtr()), output->GetPtrSize()),
                             target);
    }
    return 0;
}

int KCKelvoTextCommandHandler::HandleScalarMessage(const std::string& message) {
    if (Redis::KCKelvoRedisReporter* reporter = GetRedisReporter(); reporter && message == "ping")
        reporter->increment_runtime_detail("ping", 1);
    return 0;
}

// The table

void KCKelvoTextCommandHandler::AddCommand(const char* name, TextCommandFunc function, const char* help) {
    m_Commands.insert_or_assign(name, KSTextCommandEntry{function, help});
}

namespace {

int StartListening(KCKelvoTextCommandHandler* handler, const YAML::Node&, Utils::KCStMemObj*) {
    if (auto* reporter = handler->GetRedisReporter()) reporter->start_listening_to_messages();
    return 0;
}

int StopListening(KCKelvoTextCommandHandler* handler, const YAML::Node&, Utils::KCStMemObj*) {
    if (auto* reporter = handler->GetRedisReporter()) reporter->stop_listening_to_messages();
    return 0;
}

int SetParent(KCKelvoTextCommandHandler* handler, const YAML::Node& message, Utils::KCStMemObj*) {
    const YAML::Node parent = message["parent"];
    auto* reporter = handler->GetRedisReporter();
    if (reporter && parent && parent.IsScalar()) reporter->set_parent_reporter(parent.Scalar().c_str());
    return 0;
}

int PublishHelp(KCKelvoTextCommandHandler* handler, const YAML::Node&, Utils::KCStMemObj*) {
    auto* reporter = handler->GetRedisReporter();
    if (!reporter || !reporter->is_connected()) return 0;
    Redis::KTRedisStack pairs;
    for (const auto& [name, entry] : handler->GetCommands()) {
        pairs.emplace_back();
        pairs.back().m_Name = name;
        pairs.back().m_Value = entry.help;
    }
    reporter->write_hash(KCFixedString<255>("kv:help_for_text_commands:", handler->GetName().c_str()), pairs);
    return 0;
}

int Ping(KCKelvoTextCommandHandler* handler, const YAML::Node&, Utils::KCStMemObj*) {
    return handler->HandleScalarMessage("ping");
}

int GetInstanceName(KCKelvoTextCommandHandler* handler, const YAML::Node&, Utils::KCStMemObj* output) {
    auto* reporter = handler->GetRedisReporter();
    if (!reporter) return kNotConnected;
    const KCFixedString<255> name(reporter->instance_name());
    if (output) output->Append(name.data(), name.size());
    return 0;
}

} // namespace

void KCKelvoTextCommandHandler::AddBaseCommands() {
    SetName("KCKelvoTextCommandHandler");
    AddCommand(
        "start-listening-to-redis-commands", StartListening,
        "Open a thread, subscribe to redis channel and wait for text commands. Redis channel name is the "
        "redics client names, e.g. \"kv:active_plugins:Brask Amp Stereo:13\".\nExample: \"{command: "
        "start-listening-to-redis-commands}\"");
    AddCommand(
        "stop-listening-to-redis-commands", StopListening,
        "Stop listening to test commands, close the redis subscription and leave the thread. \nExample: "
        "\"{command: stop-listening-to-redis-commands}\"");
    AddCommand("set-parent-redis-reporter", SetParent,
               "Set the name of the parent reporter.\nExample: to tell \"kv:active_plugins:Brask Amp "
               "Stereo:13\" that it's parent is called kv:active_shells:Vortal-VST3:12: \"{command: "
               "set-parent-redis-reporter, parent: kv:active_shells:Vortal-VST3:12}\"");
    AddCommand("commands-help", PublishHelp,
               "Write to redis explanations for all text commands. \nExample: \"{command: commands-help}\"");
    AddCommand("ping", Ping,
               "Tell the instance to increase a counter called \"ping\" in the runtime_state hash for that "
               "instance. \nExample: \"{command: ping}\"");
    AddCommand("get-redis-instance-name", GetInstanceName,
               "Get the redis instance name. \nExample: \"{command: get-redis-instance-name}\"");
}

} // namespace kvKelvoV13_1_0_186
