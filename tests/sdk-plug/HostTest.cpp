// What host and effect see of the library while there is no DSP.

#include "plug/CPlugInServices.h"
#include "plug/PlugInCatalogue.h"
#include "plug/PlugSettings.h"
#include "sdk-plug/PlugEffect.h"
#include "support/PrivateHome.h"

// Making the host also makes it PlugHost::current, the one that answers the effects which a test
// creates afterwards.
class PlugHostTest : public testing::Test
{
protected:
    PrivateHome home;
    PlugHost host;
};

TEST_F (PlugHostTest, HostsAreKnownByBothNames)
{
    // The constructor of PlugHost makes named the current host, so what VendorInfo asks through
    // the static callback is answered with these two names. named is gone when the lambda returns,
    // so the questions have to be put inside it.
    const auto infoOf = [] (const char* vendor, const char* product)
    {
        PlugHost named (vendor, product);
        return VendorInfo (PlugHost::callback);
    };
    EXPECT_TRUE (infoOf ("Vidurev", "Vidurev").IsCorvaneVidurev());
    EXPECT_FALSE (infoOf ("Zentara Audio", "Vidurev").IsCorvaneVidurev());
    EXPECT_TRUE (infoOf ("Zentara Audio", "ZTKAAXPlugin").CheckRTASAdaptorV2Host());
    EXPECT_FALSE (infoOf ("FXpansion", "Vst2Rtas").CheckRTASAdaptorV2Host());
    EXPECT_TRUE (infoOf ("Cakewalk, Inc", "SONAR X3").IsSonar());
    EXPECT_FALSE (infoOf ("Somebody", "SONAR X3").IsSonar());

    const auto wrapper = infoOf ("ZTKAudioUnit", "Any"), plain = infoOf ("Any", "Any");
    EXPECT_TRUE (wrapper.IsAudioUnit());
    EXPECT_FALSE (plain.IsAudioUnit());
    ZT::OsDataSetVal (PlugSettings::kForceAUMode.path, PlugSettings::kForceAUMode.name, 1);
    EXPECT_FALSE (plain.IsAudioUnit()) << "the answer of a living object stays";
    EXPECT_TRUE (infoOf ("Any", "Any").IsAudioUnit());
}

TEST_F (PlugHostTest, TheInterfaceVersionSaysWhoStartsTheEffect)
{
    EXPECT_EQ (ZTK_CreateIZTKPlug (PlugHost::callback, nullptr, nullptr, ZTKInterfaceVersion (104)), nullptr);

    PlugEffect old (kZTKPlugInterface), current (kZTKPlugInterfaceWithEvents);
    for (auto* effect : { &old, &current })
    {
        effect->call (ZTVst2::effMainsChanged, 1); // before any rate is told
        effect->call (ZTVst2::effMainsChanged, 0);
    }
    // Dispatch counts whatever reaches it. The current effect sees both the 1 and the 0 and calls
    // PreparePlugin and StopPlugin itself; the old one sees only the 0, because the library stands
    // in the dispatcher before it and keeps the 1 to itself.
    EXPECT_EQ (current.calls[ZTVst2::effMainsChanged], 2);
    EXPECT_EQ (old.calls[ZTVst2::effMainsChanged], 1) << "stopped, and never started without a DSP";
    EXPECT_TRUE (old.hasFailed);
    EXPECT_TRUE (old.events.empty());
    EXPECT_FALSE (current.events.empty());
}

TEST_F (PlugHostTest, TheUsersKnobModeGoesBeforeTheHosts)
{
    PlugEffect effect;
    // Each row holds the user's setting, the host's request and what the effect must get: a stored
    // 3 replaces the host's 1, but with 0x1003 the host's 1 goes through.
    for (const auto& [chosen, requested, mode] : { std::array{ 3, 1, 3 }, std::array{ 0x1003, 1, 1 } })
    {
        ZT::OsDataSetVal (PlugSettings::kEditMode.path, PlugSettings::kEditMode.name, unsigned (chosen));
        effect.call (ZTVst2::kEffectSetEditKnobMode, requested);
        EXPECT_EQ (effect.lastKnobMode, mode);
    }
}

TEST_F (PlugHostTest, AnEditorIsOpenOnceAndClosedOnce)
{
    PlugEffect effect;
    for (const int opcode :
         { ZTVst2::effEditOpen, ZTVst2::effEditOpen, ZTVst2::effEditClose, ZTVst2::effEditClose })
        effect.call (opcode);
    // The second open closes the editor first, so the effect sees open, close, open, close. The
    // host's last close finds nothing open and goes no further.
    EXPECT_EQ (effect.calls[ZTVst2::effEditOpen], 2);
    EXPECT_EQ (effect.calls[ZTVst2::effEditClose], 2) << "once in between, once at the end";
}

// Dispatch answers 1000 + index to a vendor request that gets as far as the effect, kZTKGetPlug
// apart. So 1 means here that the library has answered by itself, and the larger number that it
// has passed the request on.
TEST_F (PlugHostTest, WhatTheLibraryLeavesOpenIsTheEffects)
{
    constexpr int64_t key = 0xBEEDDEEB;
    PlugEffect effect (kZTKPlugInterfaceWithText);
    int mine = 0;
    void* data = nullptr;
    EXPECT_EQ (effect.request (kZTKSetUserData, key, &mine), 1);
    EXPECT_EQ (effect.request (kZTKGetUserData, key, &data), 1);
    EXPECT_EQ (data, &mine);
    EXPECT_EQ (effect.request (kZTKGetUserData, 1, &data), 1000 + kZTKGetUserData);

    char text[8] = {};
    EXPECT_EQ (effect.request (kZTKGetParamText, 0, text), 1);
    effect.hasText = false;
    EXPECT_EQ (effect.request (kZTKGetParamText, 0, text), 1000 + kZTKGetParamText);

    void* services = nullptr;
    EXPECT_EQ (effect.request (kZTKGetPlugInServices, 0, &services), 1000 + kZTKGetPlugInServices)
        << "nobody chains";
    EXPECT_EQ (effect.request (kZTKChainChanged), 1000 + kZTKChainChanged);

    int32_t state = -1;
    // The effect has 12 parameters, and its power switch is taken to be the last, index 11.
    EXPECT_EQ (effect.request (kZTKGetState, kZTKPowerParameter, &state), 1);
    EXPECT_EQ (state, 11);
    EXPECT_EQ (effect.request (kZTKGetState, 2, &state), 1000 + kZTKGetState);
}

TEST_F (PlugHostTest, ArraysStayWithinTheirLimit)
{
    PlugEffect effect;
    uint32_t request[] = { 0x10000, 0x10000, 0 }; // a product that is 0 in 32 bits
    EXPECT_EQ (effect.request (kZTKGetIntArray, 0, request), kZTK2ErrInvalidParameter);

    // From here on the library asks the host for values. PlugHost answers 0 to that and writes
    // nothing, so value starts at 7 to show that the library itself puts in the 0.
    effect.request (kZTKSetRemote, 1);
    int32_t value = 7;
    EXPECT_EQ (effect.plug->GetIntArray (0, &value, 0x10000, 0x10000), kZTK2ErrInvalidParameter);
    EXPECT_EQ (effect.plug->GetIntArray (0, &value, 1, 1), kZTK2OK);
    EXPECT_EQ (value, 0) << "the host has nothing to say";
    EXPECT_EQ (effect.plug->GetIntArray (0, &value, 4, 0), kZTK2OK);
}

TEST_F (PlugHostTest, AClosedEffectIsNowhereAnyMore)
{
    host.chains = true;
    host.product = "ZT VST Host";
    auto* const effect = new PlugEffect;
    void* found = nullptr;
    EXPECT_EQ (effect->request (kZTKGetPlugInServices, 0, &found), 1);
    const ZTK2Ref<IPlugInServices> services (static_cast<IPlugInServices*> (found));
    effect->request (kZTKDiskAboutToBeEnabled); // tells a second time that it is loaded
    EXPECT_EQ (CZTKPlug::s_loadedPlugins.size(), 1);

    EXPECT_EQ (effect->call (ZTVst2::effClose), 1);
    EXPECT_EQ (CZTKPlug::s_loadedPlugins.size(), 0);
    uint32_t answer = 0;
    EXPECT_EQ (services->GetErrorState (&answer), kZTK2ErrNotAllocated) << "the chain manager may still ask";
}

TEST (PlugInCatalogueTest, SaysWhichParameterIsThePowerSwitch)
{
    PlugInCatalogue catalogue;
    // The last id has more than four characters, so no question below can name it; add only has to
    // get past it.
    catalogue.add (juce::JSON::parse (R"([
        { "id": "none", "power": "none" }, { "id": "2ndl", "power": "second last" }, { "id": "eigh", "power": 8 },
        { "id": "1stm", "power": "first", "powerIsMarked": true }, { "id": "lstm", "power": "last", "powerIsMarked": true },
        { "id": "too long", "power": 3 } ])"));

    constexpr uint32_t none = 0xFFFFFFFF, mark = 0x80000000;
    const auto ask = [&] (const char (&id)[5], int numParameters)
    { return catalogue.powerParameter (ZTKFourLetters (id[0], id[1], id[2], id[3]), numParameters); };
    // An id without an entry gets the last parameter, 12 - 1 = 11, or none when there are no
    // parameters. The second last of 12 is 10, and of a single one there is none.
    EXPECT_EQ (ask ("any ", 12), 11u);
    EXPECT_EQ (ask ("any ", 0), none);
    EXPECT_EQ (ask ("none", 12), none);
    EXPECT_EQ (ask ("2ndl", 12), 10u);
    EXPECT_EQ (ask ("2ndl", 1), none);
    EXPECT_EQ (ask ("eigh", 12), 8u);
    // The mark is the top bit, laid over the index: the first parameter gives 0 | mark, the last
    // of twelve 11 | mark.
    EXPECT_EQ (ask ("1stm", 12), mark);
    EXPECT_EQ (ask ("lstm", 12), 11 | mark);
}
