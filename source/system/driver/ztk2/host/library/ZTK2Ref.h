#pragma once

#include <utility>

/** Holds one reference to a counted object, or nothing. */
template <class Interface>
class ZTK2Ref
{
public:
    ZTK2Ref() = default;
    explicit ZTK2Ref (Interface* added) : object (added)
    {
        if (object != nullptr)
            object->AddRef();
    }
    ZTK2Ref (ZTK2Ref&& other) noexcept : object (std::exchange (other.object, nullptr)) {}
    ZTK2Ref& operator= (ZTK2Ref&& other) noexcept
    {
        std::swap (object, other.object);
        return *this;
    }
    ~ZTK2Ref()
    {
        if (object != nullptr)
            object->Release();
    }

    /** Takes over the reference that the caller has. */
    static ZTK2Ref adopt (Interface* counted)
    {
        ZTK2Ref ref;
        ref.object = counted;
        return ref;
    }

    Interface* get() const { return object; }
    Interface* release() { return std::exchange (object, nullptr); }
    Interface* operator->() const { return object; }
    explicit operator bool() const { return object != nullptr; }

private:
    Interface* object = nullptr;
};
