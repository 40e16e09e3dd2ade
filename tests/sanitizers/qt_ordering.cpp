// The installed Qt is not instrumented and locks with bare futexes, so the thread sanitizer cannot see that a queued
// call follows its posting, a slot its signal, or QThread::wait the thread's work. The linker sends our calls of these
// Qt functions here (--wrap), where that order is declared. Suppressing the reports instead would hide real races too.

#include <QHostInfo>
#include <QThread>
#include <QThreadStorage>

#include <sanitizer/tsan_interface.h>

#include <cstdarg>

// These two differ between the releases of Qt in Debian 12 and 13.
#if QT_VERSION < QT_VERSION_CHECK(6, 7, 0)
#define INVOKE "_ZN11QMetaObject16invokeMethodImplEP7QObjectPN9QtPrivate15QSlotObjectBaseEN2Qt14ConnectionTypeEPv"
#define VALUES_TAKEN void* result
#define VALUES_GIVEN result
#define LOOK_UP "_ZN9QHostInfo10lookupHostERK7QStringP7QObjectPKc"
using Asker = QObject;
#else
#define INVOKE                                                                                                         \
    "_ZN11QMetaObject16invokeMethodImplEP7QObjectPN9QtPrivate15QSlotObjectBaseEN2Qt14ConnectionTypeExPKPKvPKPKcPKPKNS2_18QMetaTypeInterfaceE"
#define VALUES_TAKEN                                                                                                   \
    qsizetype count, const void *const *values, const char *const *names,                                              \
        const QtPrivate::QMetaTypeInterface *const *types
#define VALUES_GIVEN count, values, names, types
#define LOOK_UP "_ZN9QHostInfo10lookupHostERK7QStringPK7QObjectPKc"
using Asker = const QObject;
#endif
#define ACTIVATE "_ZN11QMetaObject8activateEP7QObjectPKS_iPPv"
#define CONNECT                                                                                                        \
    "_ZN7QObject11connectImplEPKS_PPvS1_S3_PN9QtPrivate15QSlotObjectBaseEN2Qt14ConnectionTypeEPKiPK11QMetaObject"
#define START "_ZN7QThread5startENS_8PriorityE"
#define WAIT "_ZN7QThread4waitE14QDeadlineTimer"

extern "C" void AnnotateIgnoreReadsBegin(const char* file, int line);
extern "C" void AnnotateIgnoreReadsEnd(const char* file, int line);
extern "C" void AnnotateIgnoreWritesBegin(const char* file, int line);
extern "C" void AnnotateIgnoreWritesEnd(const char* file, int line);

using Slot = QtPrivate::QSlotObjectBase;

bool RealInvoke(QObject* receiver, Slot* slot, Qt::ConnectionType type, VALUES_TAKEN) asm("__real_" INVOKE);
bool Invoke(QObject* receiver, Slot* slot, Qt::ConnectionType type, VALUES_TAKEN) asm("__wrap_" INVOKE);
void RealActivate(QObject* sender, const QMetaObject* type, int signal, void** arguments) asm("__real_" ACTIVATE);
void Activate(QObject* sender, const QMetaObject* type, int signal, void** arguments) asm("__wrap_" ACTIVATE);
QMetaObject::Connection RealConnect(const QObject* sender, void** signal, const QObject* receiver, void** method,
                                    Slot* slot, Qt::ConnectionType type, const int* values,
                                    const QMetaObject* senderType) asm("__real_" CONNECT);
QMetaObject::Connection Connect(const QObject* sender, void** signal, const QObject* receiver, void** method,
                                Slot* slot, Qt::ConnectionType type, const int* values,
                                const QMetaObject* senderType) asm("__wrap_" CONNECT);
int RealLookUp(const QString& name, Asker* receiver, const char* slot) asm("__real_" LOOK_UP);
int LookUp(const QString& name, Asker* receiver, const char* slot) asm("__wrap_" LOOK_UP);
void RealStart(QThread* thread, QThread::Priority priority) asm("__real_" START);
void Start(QThread* thread, QThread::Priority priority) asm("__wrap_" START);
bool RealWait(QThread* thread, QDeadlineTimer deadline) asm("__real_" WAIT);
bool Wait(QThread* thread, QDeadlineTimer deadline) asm("__wrap_" WAIT);

/// What Qt calls around each signal and slot of any thread.
struct SignalWatch {
    void (*signalBegins)(QObject* sender, int signal, void** arguments) = nullptr;
    void (*slotBegins)(QObject* receiver, int slot, void** arguments) = nullptr;
    void (*signalEnds)(QObject* sender, int signal) = nullptr;
    void (*slotEnds)(QObject* receiver, int slot) = nullptr;
};
void WatchSignals(SignalWatch* watch) asm("_Z32qt_register_signal_spy_callbacksP21QSignalSpyCallbackSet");

namespace {

thread_local bool answersLookUp = false;

// A thread of Qt's own answers a look-up, with a queued signal. Qt makes its event and enters it into the receiver's
// list under its own lock.
SignalWatch lookUpWatch{
    .signalBegins =
        [](QObject* sender, int, void**) {
            answersLookUp = qstrcmp(sender->metaObject()->className(), "QHostInfoResult") == 0;
            if (answersLookUp)
                AnnotateIgnoreWritesBegin(__FILE__, __LINE__);
        },
    .signalEnds =
        [](QObject*, int) {
            if (std::exchange(answersLookUp, false))
                AnnotateIgnoreWritesEnd(__FILE__, __LINE__);
        },
};
[[maybe_unused]] const bool watches = (WatchSignals(&lookUpWatch), true);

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

/// What is connected to a signal. Its call follows whatever the sender's thread did before the signal.
class ConnectedCall : public Slot {
public:
    ConnectedCall(Slot* function, const QObject* sender) : Slot(Dispatch), m_function(function), m_sender(sender) {}

private:
    static void Dispatch(int operation, Slot* slot, QObject* receiver, void** arguments, bool* same)
    {
        auto* const self = static_cast<ConnectedCall*>(slot);
        __tsan_acquire(slot);
        if (operation == Call) {
            __tsan_acquire(const_cast<QObject*>(self->m_sender));
            self->m_function->call(receiver, arguments);
            __tsan_release(slot);
        } else if (operation == Compare) {
            *same = self->m_function->compare(arguments);
        } else if (operation == Destroy) {
            self->m_function->destroyIfLastRef();
            delete self;
        }
    }

    Slot* const m_function;
    const QObject* const m_sender;
};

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
    __tsan_release(sender);
    RealActivate(sender, type, signal, arguments);
}

QMetaObject::Connection Connect(const QObject* sender, void** signal, const QObject* receiver, void** method,
                                Slot* slot, Qt::ConnectionType type, const int* values, const QMetaObject* senderType)
{
    Slot* const call = new ConnectedCall(slot, sender);
    __tsan_release(call);
    return RealConnect(sender, signal, receiver, method, call, type, values, senderType);
}

int LookUp(const QString& name, Asker* receiver, const char* slot)
{
    // Qt hands what it makes here to a thread of its own.
    AnnotateIgnoreReadsBegin(__FILE__, __LINE__);
    AnnotateIgnoreWritesBegin(__FILE__, __LINE__);
    const int id = RealLookUp(name, receiver, slot);
    AnnotateIgnoreWritesEnd(__FILE__, __LINE__);
    AnnotateIgnoreReadsEnd(__FILE__, __LINE__);
    return id;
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

extern "C" int __clone(int (*run)(void*), void* stack, int flags, void* argument, ...) noexcept;

/// With this call Qt starts a program. The sanitizer would take it for a fork, and ignore every order from then on.
extern "C" int clone(int (*run)(void*), void* stack, int flags, void* argument, ...) noexcept
{
    std::va_list more;
    va_start(more, argument);
    int* const id = va_arg(more, int*);
    va_end(more);
    return __clone(run, stack, flags, argument, id);
}
