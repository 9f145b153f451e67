#include "RunningEngine.h"

#include "engine/channels/CMxInput.h"
#include "engine/root/MixerFactory.h"
#include "engine/root/MixerSet.h"
#include "engine/root/SessionTree.h"
#include "interface/ZTK2Models.h"

#include <gtest/gtest.h>

namespace
{
std::unique_ptr<juce::XmlElement> FactorySession (int mixerType)
{
    return juce::parseXML (MixerFactory::get().GetFactoryDefaultXml (mixerType));
}

juce::XmlElement& MixerTree (juce::XmlElement& document) { return *document.getChildByName ("mixer_tree"); }
juce::XmlElement& TopObject (juce::XmlElement& document)
{
    return *MixerTree (document).getChildByName ("mixer_object");
}

void SetModel (juce::XmlElement& document, const char* mixerType)
{
    for (auto* mixer : TopObject (document).getChildWithTagNameIterator ("mixer_object"))
        for (auto* property : mixer->getChildWithTagNameIterator ("property"))
            if (property->getStringAttribute ("id") == "kPropMixerTypeId")
            {
                property->deleteAllTextElements();
                property->addTextElement (mixerType);
            }
}

std::vector<std::uint32_t> MixerIds (CMxRoot& root)
{
    std::vector<std::uint32_t> ids;
    for (auto* mixer : root.MixersInStorageOrder())
        ids.push_back (mixer->GetObjectID());
    return ids;
}
} // namespace

TEST (Session, OneWithTheSameMixersIsLoadedIntoThem)
{
    RunningEngine engine;
    engine.Start();
    auto* input = engine.Mixer().FindChild (kInput, 2);
    input->SetFloat (kPropFaderLevel, -12.0f);
    const auto saved = DMixer::SaveToXml();
    const auto mixers = MixerIds (engine.Root());

    // A mixer without a unit is saved without an identifier: it must be found all the same, every time.
    for (int i = 0; i < 2; ++i)
    {
        input->SetFloat (kPropFaderLevel, 0.0f);
        ASSERT_EQ (DMixer::BuildMixerTreeFromXMLElement (*saved), 0);
        EXPECT_EQ (MixerIds (engine.Root()), mixers);
        EXPECT_FLOAT_EQ (input->GetFloat (kPropFaderLevel), -12.0f);
    }
}

TEST (Session, AChannelThatNoMixerHasIsLeftOut)
{
    RunningEngine engine;
    engine.Start();
    const auto numInputs = engine.Mixer().NumChildrenOfType (kInput);
    const auto session = DMixer::SaveToXml();
    auto* mixer = session->getChildByName ("mixer_object")->getChildByName ("mixer_object");
    mixer->getChildByAttribute ("type", "kInput")->setAttribute ("relative_index", 100);

    ASSERT_EQ (DMixer::BuildMixerTreeFromXMLElement (*session), 0);
    EXPECT_EQ (engine.Mixer().NumChildrenOfType (kInput), numInputs);
}

TEST (Session, OneWithOtherMixersTakesTheirPlace)
{
    RunningEngine engine;
    engine.Start();
    engine.Root().SetInt (kPropCueBusCount, 4);
    ASSERT_EQ (DMixer::BuildMixerTreeFromXML (*FactorySession (kMixerTypeCorvane)), 0);
    ASSERT_EQ (engine.Root().NumChildrenOfType (kMixer), 1);
    EXPECT_EQ (engine.Mixer().GetInt (kPropCueBusCount), 4);
    EXPECT_EQ (engine.Mixer().GetInt (kPropMixerTypeId), kMixerTypeCorvane);
    EXPECT_EQ (engine.Root().GetInt (kPropMixerState), 1);

    DMixer::NewMixer (kMixerTypeDastrel, 0, true);
    ASSERT_EQ (engine.Root().NumChildrenOfType (kMixer), 1);
    EXPECT_EQ (engine.Mixer().GetInt (kPropMixerTypeId), kMixerTypeDastrel);
}

TEST (Session, ANewOneIsNew)
{
    RunningEngine engine;
    engine.Start();
    auto& mixer = engine.Mixer();
    mixer.SetBool (kPropAux1SendPostFader, false);
    mixer.FindChild (kInput, 0)->SetInt (kPropDelayCompGroup, 3);
    mixer.FindChild (kInput, 0)->SetBool (kPropLLMDiskSwitch, true);
    mixer.FindChild (kAuxBus, 0)->SetBool (kPropEnabledByUser, false);

    DMixer::NewMixer (-1, 0, true);
    EXPECT_EQ (engine.Mixer().GetBool (kPropAux1SendPostFader), 1);
    EXPECT_EQ (engine.Mixer().FindChild (kInput, 0)->GetInt (kPropDelayCompGroup), 0);
    EXPECT_EQ (engine.Mixer().FindChild (kInput, 0)->GetBool (kPropLLMDiskSwitch), 0);
    EXPECT_EQ (engine.Mixer().FindChild (kAuxBus, 0)->GetBool (kPropEnabledByUser), 1);
}

TEST (Session, ANewOneLeavesTheStudiosReferenceLevelsAlone)
{
    RunningEngine engine;
    engine.Start();
    ASSERT_EQ (DMixer::BuildMixerTreeFromXML (*FactorySession (kMixerTypeCorvane)), 0);
    constexpr unsigned lineInput = 4;
    engine.Mixer().FindChild (kInput, lineInput)->SetBool (kPropPad, true);

    DMixer::NewMixer (-1, 0, true);
    EXPECT_EQ (engine.Mixer().FindChild (kInput, lineInput)->GetBool (kPropPad), 1);
}

TEST (Session, OneThatCannotBeLoadedChangesNothing)
{
    RunningEngine engine;
    engine.Start();
    const auto before = DMixer::SaveToXml()->toString();
    const auto mixers = MixerIds (engine.Root());

    const std::map<const char*, std::function<void (juce::XmlElement&)>> damages{
        { "no mixer tree", [] (juce::XmlElement& d) { d.deleteAllChildElements(); } },
        { "layout of the future", [] (juce::XmlElement& d) { MixerTree (d).setAttribute ("version", 4); } },
        { "no layout", [] (juce::XmlElement& d) { MixerTree (d).removeAttribute ("version"); } },
        { "empty tree", [] (juce::XmlElement& d) { MixerTree (d).deleteAllChildElements(); } },
        { "no root on top", [] (juce::XmlElement& d) { TopObject (d).setAttribute ("type", "kMixer"); } },
        { "old layout without a mixer",
          [] (juce::XmlElement& d)
          {
              MixerTree (d).setAttribute ("version", 1);
              TopObject (d).deleteAllChildElements();
          } },
        { "newer version, declined",
          [] (juce::XmlElement& d) { TopObject (d).setAttribute ("version", 99); } },
        { "model that does not exist", [] (juce::XmlElement& d) { SetModel (d, "3"); } },
        { "no model at all", [] (juce::XmlElement& d) { SetModel (d, "-1"); } },
        { "channels without a place",
          [] (juce::XmlElement& d)
          {
              for (auto* mixer : TopObject (d).getChildWithTagNameIterator ("mixer_object"))
                  for (auto* channel : mixer->getChildWithTagNameIterator ("mixer_object"))
                      channel->setAttribute ("relative_index", 99999999);
          } },
    };

    for (const auto& [what, damage] : damages)
    {
        const auto document = FactorySession (kMixerTypeCorvane);
        damage (*document);
        for (int attempt = 1; attempt <= 2; ++attempt) // a question is asked each time
            EXPECT_LT (DMixer::BuildMixerTreeFromXML (*document), 0) << what << ", attempt " << attempt;
        EXPECT_EQ (MixerIds (engine.Root()), mixers) << what;
        EXPECT_EQ (DMixer::SaveToXml()->toString(), before) << what;
    }
}

TEST (Session, TheStateAtQuitComesBack)
{
    RunningEngine engine;
    engine.Start();
    engine.Root().SetFloat (kPropTempo, 133.0f);
    engine.Mixer().FindChild (kInput, 1)->SetBool (kPropMute, true);
    engine.Mixer().SetBool (kPropAux2SendPostFader, false);
    engine.Mixer().SetBool (kPropHP3SendPostFader, true);
    engine.Mixer().FindChild (kInput, 1)->SetInt (kPropHP2SendPostFaderOverride, 1);
    engine.Mixer().FindChild (kAuxBus, 1)->SetInt (kPropHP3SendPostFaderOverride, 0);
    engine.Stop();

    engine.Start();
    ASSERT_EQ (engine.Root().NumChildrenOfType (kMixer), 1);
    EXPECT_FLOAT_EQ (engine.Root().GetFloat (kPropTempo), 133.0f);
    EXPECT_EQ (engine.Mixer().FindChild (kInput, 1)->GetBool (kPropMute), 1);
    EXPECT_EQ (engine.Mixer().GetBool (kPropAux1SendPostFader), 1);
    EXPECT_EQ (engine.Mixer().GetBool (kPropAux2SendPostFader), 0);
    EXPECT_EQ (engine.Mixer().GetBool (kPropHP3SendPostFader), 1);
    EXPECT_EQ (engine.Mixer().FindChild (kInput, 1)->GetInt (kPropHP2SendPostFaderOverride), 1);
    EXPECT_EQ (engine.Mixer().FindChild (kInput, 1)->GetInt (kPropHP1SendPostFaderOverride), -1);
    EXPECT_EQ (engine.Mixer().FindChild (kAuxBus, 1)->GetInt (kPropHP3SendPostFaderOverride), 0);
    EXPECT_EQ (engine.Root().GetBool (kPropDirty), 1) << "it had not been saved";
}

TEST (Session, MixersWithoutUnitsKeepTheirOrder)
{
    RunningEngine engine;
    engine.Start();
    DMixer::NewMixer (kMixerTypeDastrel, 0, true);
    for (const auto type : { kMixerTypeTalvik16, kMixerTypeTalvik16 })
        DMixer::AddMixer (type);
    engine.Root().MixerAt (2)->SetInt (kPropMultiUnitOrder, 0);

    const auto channelAt = [&] (unsigned place)
    { return engine.Root().MixerAt (place)->FindChild (kInput, 0); };
    for (unsigned place = 0; place < 3; ++place)
        channelAt (place)->SetFloat (kPropFaderLevel, -1.0f - (float) place);

    for (int start = 0; start < 2; ++start)
    {
        engine.Stop();
        engine.Start();
        ASSERT_EQ (engine.Root().NumChildrenOfType (kMixer), 3);
        for (unsigned place = 0; place < 3; ++place)
            EXPECT_FLOAT_EQ (channelAt (place)->GetFloat (kPropFaderLevel), -1.0f - (float) place);
    }
}

TEST (Session, AnIsolatedInputKeepsItsSettings)
{
    RunningEngine engine;
    engine.Start();
    auto* input = engine.Mixer().FindChild (kInput, 3);
    auto* neighbour = engine.Mixer().FindChild (kInput, 2);
    input->SetBool (kPropStereo, true);
    const auto other = DMixer::SaveToXml(); // where the two are a pair
    input->SetBool (kPropStereo, false);

    input->SetFloat (kPropFaderLevel, -20.0f);
    input->SetBool (kPropIsolate, true);

    ASSERT_EQ (DMixer::BuildMixerTreeFromXMLElement (*other), 0);
    EXPECT_FLOAT_EQ (input->GetFloat (kPropFaderLevel), -20.0f);
    EXPECT_FALSE (input->GetBool (kPropStereo) || neighbour->GetBool (kPropStereo));
    EXPECT_EQ (neighbour->GetFloat (kPropPan), 0) << "a single channel has no left side";

    // The same when the mixers are made anew.
    DMixer::LoadOptions options;
    options.mode = DMixer::LoadOptions::rebuild;
    ASSERT_EQ (DMixer::BuildMixerTreeFromXMLElement (*other, options), 0);
    input = engine.Mixer().FindChild (kInput, 3);
    EXPECT_FLOAT_EQ (input->GetFloat (kPropFaderLevel), -20.0f);
    neighbour = engine.Mixer().FindChild (kInput, 2);
    EXPECT_EQ (input->GetBool (kPropIsolate), 1);
    EXPECT_FALSE (input->GetBool (kPropStereo) || neighbour->GetBool (kPropStereo));
    EXPECT_FLOAT_EQ (neighbour->GetFloat (kPropFaderLevel), 0.0f);
}

TEST (Session, DriverRoutesAndTheirIdentifiersOutliveTheMixers)
{
    RunningEngine engine;
    engine.Start();
    engine.Root().SetInt (kPropDriverRouteTotInputRoutes, 3);
    auto* route = engine.Root().FindChild (kInputRoute, 1);
    ASSERT_NE (route, nullptr);

    DMixer::ClearMixerTree();
    EXPECT_EQ (engine.Root().FindChild (kInputRoute, 1), route);
    EXPECT_EQ (DMixer::FindObject (route->GetObjectID()), route);
    EXPECT_EQ (engine.Root().NumChildrenOfType (kMixer), 0);
}

TEST (Session, OlderLayoutsAreBroughtUpToDate)
{
    RunningEngine engine;
    engine.Start();

    for (const int layout : { 1, 2 })
    {
        const auto document = FactorySession (kMixerTypeCorvane);
        MixerTree (*document).setAttribute ("version", layout);
        EXPECT_TRUE (DMixer::IsMixerTreeC1FW (*document));
        ASSERT_EQ (DMixer::BuildMixerTreeFromXML (*document), 0) << layout;
        ASSERT_EQ (engine.Root().NumChildrenOfType (kMixer), 1) << layout;
        EXPECT_EQ (engine.Mixer().GetInt (kPropMixerTypeId), kMixerTypeCorvane) << layout;
    }
}
