#include "Algorithm/PluginCommunication.h"

#include "Algorithm/Algorithm.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <cstring>
#include <thread>

namespace kvKelvoV13_1_0_186 {

namespace {

using namespace std::chrono_literals;

constexpr auto kPause = 20ms;
/// A receiver that answers with an error is asked so often: ten seconds.
constexpr int kMostRefusals = 500;
/// How long a sender waits for a receiver's lock. Two senders that hold their own would otherwise wait for
/// ever.
constexpr auto kLongestWait = 5s;

const KCFourCC kEverybody("AllP");

bool IsMeant(cALGORITHM& listener, const KCFourCC& targetType) {
    return targetType == kEverybody || listener.GetAlgType() == targetType;
}

} // namespace

// ---- A message ----

MessageData::MessageData(cALGORITHM* to, const KCFourCC& type, KCCommandExecuterInterface* through,
                         const char* bytes, int32_t count, bool lock)
    : receiver(to), messageType(type), executer(through), size(std::max(count, 0)), lockAlg(lock) {
    if (count >= 0) CopyMessageBuffer(bytes);
}

MessageData::MessageData(const MessageData& other)
    : MessageData(other.receiver, other.messageType, other.executer, other.data.get(), other.size,
                  other.lockAlg) {}

MessageData& MessageData::operator=(const MessageData& other) { return *this = MessageData(other); }

void MessageData::CopyMessageBuffer(const char* source) {
    std::unique_ptr<char[]> copy;
    if (source) {
        copy = std::make_unique_for_overwrite<char[]>(size_t(size));
        std::memcpy(copy.get(), source, size_t(size));
    }
    data = std::move(copy);
}

int MessageData::execute() {
    if (!executer) return 0;
    const int result = executer->ExecuteMessage(*this);
    const bool isGivenUp = result != eFailedToLockAlg && ++refusals >= kMostRefusals;
    return isGivenUp ? 0 : result;
}

// ---- The worker ----

/// Works off the queue until it is stopped. A refused message ends the pass: the next try follows the pause.
class KCPluginCommunicationManager::KCWorker {
public:
    explicit KCWorker(KCPluginCommunicationManager& manager) : m_Thread([this, &manager] { Run(manager); }) {}
    ~KCWorker() {
        RequestStop();
        if (IsOwnThread())
            m_Thread.detach(); // a receiver removed itself; the loop ends when it returns
        else
            m_Thread.join();
    }

    void RequestStop() {
        {
            const std::lock_guard lock(m_State->m_Mutex);
            m_State->m_Stopped = true;
        }
        m_State->m_Changed.notify_all();
    }
    bool IsOwnThread() const { return m_Thread.get_id() == std::this_thread::get_id(); }

private:
    struct KSState {
        std::mutex m_Mutex;
        std::condition_variable m_Changed;
        bool m_Stopped = false;
    };

    void Run(KCPluginCommunicationManager& manager) {
        const std::shared_ptr<KSState> state = m_State; // outlives this object when it detaches
        std::unique_lock lock(state->m_Mutex);
        while (!state->m_Stopped) {
            lock.unlock();
            manager.WorkOffQueue();
            lock.lock();
            state->m_Changed.wait_for(lock, kPause, [&] { return state->m_Stopped; });
        }
    }

    std::shared_ptr<KSState> m_State = std::make_shared<KSState>();
    std::thread m_Thread;
};

// ---- The manager ----

KCPluginCommunicationManager::KCPluginCommunicationManager() = default;
KCPluginCommunicationManager::~KCPluginCommunicationManager() = default;

KCPluginCommunicationManager& KCPluginCommunicationManager::Get() {
    static KCPluginCommunicationManager manager;
    return manager;
}

int KCPluginCommunicationManager::Init() {
    const std::lock_guard lock(m_Lock);
    m_IsInitialised = true;
    return StartWorker();
}

/// Without listeners there is nobody to end it.
int KCPluginCommunicationManager::StartWorker() {
    if (!m_IsInitialised || m_Worker || m_Listeners.empty()) return 0;
    try {
        m_Worker = std::make_unique<KCWorker>(*this);
    } catch (const std::exception&) {
        return eSomeThingNotInitailzed;
    }
    return 0;
}

void KCPluginCommunicationManager::Clean() {
    std::unique_ptr<KCWorker> worker;
    {
        const std::lock_guard lock(m_Lock);
        m_IsInitialised = false;
        worker = std::move(m_Worker);
    }
    // The worker may be waiting for the manager's lock: its end is awaited without it.
}

void KCPluginCommunicationManager::RegisterMessageListener(cALGORITHM* listener) {
    const std::lock_guard lock(m_Lock);
    if (listener) m_Listeners.insert(listener);
    StartWorker();
}

void KCPluginCommunicationManager::UnregisterMessageListener(cALGORITHM* listener) {
    {
        const std::lock_guard lock(m_Lock);
        if (m_Listeners.erase(listener) == 0 || !m_Listeners.empty()) return;
    }
    Clean();
}

std::vector<cALGORITHM*> KCPluginCommunicationManager::FindReceivers(const cALGORITHM* sender,
                                                                     const KCFourCC& targetType,
                                                                     bool includeSender) const {
    std::vector<cALGORITHM*> receivers;
    for (cALGORITHM* listener : m_Listeners)
        if ((includeSender || listener != sender) && IsMeant(*listener, targetType))
            receivers.push_back(listener);
    return receivers;
}

void KCPluginCommunicationManager::SendMessageToInstances(const cALGORITHM* sender,
                                                          const KCFourCC& targetType,
                                                          const KCFourCC& messageType, const char* data,
                                                          int size, bool includeSender) {
    const std::lock_guard lock(m_Lock);
    for (cALGORITHM* receiver : FindReceivers(sender, targetType, includeSender))
        m_Queue.TryAddCommand(MessageData(receiver, messageType, this, data, size, false));
}

void KCPluginCommunicationManager::SendSyncMessageToInstances(const cALGORITHM* sender,
                                                              const KCFourCC& targetType,
                                                              const KCFourCC& messageType, const char* data,
                                                              int size, bool lockAlg) {
    std::unique_lock lock(m_Lock);
    const std::vector<cALGORITHM*> receivers = FindReceivers(sender, targetType, false);
    lock.unlock();
    for (cALGORITHM* receiver : receivers) {
        MessageData message(receiver, messageType, this, data, size, lockAlg);
        message.execute();
    }
}

void KCPluginCommunicationManager::WorkOffQueue() {
    while (!m_Queue.IsEmpty() && m_Queue.ExecuteNext()) {
    }
}

int KCPluginCommunicationManager::ExecuteMessage(MessageData& message) {
    const auto end = std::chrono::steady_clock::now() + kLongestWait;
    while (true) {
        {
            // A listener can't go while the manager's lock is held, nor later while its own is: whoever takes
            // it out of the list waits for that one before it is destroyed.
            const std::lock_guard lock(m_Lock);
            if (!m_Listeners.contains(message.receiver)) return 0;
            if (message.receiver->TryLockAlg()) break;
        }
        if (!message.lockAlg || std::chrono::steady_clock::now() >= end) return eFailedToLockAlg;
        std::this_thread::sleep_for(1ms);
    }
    const KCAlgorithmLocker locked(*message.receiver);
    message.receiver->UnLockAlg(); // the one of the try
    return message.receiver->ReceiveMessage(message.data.get(), message.messageType, false);
}

} // namespace kvKelvoV13_1_0_186

// ---- What instances do with it ----

void cALGORITHM::RegisterAsyncMessageListener(cALGORITHM* listener) {
    KCPluginCommunicationManager::Get().RegisterMessageListener(listener);
}
void cALGORITHM::UnregisterAsyncMessageListener(cALGORITHM* listener) {
    KCPluginCommunicationManager::Get().UnregisterMessageListener(listener);
}

void cALGORITHM::StopListening() {
    cALGORITHM::UnregisterAsyncMessageListener(this);
    const KCAlgorithmLocker awaitDelivery(*this);
}

void cALGORITHM::SendAsyncMessageToInstances(const KCFourCC& targetType, const KCFourCC& messageType,
                                             char* data, int size, bool includeSelf, bool selfThroughQueue) {
    if (includeSelf && !selfThroughQueue && IsMeant(*this, targetType))
        ReceiveMessage(data, messageType, false);
    KCPluginCommunicationManager::Get().SendMessageToInstances(this, targetType, messageType, data, size,
                                                               includeSelf && selfThroughQueue);
}

void cALGORITHM::SendSyncMessageToInstances(const KCFourCC& targetType, const KCFourCC& messageType,
                                            char* data, int size, bool includeSelf, bool lockAlg) {
    if (includeSelf && IsMeant(*this, targetType)) ReceiveMessage(data, messageType, lockAlg);
    KCPluginCommunicationManager::Get().SendSyncMessageToInstances(this, targetType, messageType, data, size,
                                                                   lockAlg);
}

int cALGORITHM::ReceiveMessage(char* data, const KCFourCC& messageType, bool lockAlg) {
    if (lockAlg) return ReceiveMessageWithLockAlg(data, messageType);
    if (!TryLockAlg()) return eFailedToLockAlg;
    const std::unique_ptr<cALGORITHM, void (*)(cALGORITHM*)> unlock(
        this, [](cALGORITHM* self) { self->UnLockAlg(); });
    return ReceiveMessageSelf(data, messageType);
}

int cALGORITHM::ReceiveMessageWithLockAlg(char* data, const KCFourCC& messageType) {
    const KCAlgorithmLocker lock(*this);
    return ReceiveMessageSelf(data, messageType);
}
