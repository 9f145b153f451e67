#pragma once

#include "driver/pcie/macosx/ZTK2Pcie2.h"

/** A program's connection to one card: raw device requests and nothing else. */
class com_zentra_driver_ZTK2PcieUserClient final : public IOUserClient
{
public:
    const char* className() const override { return "com_zentra_driver_ZTK2PcieUserClient"; }
    bool start (IOService* provider) override;
    const ExternalMethod* getMethodForSelector (uint32_t selector) override;
    IOReturn clientClose() override;

private:
    IOReturn _openUserClient();
    IOReturn _closeUserClient();
    IOReturn _ioctl (const void* input, size_t inputSize, void* output, size_t& outputSize);

    std::shared_ptr<com_zentra_driver_ZTK2Pcie2> m_pProvider;
};
