// The installed Qt is not instrumented and locks with bare futexes, so the thread sanitizer cannot see that a queued
// call follows its posting, or that QThread::wait follows the thread's work. The linker sends our calls of these Qt
// functions here (--wrap), where that order is declared. Suppressing the reports instead would hide real races too.

#include <QEvent>
#include <QThread>
#include <QThreadStorage>

#include <sanitizer/tsan_interface.h>

// How a call gives its values differs between the releases of Qt in Debian 12 and 13.
#if QT_VERSION < QT_VERSION_CHECK(6, 7, 0)
#define INVOKE "_ZN11QMetaObject16invokeMethodImplEP7QObjectPN9QtPrivate15QSlotObjectBaseEN2Qt14ConnectionTypeEPv"
#define VALUES_TAKEN void* result
#define VALUES_GIVEN result
#else
#define INVOKE                                                                                                         \
    "_ZN11QMetaObject16invokeMethodImplEP7QObjectPN9QtPrivate15QSlotObjectBaseEN2Qt14ConnectionTypeExPKPKvPKPKcPKPKNS2_18QMetaTypeInterfaceE"
#define VALUES_TAKEN                                                                                                   \
    qsizetype count, const void *const *values, const char *const *names,                                              \
        const QtPrivate::QMetaTypeInterface *const *types
#define VALUES_GIVEN count, values, names, types
#endif
#define ACTIVATE "_ZN11QMetaObject8activateEP7QObjectPKS_iPPv"
#define START "_ZN7QThread5startENS_8PriorityE"
#define WAIT "_ZN7QThread4waitE14QDeadlineTimer"

extern "C" void AnnotateIgnoreWritesBegin(const char* file, int line);
extern "C" void AnnotateIgnoreWritesEnd(const char* file, int line);

using Slot = QtPrivate::QSlotObjectBase;

bool RealInvoke(QObject* receiver, Slot* slot, Qt::ConnectionType type, VALUES_TAKEN) asm("__real_" INVOKE);
bool Invoke(QObject* receiver, Slot* slot, Qt::ConnectionType type, VALUES_TAKEN) asm("__wrap_" INVOKE);
void RealActivate(QObject* sender, const QMetaObject* type, int signal, void** arguments) asm("__real_" ACTIVATE);
void Activate(QObject* sender, const QMetaObject* type, int signal, void** arguments) asm("__wrap_" ACTIVATE);
void RealStart(QThread* thread, QThread::Priority priority) asm("__real_" START);
void Start(QThread* thread, QThread::Priority priority) asm("__wrap_" START);
bool RealWait(QThread* thread, QDeadlineTimer deadline) asm("__real_" WAIT);
bool Wait(QThread* thread, QDeadlineTimer deadline) asm("__wrap_" WAIT);

namespace {

/// Carries a function to another thread. Its call follows the posting, and its end, on either thread, follows the call.
class QueuedCall : public Slot {
public:
    /// `done` is what a poster that waits for the call acquires afterwards.
    QueuedCall(Slot* function, void* done) : Slot(Dispatch), m_function(function), m_done(done) {}

private:
    static void Dispatch(int operation, Slot* slot, QObject* receiver, void** arguments, bool*)
    {
        __tsan_acquire(slot);
        auto* const self = static_cast<QueuedCall*>(slot);
        if (operation == Call) {
            self->m_function->call(receiver, arguments);
            if (self->m_done)
                __tsan_release(self->m_done);
            __tsan_release(slot);
        } else if (operation == Destroy) {
            self->m_function->destroyIfLastRef();
            delete self;
        }
    }

    Slot* m_function;
    void* m_done;
};

/// Stands for every signal, since an emitter does not know its receivers.
char anySignal;

bool BeforeEvent(void** receiverAndEvent)
{
    if (static_cast<QEvent*>(receiverAndEvent[1])->type() == QEvent::MetaCall)
        __tsan_acquire(&anySignal);
    return false;
}

[[maybe_unused]] const bool registered = QInternal::registerCallback(QInternal::EventNotifyCallback, BeforeEvent);

/// Kept in a QThreadStorage, which Qt empties as the very last thing before it lets wait() return.
struct ThreadEnd {
    QThread* thread;
    ~ThreadEnd() { __tsan_release(thread); }
};

QThreadStorage<ThreadEnd*> threadEnd;

} // namespace

bool Invoke(QObject* receiver, Slot* slot, Qt::ConnectionType type, VALUES_TAKEN)
{
    const bool onItsThread = receiver && receiver->thread() == QThread::currentThread();
    if (type == Qt::DirectConnection || (type == Qt::AutoConnection && onItsThread))
        return RealInvoke(receiver, slot, type, VALUES_GIVEN);

    char done = 0;
    Slot* const queued = new QueuedCall(slot, type == Qt::BlockingQueuedConnection ? &done : nullptr);
    __tsan_release(queued);
    // Qt makes the event and enters it into the receiver's list under its own lock.
    AnnotateIgnoreWritesBegin(__FILE__, __LINE__);
    const bool invoked = RealInvoke(receiver, queued, type, VALUES_GIVEN);
    AnnotateIgnoreWritesEnd(__FILE__, __LINE__);
    __tsan_acquire(&done);
    return invoked;
}

void Activate(QObject* sender, const QMetaObject* type, int signal, void** arguments)
{
    __tsan_release(&anySignal);
    RealActivate(sender, type, signal, arguments);
}

void Start(QThread* thread, QThread::Priority priority)
{
    QObject::connect(thread, &QThread::finished, [thread] { threadEnd.setLocalData(new ThreadEnd{thread}); });
    RealStart(thread, priority);
}

bool Wait(QThread* thread, QDeadlineTimer deadline)
{
    const bool ended = RealWait(thread, deadline);
    if (ended)
        __tsan_acquire(thread);
    return ended;
}
