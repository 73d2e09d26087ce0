/*
 * Gives a test a folder on disk that no other test shares, with short ways to write, read and find
 * files in it. The constructor makes the folder and the destructor removes it, so paths handed out
 * lead nowhere afterwards.
 */
#pragma once

#include "Files/Path.h"

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <unistd.h>

/// A new folder for one test; it goes with everything in it.
class TempFolder {
public:
    TempFolder() {
        std::string name = (std::filesystem::temp_directory_path() / "kelvo-test-XXXXXX").string();
        // mkdtemp replaces the six X in place, which is why it gets the string's own writable
        // buffer.
        m_Folder = mkdtemp(name.data());
    }
    // A copy would remove the folder while the other object still uses it.
    TempFolder(const TempFolder&) = delete;
    TempFolder& operator=(const TempFolder&) = delete;
    ~TempFolder() { std::filesystem::remove_all(m_Folder); }

    const std::string& Text() const { return m_Folder; }
    std::string operator/(const std::string& name) const { return m_Folder + "/" + name; }
    FM::KCStPath Path(const std::string& name = {}) const {
        return FM::KCStPath((name.empty() ? m_Folder : *this / name).c_str());
    }

    /// Makes the file, and its folders; returns its path.
    FM::KCStPath Write(const std::string& name, const std::string& content) const {
        std::filesystem::create_directories(std::filesystem::path(*this / name).parent_path());
        std::ofstream(*this / name, std::ios::binary) << content;
        return Path(name);
    }
    std::string Read(const std::string& name) const {
        std::stringstream content;
        // A missing file reads as an empty string, so use Has to tell the two apart.
        content << std::ifstream(*this / name, std::ios::binary).rdbuf();
        return content.str();
    }
    bool Has(const std::string& name) const { return std::filesystem::exists(*this / name); }

private:
    std::string m_Folder;
};
