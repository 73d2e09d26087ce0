#pragma once
// Starts other programs.

#include "Core/FixedString.h"

#include <cstdint>
#include <string>

namespace kvKelvoV13_1_0_186::Utils {

struct KCProcessCreateOptions {
    KCFixedString<2047> programPath;
    KCFixedString<2047> arguments;        ///< as one text; what has blanks stands in double quotes
    KCFixedString<2047> workingDirectory; ///< empty: the caller's
    KCFixedString<2047> pathValue;        ///< the program's "PATH", when usePathValue is set
    uint32_t timeout = 0;                 ///< milliseconds to wait for its end
    bool waitForOutput = false;
    bool showWindow = false;
    bool usePathValue = false;
};

class KELVO_API KCRunCommandLine {
public:
    virtual ~KCRunCommandLine();

    /// Waits for the program's end only when the options ask for its output; eTimeOut when that takes too
    /// long, and the program runs on.
    int RunWithOptions(const KCProcessCreateOptions& options);

    /// Of the last program that was waited for; -1 before.
    int GetReturnValue() const { return m_ReturnValue; }
    /// The first 100,000 characters.
    void GetOutput(std::string& output) const { output = m_Output.c_str(); }

    /// Appends the path in double quotes.
    static int AdjustPathToAvoidSpaceProblems(const char* path, KCFixedString<1023>& out);

protected:
    int RunAndForget(const char* commandLine, const KCProcessCreateOptions& options);
    int RunAndWaitForOutput(const char* commandLine, const KCProcessCreateOptions& options);

private:
    int m_ReturnValue = -1;
    KCFixedString<100000> m_Output;
};

} // namespace kvKelvoV13_1_0_186::Utils
