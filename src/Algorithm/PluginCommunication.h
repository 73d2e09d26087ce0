#pragma once

// Messages between the instances of one process.

#include "Core/FourCC.h"
#include "Core/Threads.h"

#include <chrono>
#include <condition_variable>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <thread>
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

/// The instances that listen. Sends at once on the caller's thread, or through a queue for each of them,
/// which a thread of its own works off while somebody listens. Any thread may call.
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

    /// Queued, at most 1024 for each listener; what exceeds that is lost.
    void SendMessageToInstances(const cALGORITHM* sender, const KCFourCC& targetType,
                                const KCFourCC& messageType, const char* data, int size, bool includeSender);
    /// Delivered before the call returns; a receiver whose lock is taken gets nothing, unless `lockAlg` waits
    /// for it. It never waits for one who waits for the caller.
    void SendSyncMessageToInstances(const cALGORITHM* sender, const KCFourCC& targetType,
                                    const KCFourCC& messageType, const char* data, int size, bool lockAlg);
    int ExecuteMessage(MessageData& message) override;

private:
    using KCIdleQueueRunner = std::jthread;
    using Clock = std::chrono::steady_clock;

    struct KSListener {
        uint64_t m_Registration;
        std::deque<MessageData> m_Queue; ///< the worker delivers its first one in place
        Clock::time_point m_NextTry{};
    };

    KCPluginCommunicationManager();
    int StartRunner();
    void StopRunner();
    void AwaitStoppedRunners();
    void WorkOffQueues(const std::stop_token&);
    std::shared_ptr<KSListener> NextToServe() const;
    /// A copy of the message for each listener that is meant, but the sender.
    std::vector<MessageData> Address(const MessageData& message, const cALGORITHM* sender,
                                     const KCFourCC& targetType) const;
    bool WouldWaitForItself(const cALGORITHM* receiver) const;

    std::mutex m_Lock; ///< taken before an instance's lock is tried; no receiver runs under it
    /// Shared with the worker: a listener may leave while it gets a message.
    std::unordered_map<cALGORITHM*, std::shared_ptr<KSListener>> m_Listeners;
    uint64_t m_NumRegistrations = 0;
    /// The threads in a blocking send, and whose lock each waits for.
    std::map<kvThread::KCThreadRef, cALGORITHM*> m_Waiting;
    bool m_IsInitialised = false;
    bool m_HasNews = false; ///< a message that the worker doesn't know of
    std::condition_variable_any m_News;
    KCIdleQueueRunner m_Runner;
    std::vector<KCIdleQueueRunner> m_StoppedRunners; ///< still to be awaited: each may be in a receiver
};

} // namespace kvKelvoV13_1_0_186
