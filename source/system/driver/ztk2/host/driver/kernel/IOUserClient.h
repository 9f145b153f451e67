#pragma once

#include "driver/kernel/IOBufferMemory.h"
#include "driver/kernel/IOService.h"
#include "platform/ZTUserClient.h"

using IOReturn = ZTKernelReturn;

/** The driver's end of one program's connection. Calls arrive on many threads at once. */
class IOUserClient : public IOService
{
public:
    /** One row of a selector table. */
    struct ExternalMethod
    {
        uint32_t selector;

        /** `outputSize` holds the capacity and receives the length of the reply. */
        IOReturn (*function) (IOUserClient& client, const void* input, size_t inputSize, void* output,
                              size_t& outputSize);
    };

    virtual bool initWithTask (const task_t& owningTask)
    {
        task = owningTask;
        return init();
    }

    /** Null: no such method. */
    virtual const ExternalMethod* getMethodForSelector (uint32_t selector) = 0;

    /** The program closed its connection, or died. Comes once, or again when the provider ends first. */
    virtual IOReturn clientClose() = 0;
    virtual IOReturn clientDied() { return clientClose(); }

    IOReturn callMethod (uint32_t selector, const void* input, size_t inputSize, void* output,
                         size_t& outputSize);

    /** Makes and starts a user client on the service, as a program's request to open it does. Null when the
        service refuses. */
    static std::shared_ptr<IOUserClient> create (IOService& service, const task_t& owningTask);

protected:
    task_t task;
};
