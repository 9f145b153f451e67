// How Rack_WindowManager opens and closes windows when another client of the mixer asks for it.

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "paint/Rack_FastPaintManager.h"
#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTWindowLayer.h"
#include "strips/Rack_MeterManager.h"
#include "window/Rack_Content.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"

namespace
{
constexpr auto closeWindowPath = "/CloseWindow";
constexpr auto openWindowPath = "/OpenWindow";
constexpr auto questionPath = "/QuestionAsked";
constexpr int pulsesToSilence = 60;
constexpr juce::uint32 longestWaitMs = 2000;
constexpr EChannelArea areasWithInserts[] = { kAreaInput, kAreaAux, kAreaPreamp };

/** Whether an object is the one that the path names, or lies below it. */
bool isWithin (const juce::String& object, const juce::String& path)
{
    return path.isNotEmpty() && object.startsWith (path.endsWithChar ('/') ? path : path + "/");
}
} // namespace

void Rack_WindowManager::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kServerConnectionChanged);
    RegisterMixerCallback (kMeterPulseChanged);
    RegisterMixerCallback (kActiveChannelChanged);
    RegisterMixerCallback (kInsertChanged);
}

void Rack_WindowManager::ServerConnectionChanged()
{
    if (GetMixerClient()->IsConnected())
    {
        for (auto* window : GetWindows())
            window->GetContent()->GetLayout().ShowLoadingCover();
        return;
    }

    remoteQuestion.close();
    ClientConnected(); // nothing counts as loaded until everything has been read again
    GetMeterMgr()->RepaintMeters();
    letMetersFall (pulsesToSilence);
}

/** Nobody sends the pulse any more by which they do. */
void Rack_WindowManager::letMetersFall (int pulses)
{
    if (GetMixerClient()->IsConnected() || pulses == 0)
        return;

    MeterPulseChanged();
    juce::Timer::callAfterDelay (30,
                                 [ref = GetRef(), pulses]
                                 {
                                     if (auto* manager = ref->Get<Rack_WindowManager>())
                                         manager->letMetersFall (pulses - 1);
                                 });
}

void Rack_WindowManager::MeterPulseChanged()
{
    pulse.beat();
    GetMeterMgr()->FastPaintMeters();
    if (! GetMeterMgr()->IsLookNeeded (GetMixer()->getNumChanges()))
        return;

    // Windows that the graphics card draws see to it with each frame.
    auto* manager = Rack_FastPaintManager::GetInstance();
    for (auto* window : GetWindows())
        if (manager != nullptr && window->isVisible() && window->GetContent()->GetOpenGLContext() == nullptr)
            manager->RepaintFastComponents (window);
}

void Rack_WindowManager::resetPaths()
{
    // They come unasked: the first two to every client, the last one to whoever has caused a question.
    for (const auto* path : { closeWindowPath, openWindowPath, questionPath })
        addPath (path, kDontSubscribe);
}

void Rack_WindowManager::updatePath (const juce::String& path, const juce::var& value, const juce::var&)
{
    if (! value.isObject())
        return;

    if (path == closeWindowPath)
        UpdateCloseWindowPath (value);
    else if (path == openWindowPath)
        UpdateOpenWindowPath (value);
    else if (path == questionPath)
        UpdateQuestion (value);
}

/** The mixer asks on its own screen. Who has caused it elsewhere would only see that nothing happens. */
void Rack_WindowManager::UpdateQuestion (const juce::var& question)
{
    remoteQuestion.close();
    if (! question["open"] || GetMixerClient()->isSameProcessAsSocket())
        return;

    const auto text = question["text"].toString();
    ZTQuestion panel;
    panel.title = question["title"].toString();
    panel.text = (text.isEmpty() ? text : text + "\n\n") + "This is being asked on the mixer's own screen.";
    panel.buttons = { "CANCEL" };
    panel.holdsUpNobody = true;
    remoteQuestion =
        ZTDialogs::show (panel,
                         [ref = GetRef()] (int)
                         {
                             if (auto* manager = ref->Get<Rack_WindowManager>())
                                 manager->GetMixerClient()->PostRootCommand ("CloseModalDialog", {});
                         });
}

void Rack_WindowManager::UpdateCloseWindowPath (const juce::var& request)
{
    const auto type = request["type"].toString();
    if (type == "Vidurev")
        NetworkCloseVidurevWindow();
    else if (type == "Plug-In")
        NetworkClosePlugInWindow (request["all"], request["path"].toString());
}

/** Whoever asks for it sits elsewhere, or runs a script. */
void Rack_WindowManager::UpdateOpenWindowPath (const juce::var& request)
{
    const ZTWindowLayer::StQuietly quietly;
    const auto type = request["type"].toString();
    if (type == "Vidurev")
        OpenVidurevWindow();
    else if (type == "Plug-In")
    {
        const auto path = request["path"].toString();
        if (! NetworkOpenPlugInWindow (request["all"], path))
            awaitedPlugIn = { path, juce::Time::getMillisecondCounter() + longestWaitMs };
    }
}

/** Who has just chosen a plug-in asks for its window before this console has heard of the plug-in. */
void Rack_WindowManager::openAwaitedPlugIn()
{
    if (awaitedPlugIn.path.isNotEmpty()
        && (juce::Time::getMillisecondCounter() > awaitedPlugIn.until
            || NetworkOpenPlugInWindow (false, awaitedPlugIn.path)))
        awaitedPlugIn = {};
}

void Rack_WindowManager::NetworkCloseVidurevWindow()
{
    for (auto* window : GetWindows())
        if (window->GetPage() == kPageVidurev || ! window->IsDevoted())
            SetVisible (window, false, false);
}

void Rack_WindowManager::NetworkClosePlugInWindow (bool all, const juce::String& path)
{
    if (all)
        return CloseAllPluginWindows();

    for (const auto area : areasWithInserts)
        for (int channel = 0; channel < GetMixer()->GetNumChannels (area); ++channel)
            for (int insert = 0; insert < GetMixer()->GetNumInserts (area, channel, kAllInserts); ++insert)
                if (GetMixer()->HasEffect (area, channel, insert)
                    && isWithin (GetMixerPaths()->GetInsertPath (area, channel, insert), path))
                    CloseOtherInsertWindows (nullptr, area, channel, insert);
}

bool Rack_WindowManager::NetworkOpenPlugInWindow (bool all, const juce::String& path)
{
    bool hasOpened = false;
    for (const auto area : areasWithInserts)
    {
        for (int channel = 0; channel < GetMixer()->GetNumChannels (area); ++channel)
        {
            if (! GetMixer()->HasEffect (area, channel, -1))
                continue;

            if (area == kAreaInput && ! all && isWithin (GetMixerPaths()->GetInputPath (channel), path))
            {
                CloseOtherInsertWindows (nullptr, area, channel, -1);
                OpenInsertWindow (area, channel, -1, false, false);
                return true;
            }

            for (int insert = 0; insert < GetMixer()->GetNumInserts (area, channel, kAllInserts); ++insert)
                if (GetMixer()->HasEffect (area, channel, insert)
                    && (all || isWithin (GetMixerPaths()->GetInsertPath (area, channel, insert), path)))
                {
                    OpenInsertWindow (area, channel, insert, all, false);
                    hasOpened = true;
                }
        }
    }
    return hasOpened;
}
