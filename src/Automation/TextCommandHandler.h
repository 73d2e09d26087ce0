#pragma once

#include "Core/FixedString.h"

#include <map>
#include <string>

namespace YAML {
class Node;
}

namespace kvKelvoV13_1_0_186 {

namespace Redis {
class KCKelvoRedisReporter;
}
namespace Utils {
class KCStMemObj;
}

class KCKelvoTextCommandHandler;

/// Runs one command, whose whole message it gets; the output may be null. What it throws ends the text.
using TextCommandFunc = int (*)(KCKelvoTextCommandHandler* handler, const YAML::Node& message,
                                Utils::KCStMemObj* output);

struct KSTextCommandEntry {
    TextCommandFunc function;
    KCFixedString<1023> help;
};

/// Runs commands that come as YAML texts, such as
///
///     {command: ping, return-value: {list-right: results, command-id: 7}}
///
/// "return-value" and "output" name places for the command's result and for what it has written, as
/// `Redis::KCRedisClient` reads them. A text may hold several documents; one that is a list runs its commands
/// up to the first that isn't one.
///
/// Any thread may call. It takes no lock around a command.
class KELVO_API KCKelvoTextCommandHandler {
public:
    KCKelvoTextCommandHandler() = default;
    KCKelvoTextCommandHandler(const KCKelvoTextCommandHandler&) = delete;
    KCKelvoTextCommandHandler& operator=(const KCKelvoTextCommandHandler&) = delete;
    virtual ~KCKelvoTextCommandHandler();

    /// 0, or -1 when the last thing that ran had no command name, or threw. A command's own result goes to
    /// "return-value" only.
    int ExecuteTextCommands(const char* yamlText, Utils::KCStMemObj* output);
    int ExecuteTextCommand(const YAML::Node& message, Utils::KCStMemObj* output);

    /// A document that is just a word.
    virtual int HandleScalarMessage(const std::string& message);
    /// A derived class calls it once, in its constructor.
    virtual void BuildCommandTable() = 0;
    /// By which results are delivered; null: they aren't.
    virtual Redis::KCKelvoRedisReporter* GetRedisReporter() { return nullptr; }

    /// The commands about the reporter itself.
    void AddBaseCommands();
    /// Replaces one of the same name.
    void AddCommand(const char* name, TextCommandFunc function, const char* help);
    void SetName(const char* name) { m_Name = name; }
    const KCFixedString<63>& GetName() const { return m_Name; }
    const std::map<KCFixedString<127>, KSTextCommandEntry>& GetCommands() const { return m_Commands; }

private:
    KCFixedString<63> m_Name; ///< under it the help is published
    std::map<KCFixedString<127>, KSTextCommandEntry> m_Commands;
};

// For commands: reading arguments, and writing what they answer.
namespace TextCommands {

/// Whether the message has an argument of this name.
KELVO_API bool Has(const YAML::Node& message, const char* name);
/// Whether it is a map.
KELVO_API bool HasMap(const YAML::Node& message, const char* name);
KELVO_API std::string Text(const YAML::Node& message, const char* name);
/// The decimal point is ".", whatever the host's language. Throws when the argument is missing or no number.
template <class T> KELVO_API T Number(const YAML::Node& message, const char* name);
/// Replaces what is there. Null: nobody wants it.
KELVO_API void Answer(Utils::KCStMemObj* output, std::string_view text);

} // namespace TextCommands

} // namespace kvKelvoV13_1_0_186
