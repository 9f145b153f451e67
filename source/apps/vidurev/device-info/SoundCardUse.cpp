#include "device-info/SoundCardUse.h"

#include "interface/ZTK2AudioStream.h"
#include "interface/ZTK2Records.h"
#include "platform/ZTUserClient.h"

SoundCardUse SoundCardUse::read()
{
    const auto soundCard = ZTUserClient::open (kZTK2AudioEngineServiceClass);
    ZTK2AudioFormat format{};
    size_t size = sizeof (format);
    if (soundCard == nullptr
        || soundCard->call (kZTK2AudioGetFormat, nullptr, 0, &format, &size) != kIOReturnSuccess
        || size != sizeof (format))
        return {};
    return { (format.streaming >> kZTK2Output & 1) != 0, (format.streaming >> kZTK2Input & 1) != 0 };
}
