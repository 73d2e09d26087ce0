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
                  other.lockAlg) {
    registration = other.registration;
    refusals = other.refusals;
}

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

/// Works off the queue until it is destroyed. A refused message is tried again after the pause.
class KCPluginCommunicationManager::KCIdleQueueRunner {
public:
    explicit KCIdleQueueRunner(KCPluginCommunicationManager& manager)
        : m_Thread([&manager](const std::stop_token& stop) {
              std::mutex mutex;
              std::condition_variable_any pause;
              for (std::unique_lock lock(mutex); !stop.stop_requested();) {
                  manager.WorkOffQueue(stop);
                  pause.wait_for(lock, stop, kPause, [] { return false; });
              }
          }) {}
    ~KCIdleQueueRunner() {
        if (m_Thread.get_id() != std::this_thread::get_id()) return; // stops the thread and awaits it
        m_Thread.request_stop();
        m_Thread.detach(); // a receiver removed itself: the thread ends when the receiver returns
    }

private:
    std::jthread m_Thread;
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
    return StartRunner();
}

/// Without listeners there is nobody to end it.
int KCPluginCommunicationManager::StartRunner() {
    if (!m_IsInitialised || m_Runner || m_Listeners.empty()) return 0;
    try {
        m_Runner = std::make_unique<KCIdleQueueRunner>(*this);
    } catch (const std::exception&) {
        return eSomeThingNotInitailzed;
    }
    return 0;
}

void KCPluginCommunicationManager::Clean() {
    std::unique_ptr<KCIdleQueueRunner> runner; // ends without the lock, for which it may be waiting
    const std::lock_guard lock(m_Lock);
    m_IsInitialised = false;
    runner = std::move(m_Runner);
}

void KCPluginCommunicationManager::RegisterMessageListener(cALGORITHM* listener) {
    const std::lock_guard lock(m_Lock);
    if (listener && m_Listeners.try_emplace(listener, m_NumRegistrations + 1).second) ++m_NumRegistrations;
    StartRunner();
}

void KCPluginCommunicationManager::UnregisterMessageListener(cALGORITHM* listener) {
    std::unique_ptr<KCIdleQueueRunner> runner; // as in Clean
    const std::lock_guard lock(m_Lock);
    if (m_Listeners.erase(listener) == 0 || !m_Listeners.empty()) return;
    m_IsInitialised = false;
    runner = std::move(m_Runner);
}

std::vector<MessageData> KCPluginCommunicationManager::Address(const MessageData& message,
                                                               const cALGORITHM* sender,
                                                               const KCFourCC& targetType) const {
    std::vector<MessageData> messages;
    for (const auto& [listener, registration] : m_Listeners) {
        if (listener == sender || !IsMeant(*listener, targetType)) continue;
        MessageData& addressed = messages.emplace_back(message);
        addressed.receiver = listener;
        addressed.registration = registration;
    }
    return messages;
}

void KCPluginCommunicationManager::SendMessageToInstances(const cALGORITHM* sender,
                                                          const KCFourCC& targetType,
                                                          const KCFourCC& messageType, const char* data,
                                                          int size, bool includeSender) {
    const MessageData message(nullptr, messageType, this, data, size, false);
    const std::lock_guard lock(m_Lock);
    for (const MessageData& addressed : Address(message, includeSender ? nullptr : sender, targetType))
        m_Queue.TryAddCommand(addressed);
}

void KCPluginCommunicationManager::SendSyncMessageToInstances(const cALGORITHM* sender,
                                                              const KCFourCC& targetType,
                                                              const KCFourCC& messageType, const char* data,
                                                              int size, bool lockAlg) {
    const MessageData message(nullptr, messageType, this, data, size, lockAlg);
    std::unique_lock lock(m_Lock);
    std::vector<MessageData> messages = Address(message, sender, targetType);
    lock.unlock();
    for (MessageData& addressed : messages) addressed.execute();
}

void KCPluginCommunicationManager::WorkOffQueue(const std::stop_token& stop) {
    // A runner that was stopped inside a receiver may still be there when the next one begins.
    const std::unique_lock consumer(m_ConsumerLock, std::try_to_lock);
    while (consumer && !stop.stop_requested() && !m_Queue.IsEmpty() && m_Queue.ExecuteNext()) {
    }
}

int KCPluginCommunicationManager::ExecuteMessage(MessageData& message) {
    const auto end = std::chrono::steady_clock::now() + kLongestWait;
    while (true) {
        {
            // A listener can't go while the manager's lock is held, nor later while its own is: whoever takes
            // it out of the list waits for that one before it is destroyed.
            const std::lock_guard lock(m_Lock);
            const auto listener = m_Listeners.find(message.receiver);
            if (listener == m_Listeners.end()) return 0;
            // Another instance may have come to the same address since.
            if (message.registration && message.registration != listener->second) return 0;
            if (message.receiver->TryLockAlg()) break;
        }
        if (!message.lockAlg || std::chrono::steady_clock::now() >= end) return eFailedToLockAlg;
        std::this_thread::sleep_for(1ms);
    }
    const KCAlgorithmLocker lock(*message.receiver, std::adopt_lock);
    try {
        return message.receiver->ReceiveMessage(message.data.get(), message.messageType, false);
    } catch (...) {
        return 0; // a receiver that fails ends neither the worker nor the sender
    }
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
    const KCAlgorithmLocker lock(*this, std::adopt_lock);
    return ReceiveMessageSelf(data, messageType);
}

int cALGORITHM::ReceiveMessageWithLockAlg(char* data, const KCFourCC& messageType) {
    const KCAlgorithmLocker lock(*this);
    return ReceiveMessageSelf(data, messageType);
}
