#include "engine/root/EngineLife.h"

#include "device-info/CZTK2Info.h"
#include "device-info/SoundCardUse.h"
#include "engine/buses/CMxOutput.h"
#include "engine/channels/IOTypes.h"
#include "engine/channels/MixOnItsWay.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/Mixers.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/model/StDisableUndo.h"
#include "engine/model/StMixerState.h"
#include "engine/plugins/ChainWiring.h"
#include "engine/plugins/CMxPlugIn.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/MixerServerUpdateTimer.h"
#include "engine/services/DeviceList.h"
#include "engine/services/IdentifyDevice.h"
#include "engine/services/MixerPluginManager.h"
#include "engine/session/EngineQuestions.h"
#include "engine/session/SessionFileManager.h"
#include "engine/settings/GlobalSettings.h"
#include "platform/ZTFileOps.h"
#include "shared/ZTSessionFolder.h"

namespace
{
CZTK2Info* s_pZTK2Info = nullptr; ///< one reference is held
ZTPlugInInstance* sLoadPlugInForZTK2SDK = nullptr;
bool s_mixerServerInitialized = false;
bool s_inMixdownMode = false;
int s_numConnectedDevicesOnSleep = 0;

/** Parameters of the driver. */
enum DriverParameter
{
    kDriverSupportCorvaneAndC16 = 1,
    kDriverHardwareConnected = 5
};

void SuspendAllPlugins()
{
    for (auto* mixer : Mixers::all())
        mixer->PluginSuspendAll();
}

/** Without their plug-ins, channels are as loud as they like. */
void SilenceWhatHasPlugins()
{
    for (auto* mixer : Mixers::all())
        mixer->PluginSilenceAll();
}

void ResumeAllPlugins()
{
    for (auto* mixer : Mixers::all())
        mixer->PluginResumeAll();
}

/** Earlier versions left a session of that name which nobody made. It may be the user's own all the same. */
void RemoveVestigialDefaultSession (GlobalSettings& settings)
{
    if (settings.GetDeletedVestigialDefaultSession())
        return;

    const auto file =
        GetSessionsFolder().getChildFile (juce::String ("Default") + SessionFileManager::extension);
    if (! file.existsAsFile() || ZTFileOps::moveToTrash (file.getFullPathName().toStdString()))
        settings.SetDeletedVestigialDefaultSession();
}

void ApplySettingsToRoot (CMxRoot& root, const GlobalSettings& settings)
{
    root.SetInt (kPropCueBusCount, settings.GetCueBusCount(), DMixer::kSetUnchanged);
    root.SetInt (kPropBufferSize, settings.GetBufferSize());
    root.SetInt (kPropUSBStreamingMode, settings.GetUSBStreamingMode());
    if (! root.IsRecording())
        root.SetInt (kPropSampleRate, settings.GetSampleRate());
    root.SetInt (kPropClockSource, settings.GetClockSource());
    root.SetInt (kPropMaxDelayComp, settings.GetMaxDelayComp());
    root.SetInt64 (kPropClockMasterHwId, settings.GetClockMasterHwId());
    root.SetBool (kPropPTMode, settings.GetPTMode());
    root.SetInt (kPropClipHold, settings.GetClipHold());
    root.SetInt (kPropPeakHold, settings.GetPeakHold());
    if (root.IsRecording())
        return root.TakeOverFromUnits();
    root.PopulateSavedIORoutesMap (false);
    root.SetString (kPropIOMapPreset, settings.GetIOMapPresetFile());
}

bool AllUnitsAnswer()
{
    const auto mixers = Mixers::all();
    return std::all_of (mixers.begin(), mixers.end(),
                        [] (CMxMixer* mixer) { return ! mixer->IsOnline() || mixer->UnitAnswers(); });
}

/** The driver switches one on after the other. */
bool HaveAllUnitsWoken()
{
    return DMixer::GetDeviceList()->GetNumSupportedDevices (false) >= s_numConnectedDevicesOnSleep;
}

void ApplySettingsToMonitors (const GlobalSettings& settings)
{
    for (auto* mixer : Mixers::all())
        for (auto* output : TypedChildren<CMxOutput> (*mixer, kOutput))
            if (output->GetInt (kPropIOType) == DMixer::kIOMonitor)
            {
                output->SetFloat (kPropCRMonitorLevel, (float) settings.GetControlRoomMonitorLevel());
                output->SetBool (kPropCRToSPDIF, settings.GetControlRoomToSPDIF());
                break;
            }
}
} // namespace

//======================================================================================================================
namespace DMixer
{
DeviceList* GetDeviceList()
{
    static DeviceList list;
    return &list;
}

IdentifyDevice* GetDeviceIdentifier()
{
    static IdentifyDevice identifier;
    return &identifier;
}

void VisuallyIdentifyDevice (std::uint64_t hardwareId) { GetDeviceIdentifier()->Identify (hardwareId); }

CZTK2Info* GetZTK2Info() { return s_pZTK2Info; }
ZTPlugInInstance* GetDummyPlugin() { return sLoadPlugInForZTK2SDK; }

//======================================================================================================================
void OpenDeviceServices()
{
    GetDeviceList()->Init();
    if (s_pZTK2Info == nullptr)
        s_pZTK2Info = CZTK2Info::GetInstance (true);
    GetDeviceIdentifier()->SetZTK2Info (s_pZTK2Info);
}

void CloseDeviceServices()
{
    GetDeviceList()->Cleanup();
    GetDeviceIdentifier()->SetZTK2Info (nullptr);
    if (auto* info = std::exchange (s_pZTK2Info, nullptr))
        info->Release();
}

void Initialize()
{
    const StDisableUndo noUndo; // these sets are not the user's
    SetupPropertyMaps();

    auto& settings = *GetGlobalSettings();
    settings.Init (
        []
        {
            const auto* sessions = getSessionFileManager();
            return sessions != nullptr && sessions->IsLastUsedSessionC1FW();
        });
    OpenDeviceServices();
    sLoadPlugInForZTK2SDK = MixerPluginManager::getInstance().CreateInputHeaderPlugin (kInputHeaderLine);
    s_pZTK2Info->SetDriverParameter (kDriverSupportCorvaneAndC16, settings.GetSupportCorvaneAndC16() ? 1 : 0);

    CMxMixerTree::get().SetRoot (nullptr);
    CMxMixerTree::get().SetRoot (std::make_unique<CMxRoot>());
    CMxPlugIn::CreatePlugIns();
    auto& root = *GetRoot();
    root.SetBool (kPropAudioStreaming, SoundCardUse::read().isRecording);

    RemoveVestigialDefaultSession (settings);
    auto* sessions = getSessionFileManager();
    const bool wasModified =
        sessions != nullptr && sessions->LoadLastUsedSession() && root.GetBool (kPropDirty) != 0;
    settings.LastSessionLoaded();

    ApplySettingsToRoot (root, settings);
    if (MixerServerUpdateTimer::sInstance == nullptr)
        MixerServerUpdateTimer::sInstance = std::make_unique<MixerServerUpdateTimer>();
    ApplySettingsToMonitors (settings);
    MixerServerUpdateTimer::sInstance->callAllTimersNow();

    root.SetBool (kPropDirty, wasModified);
    root.SetInt (kPropMixerState, kMixerStateReady);
    s_mixerServerInitialized = true;
}

void Cleanup()
{
    if (! s_mixerServerInitialized)
        return;

    MixerServerUpdateTimer::sInstance.reset();
    if (s_pZTK2Info != nullptr && GetGlobalSettings()->GetShouldCallSetShutdownInProgressOnQuit())
        s_pZTK2Info->SetShutdownInProgress();

    CMxMixerTree::get().Cleanup();
    SetHaveLoadedSession (false);
    if (auto* plugIn = std::exchange (sLoadPlugInForZTK2SDK, nullptr))
        MixerPluginManager::getInstance().DestroyPlugin (plugIn);

    CloseDeviceServices();
    GetGlobalSettings()->Cleanup();
}

//======================================================================================================================
void SystemSleep()
{
    if (GetRoot() == nullptr)
        return;

    if (auto* timer = MixerServerUpdateTimer::sInstance.get())
        timer->stopAllTimers();

    if (! s_inMixdownMode)
    {
        if (s_pZTK2Info != nullptr && GetGlobalSettings()->GetShouldCallSetShutdownInProgressOnSleep())
            s_pZTK2Info->SetShutdownInProgress();
        SuspendAllPlugins();
    }

    // The driver may have switched some off already. Its answer also says that the plug-ins are out of their places:
    // in the middle of waking up, that would be heard.
    s_numConnectedDevicesOnSleep =
        std::max (GetDeviceList()->GetNumSupportedDevices (false), GetDeviceList()->NumDeviceHwIds());
}

void SystemWake()
{
    auto* root = GetRoot();
    if (root == nullptr)
        return;

    if (s_pZTK2Info == nullptr)
        s_pZTK2Info = CZTK2Info::GetInstance (true);

    const MixOnItsWay::StTogether untilPluginsPlay;
    root->ForgetSentSampleRate();
    if (! HaveAllUnitsWoken())
        ConnectToHardware ({}, false, HaveAllUnitsWoken);
    const int now = GetDeviceList()->GetNumSupportedDevices (false);
    if (now == s_numConnectedDevicesOnSleep && now != 0)
    {
        for (const auto property : { kPropSampleRate, kPropClockSource, kPropBufferSize })
            root->UpdateHardwareState (property);
        ConnectToHardware ({}, false, AllUnitsAnswer);
    }

    if (GetDeviceList()->NumDeviceHwIds() >= 2)
        root->SetMasterClockSource (CMxRoot::kNoClockMaster);

    if (! s_inMixdownMode && GetGlobalSettings()->GetShouldCallSetShutdownInProgressOnSleep())
        s_pZTK2Info->ClearShutdownInProgress();

    // With other units than before, the mixers must find theirs first; those that kept theirs go on as they
    // were.
    if (now != s_numConnectedDevicesOnSleep)
        root->CheckForDeviceListChange();
    if (! s_inMixdownMode)
    {
        SilenceWhatHasPlugins();
        ResumeAllPlugins();
    }

    if (auto* timer = MixerServerUpdateTimer::sInstance.get())
        timer->startAllTimers();

    for (auto* mixer : Mixers::all())
        mixer->PushEntireMixerTreeToHardware();
}

void ConnectToHardware (const juce::String& deviceName, bool disableTimers, std::function<bool()> isReady)
{
    const MixerServerUpdateTimer::StDisable noTicks (disableTimers);
    ZTDialogs::wait (deviceName.isNotEmpty() ? "Connecting to " + deviceName.quoted()
                                             : "Re-connecting to hardware...",
                     GetGlobalSettings()->GetMsecToWaitOnHWConnect(), std::move (isReady), true);

    if (s_pZTK2Info != nullptr)
        s_pZTK2Info->SetDriverParameter (kDriverHardwareConnected, 1);
}

//======================================================================================================================
void TwiddlePlugins()
{
    EngineQuestions::tell (
        "Vidurev - Twiddle Plugins",
        "This will suspend and then immediately resume all currently running plugins in the Vidurev "
        "(including input header plugins). This can sometimes cause plugins to become 'unwedged' when "
        "problems occur. If you run into a case where plugins stop working, and twiddling fixes them, "
        "report a bug.");
    SuspendAllPlugins();
    ResumeAllPlugins();
    s_inMixdownMode = false;
}

void EnterMixdownMode()
{
    const auto ask =
        [] (const char* title, const char* text, juce::StringArray buttons, ZTDialogs::Answered answered)
    {
        ZTQuestion question;
        question.title = title;
        question.text = text;
        question.buttons = std::move (buttons);
        EngineQuestions::ask (question, std::move (answered));
    };

    ask ("Vidurev - Enter Mixdown Mode",
         "Entering mixdown mode will disable all currently running plugins in the Vidurev, as "
         "well as ASIO inputs. This is not very well tested and might either not work, or "
         "break things in mysterious ways. Are you sure you want to do this?",
         { "OK", "Cancel" },
         [ask] (int answer)
         {
             constexpr int ok = 0;
             if (answer != ok || s_inMixdownMode)
                 return;

             s_inMixdownMode = true;
             SuspendAllPlugins();
             ask ("Vidurev",
                  "In mixdown mode! All Vidurev plugins and ASIO inputs are temporarily disabled. They "
                  "will be re-enabled when you dismiss this dialog box.",
                  { "OK" },
                  [] (int)
                  {
                      s_inMixdownMode = false;
                      ResumeAllPlugins();
                  });
         });
}
} // namespace DMixer
