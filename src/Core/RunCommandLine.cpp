/*
 * Builds a command line from the program's path, put in quotes, and the arguments as they are,
 * then starts it through the platform layer. The options decide whether the call returns at once
 * or waits and keeps output and exit code in the object. Failures come back as error codes made
 * from the platform's last error.
 */
#include "Core/RunCommandLine.h"

#include "Core/Errors.h"
#include "Platform/process.h"

namespace kvKelvoV13_1_0_186::Utils {

namespace {

platform::start_options StartOptions(const char* commandLine, const KCProcessCreateOptions& options) {
    platform::start_options start;
    start.command_line = commandLine;
    start.folder = options.workingDirectory.c_str();
    if (options.usePathValue) start.path = options.pathValue.c_str();
    return start;
}

int LastError() {
    // A timeout has its own code and is sorted out before the general conversion.
    if (platform::last_error() == platform::error_timeout) return eTimeOut;
    const int code = ConvertErrorWIN(platform::last_error());
    // A failed start must not be reported as eNoErr, even if the conversion yields that.
    return code != eNoErr ? code : eAppLaunchFailed;
}

} // namespace

KCRunCommandLine::~KCRunCommandLine() = default;

int KCRunCommandLine::RunWithOptions(const KCProcessCreateOptions& options) {
    if (options.programPath.find('"') != KCFixedStringBase::npos)
        return eFMIllegalPathRef; // has no quoted form
    // The path /opt/my tool with the argument -v becomes "/opt/my tool" -v.
    std::string commandLine = '"' + std::string(options.programPath.view()) + '"';
    if (!options.arguments.empty()) commandLine.append(" ").append(options.arguments.view());
    return options.waitForOutput ? RunAndWaitForOutput(commandLine.c_str(), options)
                                 : RunAndForget(commandLine.c_str(), options);
}

int KCRunCommandLine::AdjustPathToAvoidSpaceProblems(const char* path, KCFixedString<1023>& out) {
    out << '"' << path << '"';
    return eNoErr;
}

int KCRunCommandLine::RunAndForget(const char* commandLine, const KCProcessCreateOptions& options) {
    return platform::start(StartOptions(commandLine, options)) ? eNoErr : LastError();
}

int KCRunCommandLine::RunAndWaitForOutput(const char* commandLine, const KCProcessCreateOptions& options) {
    platform::outcome outcome;
    if (!platform::run(StartOptions(commandLine, options), options.timeout, outcome, m_Output.capacity()))
        return LastError();
    m_Output << outcome.output.c_str();
    // Without an exit code the return value says eAppTerminateFailed, though the call itself
    // succeeds.
    m_ReturnValue = outcome.code.value_or(eAppTerminateFailed);
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186::Utils
