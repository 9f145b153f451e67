/*
 * Checks how old session XML is brought up to date. The tests build a mixer or an input as an
 * earlier session stored it, let the upgrade change the element in place, and compare the channels
 * and properties that are left. What gets added depends on both the stored version number and the
 * mixer type.
 */
#include "engine/mixer/MixerXmlUpgrade.h"
#include "mixer/TestEngine.h"

using namespace DMixer;

namespace
{
std::unique_ptr<juce::XmlElement> oldMixer (int version, int typeId, int outputs)
{
    SetupPropertyMaps();
    auto mixer = std::make_unique<juce::XmlElement> ("mixer_object");
    mixer->setAttribute ("type", "kMixer");
    mixer->setAttribute ("version", version);
    CMxBase::AddPropertyXmlElement (mixer.get(), kPropMixerTypeId, juce::String (typeId));
    CMxBase::AddPropertyXmlElement (mixer.get(), kPropCueBusCount, "4");
    for (int i = 0; i < outputs; ++i)
    {
        auto* output = mixer->createNewChildElement ("mixer_object");
        output->setAttribute ("type", "kOutput");
        output->setAttribute ("relative_index", i);
    }
    return mixer;
}

/** "index name" of each channel of a type. */
juce::StringArray channels (const juce::XmlElement& mixer, const char* type)
{
    // A channel without a name gives its index and a blank, as in "0 ". oldMixer names none, so a
    // name in the results comes from the upgrade.
    juce::StringArray found;
    for (auto* child : mixer.getChildWithTagNameIterator ("mixer_object"))
        if (child->getStringAttribute ("type") == type)
        {
            auto* name = child->getChildByAttribute ("id", "kPropName");
            found.add (child->getStringAttribute ("relative_index") + " "
                       + (name != nullptr ? name->getAllSubText() : juce::String()));
        }
    return found;
}
} // namespace

TEST (MixerXml, FirstVersionGainsOutputsAndVirtualInputs)
{
    const auto desk = oldMixer (1, kMixerTypeCorvane, 3);
    UpgradeMixerXml (*desk);
    // Outputs 0 and 1 stay. No unnamed 2 is left, and the added ones go on from 20 here but from 2
    // on the desktop below, so the numbering follows the type.
    EXPECT_EQ (channels (*desk, "kOutput").joinIntoString ("|"),
               "0 |1 |20 CUE 3|21 CUE 4|22 MONITOR|23 HP 1|24 HP 2");
    EXPECT_EQ (channels (*desk, "kInput").joinIntoString ("|"),
               "22 VIRTUAL 5|23 VIRTUAL 6|24 VIRTUAL 7|25 VIRTUAL 8");
    // The first version loses its count, while a later test with version 3 keeps it.
    EXPECT_EQ (desk->getChildByAttribute ("id", "kPropCueBusCount"), nullptr);

    const auto desktop = oldMixer (1, kMixerTypeBrevlin, 3);
    UpgradeMixerXml (*desktop);
    EXPECT_EQ (channels (*desktop, "kOutput").joinIntoString ("|"),
               "0 |1 |2 CUE 3|3 CUE 4|4 MONITOR|5 HP|6 Line 3/4");
    EXPECT_EQ (channels (*desktop, "kInput").joinIntoString ("|"),
               "16 VIRTUAL 5|17 VIRTUAL 6|18 VIRTUAL 7|19 VIRTUAL 8|20 TALKBACK");
}

TEST (MixerXml, EveryVersionGetsWhatItsModelNeeds)
{
    const auto rack = oldMixer (3, kMixerTypeTalvik8, 1);
    UpgradeMixerXml (*rack);
    EXPECT_EQ (channels (*rack, "kOutput").joinIntoString ("|"), "0 |1 MONITOR R FOR SURROUND");
    EXPECT_EQ (rack->getChildByAttribute ("id", "kPropMaxSpans")->getAllSubText(), "4");
    EXPECT_NE (rack->getChildByAttribute ("id", "kPropCueBusCount"), nullptr);
}

namespace
{
// Makes UpdateXml callable from outside, so that the test can use it without reading a whole
// session.
struct UpgradableInput : CMxInput
{
    using CMxInput::UpdateXml;
};
} // namespace

TEST (InputXml, FirstVersionHadThePreampAsFirstInsert)
{
    auto xml = juce::parseXML (R"(<mixer_object type="kInput" relative_index="0" version="1">
        <property id="kPropCustomIntegratedPreampPower" type="kPTBoolean">1</property>
        <property id="kPropFWSynchIn" type="kPTInt">2</property>
        <insert_effect index="0" version="1"><plugin_name>Preamp</plugin_name></insert_effect>
        <insert_effect index="1" version="1"><plugin_name>First</plugin_name></insert_effect>
        <property id="kPropEffect1Power" type="kPTBoolean">0</property>
        <property id="kPropEffect2Power" type="kPTBoolean">1</property>
        </mixer_object>)");
    SetupPropertyMaps();
    UpgradableInput().UpdateXml (*xml);

    auto* insert = xml->getChildByName ("mixer_object");
    ASSERT_NE (insert, nullptr);
    // Effect 1 was the preamp, so the insert left over is the old second one, and its power is
    // that of effect 2, which is 1, not the 0 of effect 1.
    EXPECT_EQ (insert->getChildByName ("insert_effect")->getChildByName ("plugin_name")->getAllSubText(),
               "First");
    EXPECT_EQ (insert->getChildByAttribute ("id", "kPropPower")->getAllSubText(), "1");
    // The preamp's power came first in the XML above and has to end up last.
    EXPECT_EQ (xml->getNumChildElements() > 0
                   ? xml->getChildElement (xml->getNumChildElements() - 1)->getStringAttribute ("id")
                   : juce::String(),
               "kPropCustomIntegratedPreampPower");
}
