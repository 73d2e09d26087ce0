#pragma once

#include "Redis/RedisClient.h"

namespace kvKelvoV13_1_0_186 {

class KelvoComponentInfo;
namespace KSC {
class KCPluginDiskScannerResults;
class KCScanViewSpec;
class KCScannedFile;
} // namespace KSC

namespace Redis {

/// Keeps what plug-in scans have found on a Redis server, for later scans and other processes: they needn't
/// open the plug-ins again. The cache stays when the connection ends.
///
/// Without a valid client nothing happens.
class KELVO_API KCKelvoPluginRedisScanner : public KUValidatable {
public:
    /// The client outlives it.
    explicit KCKelvoPluginRedisScanner(KCRedisClient* client) : KUValidatable(eNoErr), m_Client(client) {}

    // Writing replaces what was known of the same files, and of the same view.
    void WriteScanToRedis(const KSC::KCPluginDiskScannerResults& results);
    void WriteScanViewToRedis(const KSC::KCScanViewSpec& view);

    /// Adds the files of these folders. Those that are gone leave the cache.
    void GetScanFromRedis(KSC::KCPluginDiskScannerResults& results, const std::vector<FM::KCStPath>& folders);
    /// Of several copies of a plug-in only the one in the folder with the newest version stays.
    void FilterScanResultsByFolder(KSC::KCPluginDiskScannerResults& results);
    /// Adds to the view what is known under the name of its file.
    void GetScanViewFromRedis(KSC::KCScanViewSpec& view);
    /// Adds the files of all known views.
    void GetScanViewsListFromRedis(std::set<KCFixedString<255>>& paths);

    // The steps of a scan
    /// Returns the short name under which the folder's files are kept.
    KCFixedString<1023> AddAdditionalFolderToFolderTable(const char* folder);
    void WriteScannedFile(const KSC::KCScannedFile& file, const char* prefix);
    /// Stacks the facts for the caller to send.
    void WriteComponentInfo(const KelvoComponentInfo& component);
    /// The folder with the newest version, for each component.
    void WriteComponentCrossVersionTable(const KSC::KCPluginDiskScannerResults& results);
    void GetComponentCrossVersionTableFromRedis(std::map<KCFixedString<511>, KCFixedString<1023>>& table);

protected:
    bool IsValidSelf() const override { return m_Client && m_Client->IsValid(); }

private:
    /// Empty: the folder isn't known.
    std::string FindEntry(const std::string& folder);
    void DeleteFile(const std::string& fileKey);
    /// The set loses nothing that stays in it, not even for a moment.
    template <class List> void WriteSet(const std::string& key, const List& texts);
    bool ReadComponent(const char* key, KelvoComponentInfo& component);

    KCRedisClient* m_Client;
};

} // namespace Redis
} // namespace kvKelvoV13_1_0_186
