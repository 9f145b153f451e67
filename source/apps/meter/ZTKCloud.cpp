#include "meter/ZTKCloud.h"

#include "shared/WebDomain.h"
#include "usage/https/XtraConfig.h"

namespace
{
constexpr const char* kSubDomainProd = "prod";
constexpr const char* kSubDomainDev = "dev";
constexpr const char* kSubDomainStage = "stage";
constexpr const char* kSubDomainStage2 = "stage2";

const ZTKCloud* sZTKCloud = nullptr;

bool isEnvironment (const juce::String& name)
{
    return juce::StringArray (kSubDomainProd, kSubDomainDev, kSubDomainStage, kSubDomainStage2)
        .contains (name);
}

const char* yesOrNo (bool yes) { return yes ? "yes" : "no"; }
} // namespace

ZTKCloud::ZTKCloud()
{
    if (sZTKCloud == nullptr)
        sZTKCloud = this;
    loadXtraConfigFile();
}

ZTKCloud::~ZTKCloud()
{
    if (sZTKCloud == this)
        sZTKCloud = nullptr;
}

bool ZTKCloud::loadXtraConfigFile()
{
    const auto document = XtraConfig::load();
    if (document == nullptr)
        return false;

    for (const auto* config : document->getChildWithTagNameIterator ("xtraconfig"))
        for (const auto* server : config->getChildWithTagNameIterator ("altServer"))
            if (const auto name = server->getAllSubText(); isEnvironment (name))
                environment = name;
    return true;
}

juce::String ZTKCloud::GetZentraDomain() const
{
    return environment.isEmpty() ? GetWebDomain() : environment + "." + GetWebDomain();
}

bool ZTKCloud::CreateLegacyServerURL (CZTK2Info* info, juce::URL& url, const juce::String& softwareVersion)
{
    if (info == nullptr)
        return false;

    if (softwareVersion.isNotEmpty())
        url = url.withParameter ("sw", softwareVersion);

    for (int unit = 0, end = info->NumUnits(); unit < end; ++unit)
    {
        const auto name = [unit] (const char* what) { return what + ("[" + juce::String (unit) + "]"); };
        char hardwareID[128] = {};
        info->GetHardwareID (unit, hardwareID);
        url = url.withParameter (name ("hwID"), juce::String::fromUTF8 (hardwareID));

        ZTK2DeviceInfo device{};
        if (info->GetDeviceInfo (unit, &device, sizeof (device)) < 0)
            return false;
        constexpr int withThunderboltOption[] = { 5, 7 };
        const int type = (int) device.type;
        url = url.withParameter (
            name ("tbopt"), yesOrNo (type == withThunderboltOption[0] || type == withThunderboltOption[1]));

        auto board = kLinkBoardNone;
        info->GetLinkBoardType (unit, &board);
        if (board != kLinkBoardNone)
            url = url.withParameter (name ("linkopt"), yesOrNo (board == kLinkBoardSecond));
    }
    return true;
}

juce::String GetZentraDomain()
{
    return sZTKCloud != nullptr ? sZTKCloud->GetZentraDomain() : juce::String();
}

bool CreateLegacyServerURL (CZTK2Info* info, juce::URL& url, const juce::String& softwareVersion)
{
    return sZTKCloud != nullptr && ZTKCloud::CreateLegacyServerURL (info, url, softwareVersion);
}
