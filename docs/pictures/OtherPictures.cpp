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

/** The recall plug-in's editor as a recording program shows it. */
std::shared_ptr<void> openRecall (Studio&)
{
    struct Host
    {
        std::unique_ptr<ZTPlugInInstance> plugIn;
        std::unique_ptr<juce::DocumentWindow> window;
    };
    auto host = std::make_shared<Host>();
    juce::String error;
    host->plugIn = ZTPlugInInstance::Create (juce::File (BinFolder()).getChildFile ("vst/Vidurev Tessary.so"),
                                             48000, 64, error);
    if (host->plugIn == nullptr)
        return nullptr;
    host->window = std::make_unique<juce::DocumentWindow> ("Vidurev Tessary", juce::Colours::black,
                                                           juce::DocumentWindow::closeButton);
    host->window->setContentOwned (host->plugIn->createEditor(), true);
    host->window->setTopLeftPosition (100, 100);
    host->window->setVisible (true);
    runFor (1500);
    return host;
}
} // namespace

const std::vector<OtherPicture> otherPictures = {
    { "recall-plug-in", openRecall, {} },
    { "licence", openLicence, {} },
    { "meter", openMeter<-1>, {} },
    { "meter-system", openMeter<kPageSystemInfo>, {} },
    { "meter-configuration", openMeter<kPageConfiguration>, {} },
    { "meter-help", openMeter<kPageHelp>, {} },
    { "meter-no-unit", openMeter<-1>, { { Deed::card, "unplug 00A1B2C3" } } },
};
