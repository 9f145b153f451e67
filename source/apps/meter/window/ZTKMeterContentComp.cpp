/*
 * Fills the meter window with one panel and keeps it up to date. Initialize reads the driver's
 * state, makes either a message or the panel with the loads, and takes over that panel's height.
 * Update compares the present state with the one shown last, then either builds anew or passes the
 * loads on. A device change drops the driver handle first, so that the next build starts with a
 * new one.
 */
#include "meter/window/ZTKMeterContentComp.h"

#include "look/ZTKLookAndFeel.h"
#include "look/ZTKPictures.h"
#include "meter/window/ZTK2DeviceMeterPanel.h"
#include "shared/WebDomain.h"

namespace
{
constexpr int width = 342;
constexpr int messageHeight = 55;

/** What to say of a driver status, and where the user finds help. */
constexpr struct Problem
{
    ZTK2Status status;
    const char* title;
    const char* helpKey; ///< another address in the settings
    const char* helpPage;
} problems[] = {
    { kZTK2OK, "No Devices Found", "HelpURLNoDevices", "/hc/en-us/articles/115004340706" },
    { kZTK2ErrInvalidDevice, "No Devices Found", "HelpURLNoDevices", "/hc/en-us/articles/115004340706" },
    { kZTK2ErrIncompatible, "Driver Version Mismatch", "HelpURLDriverVersionMismatch",
      "/hc/en-us/articles/115005159703" },
    { kZTK2ErrNoDriver, "Driver Not Installed Correctly", "HelpURLDriverNotInstalledCorrectly",
      "/hc/en-us/articles/115005159703" },
};
// The null title makes MakeMessage write the bare status number into the title instead.
constexpr Problem otherProblem = { 0, nullptr, "HelpURLOtherDriverError", "/hc/en-us/articles/115004340706" };
} // namespace

ZTKMeterContentComp::ZTKMeterContentComp()
{
    setOpaque (true);
    AddDeviceChangeListener (this);
}

ZTKMeterContentComp::~ZTKMeterContentComp() { RemoveDeviceChangeListener (this); }

// One unit online outweighs whatever status the driver reports. With none online even kZTK2OK is a
// problem, the one with the title "No Devices Found".
std::optional<ZTK2Status> ZTKMeterContentComp::GetProblem (CZTK2Info& info)
{
    return info.NumOnlineUnits() != 0 ? std::optional<ZTK2Status>() : info.DriverStatus();
}

bool ZTKMeterContentComp::Initialize()
{
    if (info == nullptr)
        info = std::make_unique<ZTK2InfoRef>();
    auto* const driver = info->get();

    // Must be set before the Update() below, which would otherwise see a difference and call
    // Initialize again.
    shownProblem = GetProblem (*driver);
    if (shownProblem.has_value())
        panel = MakeMessage (*shownProblem);
    else
        panel = std::make_unique<ZTK2DeviceMeterPanel> (driver, width, 0);
    addAndMakeVisible (*panel);
    setSize (width, panel->getHeight());
    Update();
    return true;
}

std::unique_ptr<ZTKDeviceMeterPanel> ZTKMeterContentComp::MakeMessage (ZTK2Status status) const
{
    auto problem = otherProblem;
    for (const auto& row : problems)
        if (row.status == status)
            problem = row;

    const auto title = problem.title != nullptr ? juce::String (problem.title)
                                                : "Connection Error (" + juce::String (status) + ")";
    const auto usualPage = "https://help." + GetWebDomain() + problem.helpPage;
    const auto* const settings = GetAppPropertiesFile();
    auto message = std::make_unique<ZTKDeviceMeterPanel> (title, width, messageHeight);
    // An address in the settings wins over the usual page, which also serves when there is no
    // settings file.
    message->SetHelpURL (settings != nullptr ? settings->getValue (problem.helpKey, usualPage) : usualPage);
    return message;
}

void ZTKMeterContentComp::Update()
{
    // Before the first Initialize there is neither a panel nor a driver handle to ask.
    if (panel == nullptr)
        return;
    if (GetProblem (*info->get()) != shownProblem)
        Initialize();
    else if (auto* const meters = dynamic_cast<ZTK2DeviceUpdateCallback*> (panel.get()))
        meters->Update (info->get());
}

void ZTKMeterContentComp::changeListenerCallback (juce::ChangeBroadcaster*)
{
    // Initialize keeps a handle that it already has, so only dropping it here brings a new one.
    info.reset();
    Initialize();
}

void ZTKMeterContentComp::paint (juce::Graphics& g)
{
    if (const auto* const look = dynamic_cast<ZTKLookAndFeel*> (&getLookAndFeel()))
        ZTKPictures::tile (g, look->getBackgroundBrush(), getLocalBounds());
}
