#pragma once

#include <cstdlib>
#include <optional>
#include <string>

/// An environment variable with another value (null: without one) for as long as this lives.
class ScopedEnvironment {
public:
    ScopedEnvironment(const char* name, const char* value) : m_Name(name) {
        if (const char* old = getenv(name)) m_Old = old;
        Set(value);
    }
    ScopedEnvironment(const ScopedEnvironment&) = delete;
    ScopedEnvironment& operator=(const ScopedEnvironment&) = delete;
    ~ScopedEnvironment() { Set(m_Old ? m_Old->c_str() : nullptr); }

private:
    void Set(const char* value) { value ? setenv(m_Name.c_str(), value, 1) : unsetenv(m_Name.c_str()); }

    std::string m_Name;
    std::optional<std::string> m_Old;
};
