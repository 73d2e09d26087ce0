#pragma once

#include "FuzzBytes.h"

#include <algorithm>
#include <compare>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <sstream>
#include <string>
#include <sys/stat.h>
#include <tuple>

/// Where a preset is stored.
struct KSPlace {
    std::string type; ///< of its plug-in: others don't see it
    std::string file; ///< from the shelf's folder
    std::string name;
    auto operator<=>(const KSPlace&) const = default;
};

/// What somebody has just done to the stored presets, on purpose.
struct KSDeed {
    enum KEKind { eNothing, eSaves, eReplacesFile, eRenames, eDeletes } kind = eNothing;
    KSPlace place{};
    int owner = -1; ///< of what "Save" writes: it may add a deleted preset again, under another name
};

/// The preset files that all plug-ins share, and who may have changed them.
class SoundShelf {
public:
    struct KSStored {
        std::string text; ///< all but its name
        int owner = 0;    ///< stays when it is renamed or saved anew, and when it is added again
        int version = 0;  ///< grows when it is saved
    };

    explicit SoundShelf(std::string folder) : m_Folder(std::move(folder)) {}

    /// What is there already.
    void Put(const std::string& file, const std::string& presets) {
        std::filesystem::create_directories(std::filesystem::path(GetPath(file)).parent_path());
        std::ofstream(GetPath(file)) << "<PresetXMLTree version=\"2\">" << presets << "</PresetXMLTree>";
        m_Presets = Read();
        for (auto& [place, stored] : m_Presets) stored.owner = GetOwner(place);
    }

    std::string GetPath(const std::string& file) const { return m_Folder + "/" + file; }
    std::string GetFile(const std::string& path) const {
        return path.starts_with(m_Folder + "/") ? path.substr(m_Folder.size() + 1) : "";
    }
    /// Null: there is none.
    const KSStored* Find(const KSPlace& place) const {
        const auto found = m_Presets.find(place);
        return found == m_Presets.end() ? nullptr : &found->second;
    }
    /// Where somebody's preset is now; null: it was deleted.
    const KSPlace* FindOwner(int owner) const {
        const auto found =
            std::ranges::find(m_Presets, owner, [](const auto& each) { return each.second.owner; });
        return found == m_Presets.end() ? nullptr : &found->first;
    }
    /// One of those that a plug-in lists; null: there is none.
    const KSPlace* Choose(const std::string& type, const std::string& folder, size_t number) const {
        std::vector<const KSPlace*> listed;
        for (const auto& [place, stored] : m_Presets)
            if (place.type == type && place.file.starts_with(folder)) listed.push_back(&place);
        return listed.empty() ? nullptr : listed[number % listed.size()];
    }

    /// Nothing but the deed has changed the presets. False once a file has two of one name, in different
    /// groups: they can't be told apart here.
    bool Follow(const KSDeed& deed) {
        std::map<KSPlace, KSStored> now = Read(), gone;
        if (m_HasNamesakes) return false;
        for (const auto& [place, stored] : m_Presets)
            if (!now.contains(place)) gone.emplace(place, stored);
        for (const auto& [place, stored] : gone)
            Say("  gone: %s %s/%s\n", place.type.c_str(), place.file.c_str(), place.name.c_str());
        for (const auto& [place, stored] : now)
            if (!Find(place))
                Say("  new: %s %s/%s\n", place.type.c_str(), place.file.c_str(), place.name.c_str());
        const std::string& name = deed.place.name;
        const auto isDeleted = [&](const KSPlace& place) {
            const bool isItsFile = deed.place.file.empty() || place.file == deed.place.file; // menus say none
            return deed.kind == KSDeed::eDeletes && isItsFile && place.type == deed.place.type &&
                   (place.name == name || GetListedName(place, m_Presets) == name);
        };
        for (auto& each : now) {
            const KSPlace& place = each.first;
            KSStored& stored = each.second;
            const auto isSame = [&](const auto& other) { return other.second.text == stored.text; };
            auto from = gone.end(); // of two with one text, not the deleted one
            for (auto other = gone.begin(); other != gone.end(); ++other)
                if (other->first.file == place.file && isSame(*other) &&
                    (from == gone.end() || isDeleted(from->first)))
                    from = other;
            const bool hasNameOfDeleted =
                deed.kind == KSDeed::eDeletes && place.name == name && from != gone.end();
            if (const KSStored* former = Find(place);
                former && former->text == stored.text && !hasNameOfDeleted) {
                stored = *former;
                continue;
            }
            if (from == gone.end() && deed.kind == KSDeed::eRenames) // its file, too
                from = std::ranges::find_if(gone, isSame);
            if (from != gone.end() &&
                (deed.kind == KSDeed::eRenames || place.name == GetListedName(place, now))) {
                stored = from->second;
                m_Owners.erase(from->first);
                gone.erase(from);
            } else {
                const bool isSaved = deed.kind == KSDeed::eSaves || deed.kind == KSDeed::eReplacesFile;
                Expect(isSaved && place == deed.place, "nobody has saved \"%s\" in %s, which has changed",
                       place.name.c_str(), place.file.c_str());
                // The menu may have given it the file's name just before.
                const auto listed = std::ranges::find_if(gone, [&](const auto& other) {
                    return other.first.file == place.file && other.first.type == place.type &&
                           GetListedName(other.first, m_Presets) == place.name;
                });
                if (listed != gone.end()) {
                    m_Owners[place] = listed->second.owner;
                    m_Owners.erase(listed->first);
                    gone.erase(listed);
                }
                if (deed.owner >= 0 && !Find(place) && !FindOwner(deed.owner)) m_Owners[place] = deed.owner;
                stored.owner = GetOwner(place);
                stored.version = ++m_NumSaved;
            }
            m_Owners[place] = stored.owner;
        }
        for (const auto& [place, stored] : gone) {
            // One that is left alone takes the name of the deleted one, whose text it may have, too.
            const auto named = now.find({place.type, place.file, name});
            const bool isRenamed =
                deed.kind == KSDeed::eDeletes && named != now.end() && named->second.text == stored.text;
            const bool isReplaced = deed.kind == KSDeed::eReplacesFile && place.file == deed.place.file;
            Expect(isDeleted(place) || isRenamed || isReplaced,
                   "nobody has deleted \"%s\" in %s, which is gone", place.name.c_str(), place.file.c_str());
            if (isDeleted(place)) { // perhaps under the file's name, which the menu has given it just before
                m_Owners.erase(place);
                m_Owners[{place.type, place.file, name}] = stored.owner;
            }
        }
        m_Presets = std::move(now);
        return true;
    }

private:
    using KTStamp = std::tuple<ino_t, off_t, time_t, long>;
    struct KSFile {
        KTStamp stamp;
        std::map<KSPlace, std::string> presets;
    };

    /// Of one that is added, perhaps again.
    int GetOwner(const KSPlace& place) {
        const auto [owner, isNew] = m_Owners.try_emplace(place, m_NumOwners);
        if (isNew) ++m_NumOwners;
        return owner->second;
    }

    /// Lists give a preset that is alone in its file the file's name, for good.
    static std::string GetListedName(const KSPlace& place, const std::map<KSPlace, KSStored>& presets) {
        const auto isBeside = [&](const auto& other) {
            return other.first.file == place.file && other.first.type == place.type &&
                   other.first.name != place.name;
        };
        return std::ranges::any_of(presets, isBeside) ? place.name
                                                      : std::filesystem::path(place.file).stem().string();
    }

    std::map<KSPlace, KSStored> Read() {
        std::map<KSPlace, KSStored> found;
        std::map<std::string, KSFile> files;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(m_Folder)) {
            struct stat status {};
            if (entry.path().extension() != ".xps" || stat(entry.path().c_str(), &status) != 0) continue;
            const std::string name = GetFile(entry.path());
            KSFile& file = files[name];
            if (const auto known = m_Files.find(name); known != m_Files.end())
                file = std::move(known->second);
            const KTStamp stamp(status.st_ino, status.st_size, status.st_mtim.tv_sec, status.st_mtim.tv_nsec);
            if (file.stamp != stamp) file = {stamp, Parse(name)};
            for (const auto& [place, text] : file.presets) found[place].text = text;
        }
        m_Files = std::move(files);
        return found;
    }

    /// Presets are written one below the other.
    std::map<KSPlace, std::string> Parse(const std::string& file) {
        std::stringstream content;
        content << std::ifstream(GetPath(file)).rdbuf();
        const std::string text = content.str();
        std::map<KSPlace, std::string> presets;
        const auto read = [&text](size_t& at, std::string_view begin, std::string_view end) {
            at = text.find(begin, at);
            if (at == text.npos) return std::string();
            at += begin.size();
            const size_t first = std::exchange(at, text.find(end, at));
            return text.substr(first, at - first);
        };
        for (size_t at = 0;;) {
            const std::string name = read(at, "<Preset Name=\"", "\"");
            if (at == text.npos) return presets;
            const std::string type = read(at, "GenericType=\"", "\"");
            const std::string preset = Trim(read(at, ">", "/Preset>"));
            m_HasNamesakes |= !presets.try_emplace({type, file, name}, preset).second;
        }
    }
    /// A text loses the white space at its end once another preset is saved beside it.
    static std::string Trim(const std::string& text) {
        std::string trimmed;
        for (const char c : text) {
            while (c == '<' && !trimmed.empty() && std::isspace(trimmed.back())) trimmed.pop_back();
            trimmed += c;
        }
        return trimmed;
    }

    const std::string m_Folder;
    std::map<std::string, KSFile> m_Files;
    std::map<KSPlace, KSStored> m_Presets;
    std::map<KSPlace, int> m_Owners; ///< also of those that were deleted
    int m_NumOwners = 0, m_NumSaved = 0;
    bool m_HasNamesakes = false;
};
