#pragma once

#include "ZTToolkit.h"

/** Holds the one instance of a class that several owners start and end, each its own way at its own time.

    The first start stores the instance and calls its Initialize(), the matching last DeleteInstance() calls its
    Shutdown() and lets it go. Message thread only.
*/
template <typename T>
class ZTSingleton
{
public:
    /** A second start keeps the instance that is there. */
    static std::shared_ptr<T>& SetInstance (std::shared_ptr<T> newInstance)
    {
        if (startCount++ == 0)
            start (std::move (newInstance));

        return instance;
    }

    static std::shared_ptr<T>& CreateInstance()
    {
        if (startCount++ == 0)
            start (std::make_shared<T>());

        return instance;
    }

    static void DeleteInstance()
    {
        if (startCount == 0 || --startCount > 0)
            return;

        if (const auto last = std::exchange (instance, nullptr))
            last->Shutdown();
    }

    /** Null before the first start and after the last end. */
    static T* GetInstance() { return instance.get(); }

private:
    static void start (std::shared_ptr<T> newInstance)
    {
        instance = std::move (newInstance);

        if (instance != nullptr)
            instance->Initialize();
    }

    static inline std::shared_ptr<T> instance;
    static inline int startCount = 0;
};
