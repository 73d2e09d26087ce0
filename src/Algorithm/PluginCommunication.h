#pragma once

// Messages between the instances of one process.

#include "Core/FourCC.h"
#include "Core/IdleQueue.h"

#include <memory>
#include <mutex>
#include <stop_token>
#include <unordered_map>
#include <vector>

class cALGORITHM;

namespace kvKelvoV13_1_0_186 {

struct MessageData;

class KELVO_API KCCommandExecuterInterface {
public:
    virtual ~KCCommandExecuterInterface() = default;
    virtual int ExecuteMessage(MessageData& message) = 0;
};

/// One message for one receiver, with a copy of its bytes.
struct KELVO_API MessageData {
    MessageData() = default;
    /// Without bytes when there are none or the size is negative.
    MessageData(cALGORITHM* receiver, const KCFourCC& messageType, KCCommandExecuterInterface* executer,
                const char* data, int32_t size, bool lockAlg);
    MessageData(const MessageData& other);
    MessageData(MessageData&&) noexcept = default;
    MessageData& operator=(const MessageData& other);
    MessageData& operator=(MessageData&&) noexcept = default;

    void CopyMessageBuffer(const char* source);
    /// What the executer answers; 0 without one.
    int execute();

    cALGORITHM* receiver = nullptr;
    KCFourCC messageType;
    KCCommandExecuterInterface* executer = nullptr;
    std::unique_ptr<char[]> data;
    int32_t size = 0;
    bool lockAlg = false;      ///< wait for the receiver's lock
    uint64_t registration = 0; ///< of the receiver as a listener; 0: whichever holds
    int refusals = 0;          ///< so often was the message offered in vain
};

/// The instances that listen. Sends at once on the caller's thread, or through a queue that a thread of its
/// own works off while somebody listens. Any thread may call.
class KELVO_API KCPluginCommunicationManager : public KCCommandExecuterInterface {
public:
    /// The one of the process, until the library is unloaded.
    static KCPluginCommunicationManager& Get();
    ~KCPluginCommunicationManager() override;

    /// Lets the worker run as long as somebody listens; eSomeThingNotInitailzed when it can't.
    int Init();
    /// Ends the worker until the next Init.
    void Clean();
    void RegisterMessageListener(cALGORITHM* listener);
    /// Queued messages for it are dropped. The last one to leave ends the worker.
    void UnregisterMessageListener(cALGORITHM* listener);

    /// Queued. A message that finds the queue full is lost.
    void SendMessageToInstances(const cALGORITHM* sender, const KCFourCC& targetType,
                                const KCFourCC& messageType, const char* data, int size, bool includeSender);
    /// Delivered before the call returns; a receiver whose lock is taken gets nothing, unless `lockAlg` waits
    /// for it.
    void SendSyncMessageToInstances(const cALGORITHM* sender, const KCFourCC& targetType,
                                    const KCFourCC& messageType, const char* data, int size, bool lockAlg);
    int ExecuteMessage(MessageData& message) override;

private:
    class KCIdleQueueRunner;

    KCPluginCommunicationManager();
    int StartRunner();
    void WorkOffQueue(const std::stop_token&);
    /// A copy of the message for each listener that is meant, but the sender.
    std::vector<MessageData> Address(const MessageData& message, const cALGORITHM* sender,
                                     const KCFourCC& targetType) const;

    std::mutex m_Lock; ///< taken before an instance's lock is tried; no receiver runs under it
    kvThread::KCIdleCommandQueue<MessageData, 1024, 1> m_Queue;
    std::mutex m_ConsumerLock;                             ///< held by the runner that takes from the queue
    std::unordered_map<cALGORITHM*, uint64_t> m_Listeners; ///< with the number of their registration
    uint64_t m_NumRegistrations = 0;
    bool m_IsInitialised = false;
    std::unique_ptr<KCIdleQueueRunner> m_Runner;
};

} // namespace kvKelvoV13_1_0_186
