#pragma once

#include "platform/ZTFolders.h"
#include "shared/ZTPlugInInstance.h"
#include "support/BinFolder.h"

#include <algorithm>

/** The built plug-in in a host program, which is this one. */
class PlugInHost
{
public:
    static constexpr auto name = "vst/Vidurev Tessary.so";
    static juce::File file() { return juce::File (BinFolder()).getChildFile (name); }

    explicit PlugInHost (const juce::File& library = file())
    {
        juce::String error;
        plugIn = ZTPlugInInstance::Create (library, 48000, 64, error);
        if (plugIn == nullptr)
            throw std::runtime_error (error.toStdString());
    }

    /** What the host would write into its project. */
    juce::MemoryBlock save()
    {
        void* data = nullptr;
        const auto size = plugIn->Dispatch (ZTVst2::effGetChunk, 0, 0, &data);
        return { data, (size_t) size };
    }

    void open (const juce::MemoryBlock& project)
    {
        plugIn->Dispatch (ZTVst2::effSetChunk, 0, (std::intptr_t) project.getSize(),
                          const_cast<void*> (project.getData()));
    }

    static std::unique_ptr<juce::XmlElement> read (const juce::MemoryBlock& project)
    {
        return juce::AudioProcessor::getXmlFromBinary (project.getData(), (int) project.getSize());
    }

    /** What a file with a state holds, for who looks for something in it. */
    static std::string textOf (const std::string& file)
    {
        juce::MemoryBlock state;
        juce::File (file).loadFileAsData (state);
        return { state.begin(), state.getSize() };
    }

    /** Whether such a session is among the modified ones for good. A project's last one is there as well, until the next comes. */
    template <typename Condition>
    static bool isModifiedSession (Condition&& isMeant)
    {
        const auto copies = juce::File (ZTFolders::preferences() + "/Modified")
                                .findChildFiles (juce::File::findFiles, false, "*.ztkmix");
        return std::any_of (copies.begin(), copies.end(),
                            [&] (const auto& copy)
                            {
                                return copy.getFileName() != "extAppSyncSession.ztkmix"
                                       && isMeant (textOf (copy.getFullPathName().toStdString()));
                            });
    }

    /** The same project with "Sync" on. */
    static juce::MemoryBlock withSync (const juce::MemoryBlock& project)
    {
        juce::MemoryBlock synced;
        if (const auto xml = read (project))
        {
            xml->setAttribute ("load_mixer_tree", 1);
            juce::AudioProcessor::copyXmlToBinary (*xml, synced);
        }
        return synced;
    }

    std::unique_ptr<ZTPlugInInstance> plugIn;
};
