#include "Picture.h"

#include "meter/ZTKMeterApp.h"
#include "shared/ZTPlugInInstance.h"
#include "Studio.h"
#include "support/BinFolder.h"
#include "support/ToolkitLoop.h"

namespace
{
template <int page>
std::shared_ptr<void> openMeter (Studio&)
{
    struct Meter
    {
        Meter() { app.initialise ({}); }
        ~Meter() { app.shutdown(); }
        ZTKMeterApp app;
    };
    auto meter = std::make_shared<Meter>();
    runFor (1500); // it looks at the units once a second
    if (page >= 0)
        meter->app.ShowSettingsPage (page);
    return meter;
}

std::shared_ptr<void> openLicence (Studio&)
{
    auto program = std::make_shared<ChildProgram>();
    program->start ("zt-licence", {});
    runFor (3000);
    return program;
}

std::shared_ptr<void> openRecall (Studio&)
{
    auto program = std::make_shared<ChildProgram>();
    program->start ("zt-pictures", { recallOption });
    runFor (5000);
    return program;
}
} // namespace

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
    { "recall-plug-in", openRecall, {} },
    { "licence", openLicence, {} },
    { "meter", openMeter<-1>, {} },
    { "meter-system", openMeter<kPageSystemInfo>, {} },
    { "meter-configuration", openMeter<kPageConfiguration>, {} },
    { "meter-help", openMeter<kPageHelp>, {} },
    { "meter-no-unit", openMeter<-1>, { { Deed::card, "unplug 00A1B2C3" } } },
};
