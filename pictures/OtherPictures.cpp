#include "Picture.h"

#include "meter/ZTKMeterApp.h"
#include "shared/ZTPlugInInstance.h"
#include "support/BinFolder.h"
#include "support/ChildProgram.h"
#include "support/ToolkitLoop.h"

namespace
{
/** A program that shows its window until it is ended. Some need a moment before there is something to see. */
std::shared_ptr<void> start (const char* program, const std::vector<std::string>& arguments)
{
    auto process = std::make_shared<ChildProgram>();
    process->start (program, arguments);
    runFor (5000);
    return process;
}

template <int page>
std::shared_ptr<void> openMeter()
{
    return start ("zt-pictures", { meterOption, std::to_string (page) });
}
std::shared_ptr<void> openRecall() { return start ("zt-pictures", { recallOption }); }
std::shared_ptr<void> openLicence() { return start ("zt-licence", {}); }
} // namespace

int showMeter (int page)
{
    ZTKMeterApp app;
    app.initialise ({});
    if (page >= 0)
        app.ShowSettingsPage (page);
    juce::MessageManager::getInstance()->runDispatchLoop();
    return 0;
}

int showRecallPlugIn()
{
    juce::String error;
    const auto file = juce::File (BinFolder()).getChildFile ("vst/Vidurev Tessary.so");
    const auto plugIn = ZTPlugInInstance::Create (file, 48000, 64, error);
    if (plugIn == nullptr)
        return std::fprintf (stderr, "%s\n", error.toRawUTF8()), 1;

    juce::DocumentWindow window ("Vidurev Tessary", juce::Colours::black, juce::DocumentWindow::closeButton);
    window.setContentOwned (plugIn->createEditor(), true);
    window.setTopLeftPosition (100, 100);
    window.setVisible (true);
    juce::MessageManager::getInstance()->runDispatchLoop();
    return 0;
}

const std::vector<OtherPicture> otherPictures = {
    { "recall-plug-in", openRecall },
    { "licence", openLicence },
    { "meter", openMeter<-1> },
    { "meter-system", openMeter<kPageSystemInfo> },
    { "meter-configuration", openMeter<kPageConfiguration> },
    { "meter-help", openMeter<kPageHelp> },
};

const std::vector<OtherPicture> picturesWithoutUnit = { { "meter-no-unit", openMeter<-1> } };
