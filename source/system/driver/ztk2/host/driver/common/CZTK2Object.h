#pragma once

#include "driver/kernel/IOLog.h"
#include "interface/ZTK2Status.h"
#include <atomic>
#include <utility>

/** The base of every object that others hold. Born with one reference, which belongs to its creator; the last
    RemoveRef() deletes it. Containers hold a reference to each of their objects. */
class CZTK2Object
{
public:
    virtual int32_t AddRef() { return ++m_refCount; }

    virtual int32_t RemoveRef()
    {
        if (! ZTASSERT (m_refCount > 0))
            return 0;
        const int32_t count = --m_refCount;
        if (count == 0)
            delete this;
        return count;
    }

    int32_t RefCount() const { return m_refCount; }

    CZTK2Object (const CZTK2Object&) = delete;
    CZTK2Object& operator= (const CZTK2Object&) = delete;

protected:
    CZTK2Object() = default;
    virtual ~CZTK2Object() = default;

private:
    std::atomic<int32_t> m_refCount{ 1 };
};

/** Holds one reference to an object. */
template <class Object>
class CZTRef
{
public:
    CZTRef() = default;
    CZTRef (std::nullptr_t) {}

    /** Takes a reference of its own. */
    explicit CZTRef (Object* other) : object (other)
    {
        if (object != nullptr)
            object->AddRef();
    }

    /** Takes over the reference that the creator of a new object holds. */
    static CZTRef adopt (Object* fresh)
    {
        CZTRef reference;
        reference.object = fresh;
        return reference;
    }

    CZTRef (const CZTRef& other) : CZTRef (other.object) {}
    CZTRef (CZTRef&& other) noexcept : object (std::exchange (other.object, nullptr)) {}

    template <class Derived, class = std::enable_if_t<std::is_convertible_v<Derived*, Object*>>>
    CZTRef (const CZTRef<Derived>& other) : CZTRef (other.get())
    {
    }

    ~CZTRef()
    {
        if (object != nullptr)
            object->RemoveRef();
    }

    CZTRef& operator= (CZTRef other) noexcept
    {
        std::swap (object, other.object);
        return *this;
    }

    Object* get() const { return object; }
    Object* operator->() const { return object; }
    Object& operator*() const { return *object; }
    explicit operator bool() const { return object != nullptr; }

private:
    Object* object = nullptr;
};

template <class A, class B>
bool operator== (const CZTRef<A>& a, const CZTRef<B>& b)
{
    return a.get() == b.get();
}
template <class A>
bool operator== (const CZTRef<A>& a, std::nullptr_t)
{
    return a.get() == nullptr;
}
template <class A>
bool operator!= (const CZTRef<A>& a, std::nullptr_t)
{
    return a.get() != nullptr;
}
