/*
 * Starts the other programs whose windows are pictured and holds each as a child process that ends
 * with its handle. The meter and the plug-ins have a detour: the functions in the tables start
 * zt-pictures again with an option, and in that child main() calls showMeter() or showPlugIn(),
 * which run a message loop until the process is ended. The tables at the end join each picture's
 * name to the function that opens it.
 */
#include "Picture.h"

#include "meter/ZTKMeterApp.h"
#include "platform/ZTFolders.h"
#include "shared/ZTPlugInInstance.h"
#include "support/BinFolder.h"
#include "support/ChildProgram.h"
#include "support/ToolkitLoop.h"

namespace
{
/** A program that shows its window until it is ended. Some need a moment before there is something to see. */
std::shared_ptr<void> start (const char* program, const std::vector<std::string>& arguments)
{
    // The handle forgets the type but keeps the right deleter, so releasing a shared_ptr<void>
    // still destroys the ChildProgram.
    auto process = std::make_shared<ChildProgram>();
    process->start (program, arguments);
    runFor (5000);
    return process;
}

// The page is a template argument because the table holds plain function pointers without
// parameters.
template <int page>
std::shared_ptr<void> openMeter()
{
    return start ("zt-pictures", { meterOption, std::to_string (page) });
}
std::shared_ptr<void> openPlugIn (const juce::File& file)
{
    return start ("zt-pictures", { plugInOption, file.getFullPathName().toStdString() });
}
std::shared_ptr<void> openRecall()
{
    const juce::File built (juce::String (BinFolder()) + "/vst/Vidurev Tessary.so"),
        installed (juce::String (ZTFolders::prefix()) + "/lib/vst/Vidurev Tessary.so");
    // A plug-in from the build goes before an installed one.
    return openPlugIn (built.existsAsFile() ? built : installed);
}

/** As one that was copied to where recording programs look. */
std::shared_ptr<void> openSample (const juce::String& name)
{
    const auto copy = juce::File (juce::String (ZTFolders::home())).getChildFile (".vst/" + name + ".so");
    copy.getParentDirectory().createDirectory();
    juce::File (juce::String (ZTFolders::installedSupport()))
        .getChildFile ("Corvane/Plugins/" + name + ".vst")
        .copyFileTo (copy);
    return openPlugIn (copy);
}
std::shared_ptr<void> openSampleStrip() { return openSample ("ZTK Sample Strip"); }
std::shared_ptr<void> openSamplePreamp() { return openSample ("ZTK Sample Preamp"); }
std::shared_ptr<void> openSampleInput() { return openSample ("ZTK Sample Input"); }
std::shared_ptr<void> openLicence() { return start ("zt-licence", {}); }
} // namespace

int showMeter (int page)
{
    ZTKMeterApp app;
    app.initialise ({});
    // -1 leaves the control panel closed; 0 is already a page.
    if (page >= 0)
        app.ShowSettingsPage (page);
    juce::MessageManager::getInstance()->runDispatchLoop();
    return 0;
}

int showPlugIn (const juce::String& file)
{
    juce::String error;
    const auto plugIn = ZTPlugInInstance::Create (juce::File (file), 48000, 64, error);
    if (plugIn == nullptr)
        return std::fprintf (stderr, "%s\n", error.toRawUTF8()), 1;

    // Declared after the plug-in, so the window and the editor that it owns are destroyed first.
    juce::DocumentWindow window (plugIn->getName(), juce::Colours::black, juce::DocumentWindow::closeButton);
    window.setContentOwned (plugIn->createEditor(), true);
    window.setTopLeftPosition (100, 100);
    window.setVisible (true);
    juce::MessageManager::getInstance()->runDispatchLoop();
    return 0;
}

const std::vector<OtherPicture> otherPictures = {
    { "recall-plug-in", openRecall },
    { "sample-strip", openSampleStrip },
    { "sample-preamp", openSamplePreamp },
    { "sample-input", openSampleInput },
    { "licence", openLicence },
    { "meter", openMeter<-1> },
    { "meter-system", openMeter<kPageSystemInfo> },
    { "meter-configuration", openMeter<kPageConfiguration> },
    { "meter-help", openMeter<kPageHelp> },
};

// Opens the same as "meter"; what differs is the moment, after the console's pictures.
const std::vector<OtherPicture> picturesWithoutUnit = { { "meter-no-unit", openMeter<-1> } };
