#pragma once

#include <cstdlib>
#include <memory>
#include <unistd.h>

/** Calls a function when this program ends: before the libraries that it uses do, and after main(). A copy of the program that
    fork() has made has none of its threads, so its end is no reason to call anybody. False without memory. */
inline bool atProgramEnd (void (*function) (void* object), void* object = nullptr)
{
    struct Hook
    {
        void (*function) (void*);
        void* object;
        pid_t program;
    };
    const auto call = [] (int, void* data)
    {
        const std::unique_ptr<Hook> hook (static_cast<Hook*> (data));
        if (hook->program == ::getpid())
            hook->function (hook->object);
    };
    return ::on_exit (call, new Hook{ function, object, ::getpid() }) == 0;
}
