#include "client/MxClnt_TandorData.h"
#include "client/TestMixer.h"

namespace
{
/** Writes down what it hears, as "7 3" for key 3 of value 7. */
struct Owner : ZTClnt_ValueOwner
{
    using ZTClnt_ValueOwner::ZTClnt_ValueOwner;

    void ValueChanged (int id, const ZTClnt_Key& key) override
    {
        heard += std::to_string (id) + " " + std::to_string (key.last) + ", ";

        if (whenHeard != nullptr)
            whenHeard();
    }

    std::string take() { return std::exchange (heard, {}); }

    std::string heard;
    std::function<void()> whenHeard;
};

struct Counter : ZTListener
{
    int count = 0;
    std::function<void()> whenCalled;
};
} // namespace

TEST (Values, ChangesOfABatchAreToldOnceAtItsEnd)
{
    TestMixer app;
    Owner owner (app);
    ZTClnt_Values<int, int> family (owner, 7, 0);
    ZTClnt_Value<int> single (owner, 8, 0), pulse (owner, 9, 0, false);

    {
        const ZTClnt_ChangedValueCache batch;
        family.Set (3, 5, false);
        family.Set (3, 0, false);
        family.Set (1, 2, false);
        EXPECT_FALSE (family.Set (4, 0, false));
        single.Set (1, false);
        EXPECT_EQ ("", owner.take());

        {
            const ZTClnt_ChangedValueCache inner;
            single.Set (2, false);
        }
        EXPECT_EQ ("8 -1, ", owner.take());
    }

    EXPECT_EQ (std::string ("7 1, 7 3, ").size(), owner.heard.size());
    EXPECT_NE (std::string::npos, owner.take().find ("7 1, 7 3, "));

    EXPECT_FALSE (single.Set (2, false));
    EXPECT_TRUE (pulse.Set (0, false));
    EXPECT_EQ ("9 -1, ", owner.take());
}

TEST (Values, MayGoAndComeWhileABatchIsOpen)
{
    TestMixer app;
    Owner owner (app);
    ZTClnt_Values<int, int> family (owner, 7, 0);
    auto doomed = std::make_unique<ZTClnt_Value<int>> (owner, 8, 0);
    auto alsoDoomed = std::make_unique<ZTClnt_Value<int>> (owner, 9, 0);
    auto first = std::make_unique<ZTClnt_ChangedValueCache>();
    auto second = std::make_unique<ZTClnt_ChangedValueCache>();

    doomed->Set (1, false);
    family.Set (1, 1, false);
    first.reset(); // before the one that came after it
    doomed.reset();
    EXPECT_TRUE (ZTClnt_ChangedValueCache::IsActive());

    // who hears of one value takes another away, and changes the first once more
    alsoDoomed->Set (1, false);
    owner.whenHeard = [&]
    {
        alsoDoomed.reset();

        if (family.Get (2) == 0)
            family.Set (2, 1, false);
    };
    second.reset();
    EXPECT_NE (std::string::npos, owner.heard.find ("7 1, "));
    EXPECT_NE (std::string::npos, owner.heard.find ("7 2, "));
    EXPECT_FALSE (ZTClnt_ChangedValueCache::IsActive());
}

TEST (Values, NewChoicesLeaveNothingOfTheOldOnes)
{
    TestMixer app;
    Owner owner (app);
    ZTClnt_Value<int> single (owner, 1, 0);
    ZTClnt_Values<int, int> family (owner, 2, 0);
    const auto parse = [] (const char* text) { return juce::JSON::parse (juce::String (text)); };
    const auto old = parse (R"([{"value": 2, "enabled": false, "string": "Two", "time": "now"}])");
    const auto list = parse (R"([{"value": 1, "string": "A"}, {"value": 2}, 3, {"string": "none"}])");

    single.ParseValueStrings (old, "time");
    EXPECT_FALSE (single.GetValueEnabled (2));
    single.ParseValueStrings (list, "time");
    EXPECT_EQ ((std::vector<int>{ 2, 3 }), single.GetPlainValues());
    EXPECT_EQ (1u, single.GetValueStrings().size());
    EXPECT_TRUE (single.GetValueEnabled (2));
    EXPECT_TRUE (single.GetValueData (2).isVoid());

    family.ParseValueStrings (5, old);
    family.ParseValueStrings (5, list);
    EXPECT_EQ ((std::vector<int>{ 1, 2, 3 }), *family.GetPossibleValues (5));
    EXPECT_TRUE (family.GetValueEnabled (5, 2));
    EXPECT_EQ (nullptr, family.GetPossibleValues (6));
}

TEST (Listeners, MayDeleteOneAnotherAndTheirBroadcaster)
{
    auto broadcaster = std::make_unique<ZTBroadcaster>();
    std::vector<std::unique_ptr<Counter>> listeners (3);

    for (auto& listener : listeners)
        broadcaster->AddListener ((listener = std::make_unique<Counter>()).get());

    int numCalls = 0;
    const auto call = [&] (Counter& called)
    {
        ++numCalls;

        for (auto& listener : listeners)
            if (listener.get() != &called)
                listener.reset();
    };
    broadcaster->notify<Counter> (call);
    EXPECT_EQ (1, numCalls);
    EXPECT_EQ (1u, broadcaster->getListeners().size());

    broadcaster->notify<Counter> ([&] (Counter&) { broadcaster.reset(); });
    EXPECT_EQ (nullptr, broadcaster);
}

TEST (Listeners, EveryCallbackOfTheMixersOwnIsRegistered)
{
    TestMixer app;
    app.mixer.ValueChanged (kValueTempo);
    EXPECT_EQ (0, app.mixer.TestCallbacks());
}

TEST (Listeners, HearWhatTheyRegisteredForWithTheRightKeys)
{
    struct View : MxClnt_Listener
    {
        using MxClnt_Listener::MxClnt_Listener;

        void RegisterMixerCallbackMethods() override
        {
            for (int i = 1; i < kNumSelectors; ++i)
                if (i != kMuteChanged)
                    RegisterMixerCallback (static_cast<ESelector> (i));
        }
        void GainChanged (EChannelArea area, int channel) override { note ("gain", { area, channel }); }
        void MuteChanged (EChannelArea, int) override { note ("mute", {}); }
        void ChannelHiddenChanged (EChannelArea area, int channel) override
        {
            note ("hidden", { area, channel });
        }
        void ChannelShownChanged (EChannelArea area, int channel) override
        {
            note ("shown", { area, channel });
        }
        void ClipsChanged (EChannelArea area, int channel, int side) override
        {
            note ("clip", { area, channel, side });
        }
        void DeviceRouteNameChanged (int unit, EChannelArea area, int route) override
        {
            note ("route", { unit, area, route });
        }
        void SurroundSoloChanged (int output) override { note ("solo", { output }); }
        void SurroundOutputEnabledChanged() override { note ("surround", {}); }
        void SupportsFlexRoutingChanged (EChannelArea area, int channel) override
        {
            note ("flex", { area, channel });
        }
        void NumRoutesChanged (EChannelArea area) override { note ("routes", { area }); }
        void PlugInTandorChanged (juce::String name) override { heard += name.toStdString(); }

        void note (const char* name, std::initializer_list<int> numbers)
        {
            heard += name;

            for (const auto number : numbers)
                heard += " " + std::to_string (number);
        }

        std::string heard;
    };

    TestMixer app;
    View view (app);

    const std::tuple<int, ZTClnt_Key, const char*> changes[] = {
        { kValueGain, ZTClnt_Channel (1, 3), "gain 1 3" },
        { kValueMute, ZTClnt_Channel (1, 3), "" },
        { kValueChannelHidden, ZTClnt_Channel (1, 3), "hidden 1 3" },
        { kValueChannelShown, ZTClnt_Unit (5, { 1, 2 }), "shown 1 2" },
        { kValueClip, ZTClnt_Place ({ 1, 3 }, 1), "clip 1 3 1" },
        { kValueDeviceRouteName, ZTClnt_Place ({ 0, 2 }, 7), "route 0 2 7" },
        { kValueSurroundSolo, ZTClnt_Channel (2, 6), "solo 6" },
        { kValueSurroundOutputEnabled, ZTClnt_Channel (2, 6), "surround" },
        { kValueSurroundOutputEnabled, 6, "" },
        { kValueSupportsFlexRouting, {}, "" },
        { kValueSupportsFlexRouting, ZTClnt_Channel (3, 1), "flex 3 1" },
        { kValueNumRoutes, kAreaOutput, "routes 2" },
        { kValuePlugInTandor, juce::String ("Tube"), "Tube" },
        { kValueMeterLevel, ZTClnt_Place ({ 1, 3 }, 1), "" },
        { -3, {}, "" },
        { 4000, {}, "" },
    };

    for (auto& [id, key, expected] : changes)
    {
        app.mixer.ValueChanged (id, key);
        EXPECT_EQ (expected, std::exchange (view.heard, {})) << id;
    }
}

TEST (Listeners, OfAPreampFollowItAgainAfterAReload)
{
    struct View : MxClnt_TandorDataListener
    {
        void PadChanged() override { ++numPads; }
        int numPads = 0;
    };

    TestMixer app;
    const auto tree = makeTree ({ "devices/0 device", "devices/0/inputs/0 input" });
    app.load (tree);
    MxClnt_TandorData data (app, app, 0);
    View view;
    data.AddListener (&view);
    data.Initialize();

    app.receive ("/devices/0/inputs/0/Pad/value", true);
    EXPECT_EQ (1, view.numPads);
    data.removePaths();
    data.resetPaths();
    app.receive ("/devices/0/inputs/0/Pad/value", false);
    app.receive ("/devices/0/inputs/0/IOType/value", "Line");
    EXPECT_EQ (2, view.numPads);
    EXPECT_EQ (1, data.GetIOType());
}

TEST (Values, ADamagedMixersNumbersCanBeDrawn)
{
    constexpr auto infinite = std::numeric_limits<double>::infinity();
    for (const juce::var& value : { juce::var (infinite), juce::var (-infinite), juce::var (std::nan ("")),
                                    juce::var (1e300), juce::var ("-inf"), juce::var ("1e300") })
    {
        EXPECT_LE (std::abs (ZTClnt_ValueConversion::fromVar<float> (value)), 1e7f) << value.toString();
    }
    EXPECT_EQ (ZTClnt_ValueConversion::fromVar<int> (1e300), std::numeric_limits<int>::max());
    EXPECT_EQ (ZTClnt_ValueConversion::fromVar<int> (true), 1);
    EXPECT_EQ (ZTClnt_ValueConversion::fromVar<int> ("-7"), -7);
    EXPECT_EQ (ZTClnt_ValueConversion::fromVar<long long> (juce::int64 (1) << 40), 1ll << 40);
}
