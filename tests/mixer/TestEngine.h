#pragma once

#include "engine/channels/CMxInput.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/MixerFactory.h"

#include <gtest/gtest.h>

/** A root with mixers in their factory state, without any unit. */
class TestEngine : public testing::Test
{
public:
    TestEngine()
    {
        SetupPropertyMaps();
        CMxMixerTree::get().SetRoot (std::make_unique<CMxRoot>());
    }
    ~TestEngine() override { CMxMixerTree::get().Cleanup(); }

    static CMxRoot& Root() { return *DMixer::GetRoot(); }

    static std::unique_ptr<juce::XmlElement> FactoryMixer (int typeId)
    {
        const auto session = juce::parseXML (MixerFactory::get().GetFactoryDefaultXml (typeId));
        auto* root = session->getChildByName ("mixer_tree")->getChildByName ("mixer_object");
        return std::make_unique<juce::XmlElement> (*root->getChildByName ("mixer_object"));
    }

    static CMxMixer& AddMixer (int typeId)
    {
        Root().AddChild (std::make_unique<CMxMixer>());
        auto& mixer = *Root().MixersInStorageOrder().back();
        mixer.FromXml (*FactoryMixer (typeId), true, 0);
        return mixer;
    }

    static CMxInput& Input (CMxMixer& mixer, unsigned index)
    {
        auto* input = mixer.FindChild (kInput, index);
        EXPECT_NE (input, nullptr);
        return static_cast<CMxInput&> (*input);
    }
};
