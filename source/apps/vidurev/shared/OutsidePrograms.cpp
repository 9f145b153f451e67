#include "shared/OutsidePrograms.h"

#include "platform/app/ZTGlobalKeys.h"
#include "platform/app/ZTOutside.h"
#include "platform/ZTPrograms.h"
#include "shared/ProgramGlobals.h"
#include "shared/ZTKFilePaths.h"

void OutsidePrograms::OpenDocumentationFolder() { ZTOutside::open (GetZTKFilePath (kPathDocumentation)); }

bool OutsidePrograms::SendKeyToDAW (const juce::KeyPress& key)
{
    const auto* settings = getAppProperties();
    const auto names =
        settings != nullptr ? settings->getValue ("DAWProgramNames", "reaper,ardour,bitwig-studio") : "";
    std::vector<std::string> programs;
    for (const auto& name : juce::StringArray::fromTokens (names, ",", {}))
        programs.push_back (name.trim().toStdString());

    const auto process = ZTPrograms::findProcessLike (programs);
    return process != 0 && ZTKeyForwarding::send (key, process);
}

bool OutsidePrograms::IsProToolsRunning()
{
    return ZTPrograms::findProcessLike ({ "ProTools", "Pro Tools" }) != 0;
}
