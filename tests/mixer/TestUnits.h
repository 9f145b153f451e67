#pragma once

#include "engine/channels/CMxInput.h"
#include "engine/channels/TypedChildren.h"
#include "engine/root/EngineLife.h"
#include "engine/services/DeviceList.h"
#include "mixer/TestEngine.h"
#include "platform/ZTFolders.h"
#include "support/InstalledPlugIns.h"
#include "support/PrivateHome.h"
#include "support/RecordingDriver.h"

/** A running engine with units that note what they are sent. */
class TestUnits : public testing::Test
{
protected:
    using Numbers = std::vector<std::uint64_t>;

    /** The models that a unit can be, with the type and DSPs of its information record. */
    struct Model
    {
        int mixerType;
        ZTK2DeviceType deviceType;
        std::uint32_t dsps;
    };
    static constexpr Model kDesktop{ kMixerTypeKelmoor, 18, 2 };
    static constexpr Model kCorvane{ kMixerTypeCorvane, 5, 4 };
    static constexpr Model kDastrel{ kMixerTypeDastrel, 14, 4 };
    static constexpr Model kTalvik16{ kMixerTypeTalvik16, 23, 4 };

    explicit TestUnits (const juce::StringArray& plugIns = {})
    {
        InstalledPlugIns::folder().createDirectory();
        for (const auto& name : plugIns)
            InstalledPlugIns::install (name);

        // These units need no time to wake up.
        juce::PropertiesFile settings (
            juce::File (ZTFolders::preferences()).getChildFile ("ZT Mixer Engine.ini"), {});
        settings.setValue ("MsecToWaitOnHWConnect", 0);
        settings.save();
        DMixer::Initialize();
    }
    ~TestUnits() override { DMixer::Cleanup(); }

    static CMxRoot& Root() { return *DMixer::GetRoot(); }

    /** Plugs a unit in and gives it a mixer in its factory state. */
    CMxMixer& AddUnit (std::uint64_t id, const Model& model)
    {
        auto& info = driver.AddUnit (id, model.deviceType, model.dsps).info;
        info.firmwareVersion = 0x09000000;
        bool changed, modeChanged;
        DMixer::GetDeviceList()->UpdateDeviceList (changed, modeChanged);

        auto& mixer = TestEngine::AddMixer (model.mixerType);
        mixer.SetInt64 (kPropDeviceHwID, id);
        ComeBack (mixer);
        driver.ForgetCalls();
        return mixer;
    }

    /** Returns when the unit has been told everything. */
    static void ComeBack (CMxMixer& mixer)
    {
        mixer.SetBool (kPropDeviceOnline, true);
        Settle (mixer);
    }

    static void Settle (CMxMixer& mixer)
    {
        for (auto* input : TypedChildren<CMxInput> (mixer, kInput))
            for (; input->StateWaits(); juce::Thread::sleep (1)) // its preamp switches
                input->CallTimerCallbacks (MixerTimerPriority::high);
    }

    /** The arguments after the unit's id of the last call about an input, a code or a bus. */
    Numbers Last (const std::string& operation, const std::function<bool (const Numbers&)>& matches) const
    {
        Numbers last;
        for (const auto& call : driver.CallsTo (operation))
            if (matches (call.arguments))
                last.assign (call.arguments.begin() + 1, call.arguments.end());
        return last;
    }

    /** The value that a code of the whole unit was sent last, all ones for none. */
    std::uint64_t OtherParam (unsigned code) const
    {
        const auto sent = Last ("SetMixerOtherParam", [code] (const auto& a) { return a[1] == code; });
        return sent.empty() ? ~std::uint64_t (0) : sent[1];
    }

    std::uint64_t InputParam (unsigned input, unsigned code) const
    {
        const auto sent =
            Last ("SetMixerInputParam", [=] (const auto& a) { return a[1] == input && a[2] == code; });
        return sent.empty() ? ~std::uint64_t (0) : sent[2];
    }

    /** The levels that an input last fed a bus with, left and right, as bits. */
    Numbers Feed (unsigned input, unsigned bus) const
    {
        const auto sent =
            Last ("SetMixerBusParams", [=] (const auto& a) { return a[1] == input && a[3] == bus; });
        return sent.empty() ? Numbers() : Numbers{ sent[4], sent[7] };
    }

    PrivateHome home;
    RecordingDriver driver;
};
