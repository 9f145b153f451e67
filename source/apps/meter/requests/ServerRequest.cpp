#include "meter/requests/ServerRequest.h"

#include "library/ZTK2Settings.h"
#include "meter/ZTKCloud.h"
#include "meter/ZTKMeter.h"
#include "usage/https/VerInfo.h"

ServerRequest::ServerRequest() : juce::Thread ("ServerRequest Thread") {}
ServerRequest::~ServerRequest() { StopRequest(); }

bool ServerRequest::StartRequest (bool manual, bool retry, juce::CommandID command)
{
    if (isUnderWay)
    {
        isManual = isManual || manual;
        return true;
    }

    stopThread (-1); // the last one has told its answer, and only has to end
    isManual = manual;
    isUnderWay = true;
    commandWhenDone = command;
    answer = {};
    request = {};
    request.url = MakeAddress (manual).toStdString();
    request.userAgent = VerInfo::getUserAgent();
    request.maxRedirects = 5;
    attempts = retry && ! manual ? 3 : 1;
    self = this;
    return startThread (manual ? Priority::high : Priority::normal);
}

void ServerRequest::StopRequest() { stopThread (-1); }

void ServerRequest::run()
{
    constexpr int betweenAttemptsMs = 5000;
    ZTHttps::Answer result;
    for (int attempt = 0; attempt < attempts && result.status == 0; ++attempt)
    {
        if (attempt > 0)
            wait (betweenAttemptsMs);
        result = PerformRequest();
    }
    juce::MessageManager::callAsync (
        [requester = self, result]
        {
            if (requester != nullptr)
                requester->finish (result);
        });
}

ZTHttps::Answer ServerRequest::PerformRequest()
{
    if (threadShouldExit() || request.url.empty())
        return {};
    return ZTHttps::send (request, [this] { return threadShouldExit(); });
}

void ServerRequest::finish (const ZTHttps::Answer& result)
{
    isUnderWay = false;
    answer = result;
    if (auto* commands = getCommandManager())
        commands->invokeDirectly (commandWhenDone, true);
}

bool ServerRequest::GetDataStr (juce::String& text) const
{
    text = HasSucceeded() ? juce::String::createStringFromData (answer.body.data(), (int) answer.body.size())
                          : "";
    return text.isNotEmpty();
}

bool ServerRequest::GetErrMsg (juce::String& text) const
{
    text = answer.error;
    return text.isNotEmpty();
}

//======================================================================================================================
bool ServerRequestVerInfo::HasServer() { return ! ZTK2Settings::GetText ("VersionService").empty(); }

juce::String ServerRequestVerInfo::MakeAddress (bool manual)
{
    constexpr auto kVerInfoURLPath = "/systems/verinfo.html";
    const auto service = ZTK2Settings::GetText ("VersionService");
    if (! HasServer())
        return {};

    const auto kMyZentraBaseURL = "https://" + juce::String (service);
    juce::URL address (kMyZentraBaseURL + "." + GetZentraDomain() + kVerInfoURLPath);
    if (manual)
        address = address.withParameter ("m", "1");
    CreateLegacyServerURL (ZTK2InfoRef().get(), address, {});
    return address.toString (true);
}
