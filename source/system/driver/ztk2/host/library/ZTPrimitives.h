#pragma once

#include "library/IZTK2Driver.h"
#include "library/ZTK2Export.h"
#include "library/ZTK2SystemDevice.h"

/** The few services of the operating system that the access library needs, and settings for its callers. */
namespace ZT
{
/** The thread that holds it may acquire it again, and releases it as often. */
class CMutex
{
public:
    virtual ~CMutex() = default;

    /** Both answer 0 for success. */
    virtual int Acquire() = 0;
    virtual int Release() = 0;
};

/** Lets everybody pass while it is signalled, which it is from the start. */
class CEvent
{
public:
    virtual ~CEvent() = default;
    virtual void Signal() = 0;
    virtual void Wait() = 0;
    virtual void Reset() = 0;

    /** What ZTK2IoctlWithOverlapEvent takes. */
    virtual void* GetObjectHandle() = 0;
};

/** Memory that all processes of the user see that map the same name. It starts with zeros and outlives them all. */
class CSharedMemory
{
public:
    virtual ~CSharedMemory() = default;

    /** Null when this object has mapped something already or the memory cannot be had. */
    virtual void* Map (const char* name, uint32_t size) = 0;
    virtual void Unmap() = 0;

protected:
    void* address = nullptr;
    uint32_t mappedSize = 0;
};

/** Hands the driver's events to one callback: on the executor of the thread that registered it, if it has one
    (SetZTK2ThreadExecutor), else on a thread of its own. Events come one at a time, in order.
*/
class CNotificationHandler
{
public:
    virtual ~CNotificationHandler() = default;

    /** False when another callback is registered or the driver does not take the registration. */
    virtual bool AddNotificationCallback (ZTK2NotificationCallback callback, void* context) = 0;

    /** When it returns, the callback is not running and will not run again; called by the callback itself, it
        only promises the latter. A pair that is not registered changes nothing.
    */
    virtual void RemoveNotificationCallback (ZTK2NotificationCallback callback, void* context) = 0;

    /** Events wait until ResumeDispatch. */
    virtual void PauseDispatch() = 0;
    virtual void ResumeDispatch() = 0;
};

// The caller owns what these return.
ZTK2_EXPORT CMutex* CreateZTMutex();
ZTK2_EXPORT CEvent* CreateZTEvent();
ZTK2_EXPORT CSharedMemory* CreateZTSharedMemory();
ZTK2_EXPORT CNotificationHandler* CreateNotificationHandler (ZTK2Handle handle);

/** Both answer the new value. */
ZTK2_EXPORT int AtomicIncrement (int* value);
ZTK2_EXPORT int AtomicDecrement (int* value);

// The settings store's operations of the same names.
ZTK2_EXPORT int OsDataGetVal (const char* path, const char* name, unsigned int* value, int unused = 0);
ZTK2_EXPORT int OsDataSetVal (const char* path, const char* name, unsigned int value, int unused = 0);
ZTK2_EXPORT int OsDataLoadVal (const char* path, const char* name, unsigned int* value,
                               unsigned int defaultValue, int unused = 0);

/** A mutex that lives as long as the library. */
class CStaticMutex
{
public:
    CStaticMutex() : mutex (CreateZTMutex()) {}
    ~CStaticMutex() { delete mutex; }
    CStaticMutex (const CStaticMutex&) = delete;
    CStaticMutex& operator= (const CStaticMutex&) = delete;

    void Acquire()
    {
        if (mutex != nullptr)
            mutex->Acquire();
    }
    void Release()
    {
        if (mutex != nullptr)
            mutex->Release();
    }

private:
    CMutex* const mutex;
};

/** Holds a CMutex or CStaticMutex for a scope. */
template <class Mutex>
class StLock
{
public:
    explicit StLock (Mutex& m) : mutex (m) { mutex.Acquire(); }
    ~StLock() { mutex.Release(); }
    StLock (const StLock&) = delete;
    StLock& operator= (const StLock&) = delete;

private:
    Mutex& mutex;
};
} // namespace ZT
