/*
 * Carries messages between the instances of a process, either at once on the sender's thread or
 * through one queue per listener that a worker thread empties. Both ways make addressed copies
 * under the manager's lock, release it and end in ExecuteMessage, which looks the receiver up
 * again, tries its lock and only then lets it receive. The manager's lock guards the listeners,
 * their queues and the table of waiting threads. A worker is started once Init has been called and
 * somebody listens; whoever stops one does so under the lock and joins it after releasing it.
 */
#include "Algorithm/PluginCommunication.h"

#include "Algorithm/Algorithm.h"
#include "Algorithm/PluginBrowsersRegisterManager.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace kvKelvoV13_1_0_186 {

namespace {

using namespace std::chrono_literals;

/// Before a receiver that refused a message, or was busy, is asked again.
constexpr auto kPause = 20ms;
/// A receiver that answers with an error is asked so often: ten seconds.
constexpr int kMostRefusals = 500;
constexpr size_t kMostWaiting = 1024; // for one receiver
/// How long a sender waits for a receiver's lock.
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
    // A count of -1 leaves size 0 and data null, while a count of 0 with a valid pointer gives an
    // empty buffer that isn't null.
    if (count >= 0) CopyMessageBuffer(bytes);
}

// Goes through the main constructor, so the copy gets a buffer of its own. The two fields that
// constructor doesn't take are carried over by hand.
MessageData::MessageData(const MessageData& other)
    : MessageData(other.receiver, other.messageType, other.executer, other.data.get(), other.size,
                  other.lockAlg) {
    registration = other.registration;
    refusals = other.refusals;
}

// The temporary is complete before the old buffer is released, so assigning a message to itself
// works.
MessageData& MessageData::operator=(const MessageData& other) { return *this = MessageData(other); }

// Needs a size that is already set and not negative. The old bytes go last, so the source may lie
// within them; null just drops them.
void MessageData::CopyMessageBuffer(const char* source) {
    std::unique_ptr<char[]> copy;
    if (source) {
        copy = std::make_unique_for_overwrite<char[]>(size_t(size));
        std::memcpy(copy.get(), source, size_t(size));
    }
    data = std::move(copy);
}

// Zero means finished, anything else means offer it again. A busy receiver doesn't count as a
// refusal, because the && stops before the increment. With 499 refusals behind it, the next one
// makes 500 and the message is given up as if delivered.
int MessageData::execute() {
    if (!executer) return 0;
    const int result = executer->ExecuteMessage(*this);
    const bool isGivenUp = result != eFailedToLockAlg && ++refusals >= kMostRefusals;
    return isGivenUp ? 0 : result;
}

// ---- The manager ----

KCPluginCommunicationManager::KCPluginCommunicationManager() = default;
// Members go in reverse order of declaration: the threads are stopped and joined first, while the
// condition, the listeners and the lock they use still exist.
KCPluginCommunicationManager::~KCPluginCommunicationManager() = default;

KCPluginCommunicationManager& KCPluginCommunicationManager::Get() {
    static KCPluginCommunicationManager manager;
    return manager;
}

int KCPluginCommunicationManager::Init() {
    AwaitStoppedRunners();
    const std::lock_guard lock(m_Lock);
    m_IsInitialised = true;
    return StartRunner();
}

void KCPluginCommunicationManager::Clean() {
    {
        const std::lock_guard lock(m_Lock);
        StopRunner();
    }
    AwaitStoppedRunners();
}

void KCPluginCommunicationManager::RegisterMessageListener(cALGORITHM* listener) {
    AwaitStoppedRunners();
    const std::lock_guard lock(m_Lock);
    // A second registration changes nothing, so the queue and number are kept. Numbers start at 1,
    // since 0 in a message means that any registration will do.
    if (listener && !m_Listeners.contains(listener))
        m_Listeners[listener] = std::make_shared<KSListener>(KSListener{++m_NumRegistrations, {}});
    StartRunner();
}

void KCPluginCommunicationManager::UnregisterMessageListener(cALGORITHM* listener) {
    {
        const std::lock_guard lock(m_Lock);
        if (m_Listeners.erase(listener) != 0 && m_Listeners.empty()) StopRunner();
    }
    AwaitStoppedRunners();
}

/// Without listeners there is nobody to end it.
int KCPluginCommunicationManager::StartRunner() {
    if (!m_IsInitialised || m_Runner.joinable() || m_Listeners.empty()) return 0;
    try {
        // The caller holds m_Lock, which the new thread takes first, so the thread does nothing
        // before m_Runner has been assigned.
        m_Runner = KCIdleQueueRunner([this](const std::stop_token& stop) { WorkOffQueues(stop); });
    } catch (const std::exception&) {
        return eSomeThingNotInitailzed;
    }
    return 0;
}

// Called with m_Lock held, so it can't join: the worker needs that lock to finish. Clearing the
// flag means that another worker takes a new Init, not just a new listener.
void KCPluginCommunicationManager::StopRunner() {
    m_IsInitialised = false;
    if (!m_Runner.joinable()) return;
    m_Runner.request_stop();
    m_StoppedRunners.push_back(std::move(m_Runner));
}

/// Not those who wait for each other: a receiver leaves it to the next caller.
void KCPluginCommunicationManager::AwaitStoppedRunners() {
    std::vector<KCIdleQueueRunner> awaited; // without the lock, for which they may be waiting
    const auto isOwn = [](const KCIdleQueueRunner& runner) {
        return runner.get_id() == std::this_thread::get_id();
    };
    const std::lock_guard lock(m_Lock);
    // A thread can't join itself, as a worker would whose receiver unregisters. An empty m_Runner
    // has an id that no running thread shares. Swapping under the lock keeps two callers from
    // joining the same thread.
    if (!isOwn(m_Runner) && std::ranges::none_of(m_StoppedRunners, isOwn)) awaited.swap(m_StoppedRunners);
}

/// Delivers what waits, to each receiver in turn. Who refuses or is busy delays only his own messages.
void KCPluginCommunicationManager::WorkOffQueues(const std::stop_token& stop) {
    for (std::unique_lock lock(m_Lock); !stop.stop_requested();) {
        const std::shared_ptr<KSListener> next = NextToServe();
        if (!next || next->m_NextTry > Clock::now()) {
            const auto until = next ? next->m_NextTry : Clock::now() + 24h;
            // The flag keeps news that arrived while a message was being delivered, when nobody
            // was waiting for the signal. A stop request ends the wait, too; the 24 hours merely
            // bound it.
            m_News.wait_until(lock, stop, until, [this] { return std::exchange(m_HasNews, false); });
            continue;
        }
        // The reference holds without the lock: senders append, which moves no element of a deque,
        // and `next` keeps the queue alive if the listener leaves.
        MessageData& message = next->m_Queue.front();
        lock.unlock();
        const bool isDone = message.execute() == 0;
        lock.lock();
        if (isDone) next->m_Queue.pop_front();
        // A refused message stays first, so the order is kept. The time also makes the turns: a
        // listener served at 5 ms comes after one that has been due since 3 ms.
        next->m_NextTry = Clock::now() + (isDone ? 0ms : kPause);
    }
}

/// Null: nothing waits.
std::shared_ptr<KCPluginCommunicationManager::KSListener> KCPluginCommunicationManager::NextToServe() const {
    std::shared_ptr<KSListener> next;
    for (const auto& [instance, listener] : m_Listeners)
        if (!listener->m_Queue.empty() && (!next || listener->m_NextTry < next->m_NextTry)) next = listener;
    return next;
}

std::vector<MessageData> KCPluginCommunicationManager::Address(const MessageData& message,
                                                               const cALGORITHM* sender,
                                                               const KCFourCC& targetType) const {
    std::vector<MessageData> messages;
    for (const auto& [instance, listener] : m_Listeners) {
        if (instance == sender || !IsMeant(*instance, targetType)) continue;
        MessageData& addressed = messages.emplace_back(message);
        addressed.receiver = instance;
        addressed.registration = listener->m_Registration;
    }
    return messages;
}

void KCPluginCommunicationManager::SendMessageToInstances(const cALGORITHM* sender,
                                                          const KCFourCC& targetType,
                                                          const KCFourCC& messageType, const char* data,
                                                          int size, bool includeSender) {
    const MessageData message(nullptr, messageType, this, data, size, false);
    const std::lock_guard lock(m_Lock);
    for (MessageData& addressed : Address(message, includeSender ? nullptr : sender, targetType)) {
        std::deque<MessageData>& queue = m_Listeners[addressed.receiver]->m_Queue;
        // With 1024 messages waiting, the next one is dropped for this listener alone; the others
        // still get theirs.
        if (queue.size() < kMostWaiting) queue.push_back(std::move(addressed));
    }
    m_HasNews = true;
    m_News.notify_one();
}

void KCPluginCommunicationManager::SendSyncMessageToInstances(const cALGORITHM* sender,
                                                              const KCFourCC& targetType,
                                                              const KCFourCC& messageType, const char* data,
                                                              int size, bool lockAlg) {
    const MessageData message(nullptr, messageType, this, data, size, lockAlg);
    std::unique_lock lock(m_Lock);
    std::vector<MessageData> messages = Address(message, sender, targetType);
    // ExecuteMessage takes this lock itself, and a receiver may send in turn. A listener that
    // leaves from here on is noticed there.
    lock.unlock();
    for (MessageData& addressed : messages) addressed.execute();
}

/// Whether the holder of the receiver's lock waits, himself or through others, for one of the calling thread.
bool KCPluginCommunicationManager::WouldWaitForItself(const cALGORITHM* receiver) const {
    // Follows the chain from lock to holder to the lock that the holder waits for. If this thread
    // holds A and wants B, while B's holder waits for A, the first step arrives at A and answers
    // true. The bound ends a circle that the caller isn't part of.
    for (size_t i = 0; i < m_Waiting.size(); ++i) {
        const auto holder = m_Waiting.find(receiver->GetAlgLockHolder());
        if (holder == m_Waiting.end() || !m_Listeners.contains(holder->second)) return false;
        receiver = holder->second;
        if (receiver->IsLockedByMe()) return true;
    }
    return false;
}

int KCPluginCommunicationManager::ExecuteMessage(MessageData& message) {
    const kvThread::KCThreadRef thread = kvThread::GetCurrentThreadRef();
    const auto end = Clock::now() + kLongestWait;
    while (true) {
        {
            // A listener can't go while the manager's lock is held, nor later while its own is: whoever takes
            // it out of the list waits for that one before it is destroyed.
            const std::lock_guard lock(m_Lock);
            // Removed before any way out of the loop, so the table names a thread only between two
            // of its tries.
            m_Waiting.erase(thread);
            const auto listener = m_Listeners.find(message.receiver);
            if (listener == m_Listeners.end()) return 0;
            // Another instance may have come to the same address since.
            if (message.registration && message.registration != listener->second->m_Registration) return 0;
            // Only tried, never waited for: its holder may itself need the manager's lock, which
            // is held here.
            if (message.receiver->TryLockAlg()) break;
            if (!message.lockAlg || Clock::now() >= end || WouldWaitForItself(message.receiver))
                return eFailedToLockAlg;
            m_Waiting[thread] = message.receiver;
        }
        std::this_thread::sleep_for(1ms);
    }
    const KCAlgorithmLocker lock(*message.receiver, std::adopt_lock);
    try {
        // ReceiveMessage tries the same lock again, so this relies on the lock admitting the
        // thread that already holds it.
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
    // Must come first: from now on no delivery finds the instance, and one that already did holds
    // the algorithm lock, which is waited for next.
    cALGORITHM::UnregisterAsyncMessageListener(this);
    { const KCAlgorithmLocker awaitDelivery(*this); }
    KCAlgorithmWatch::AwaitOthers(*this); // also what the messages have put off until then
}

void cALGORITHM::SendAsyncMessageToInstances(const KCFourCC& targetType, const KCFourCC& messageType,
                                             char* data, int size, bool includeSelf, bool selfThroughQueue) {
    if (includeSelf && !selfThroughQueue && IsMeant(*this, targetType))
        ReceiveMessage(data, messageType, false);
    // The sender is queued only if it wasn't served directly above, so it doesn't get the message
    // twice.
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
    // This answer, unlike one from ReceiveMessageSelf, lets a queued message be tried again
    // without counting as a refusal.
    if (!TryLockAlg()) return eFailedToLockAlg;
    const KCAlgorithmLocker lock(*this, std::adopt_lock);
    return ReceiveMessageSelf(data, messageType);
}

int cALGORITHM::ReceiveMessageWithLockAlg(char* data, const KCFourCC& messageType) {
    const KCAlgorithmLocker lock(*this);
    return ReceiveMessageSelf(data, messageType);
}
