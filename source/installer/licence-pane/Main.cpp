#include "licence-pane/LicenceAssistant.h"
#include "licence-pane/LicenceLook.h"
#include "paint/ZTPalette.h"
#include "paint/ZTTypefaces.h"
#include "platform/app/ZTDesktopScale.h"
#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTWindowLayer.h"
#include "platform/ZTOptions.h"
#include "platform/ZTVersion.h"
#include "shared/ZTKFilePaths.h"

#if ZT_TESTS
#include "server/automation/AutomationPort.h"
#endif

#include <cstdlib>

namespace
{
constexpr const char* programName = "ZT Licence and Usage Statistics";

class LicenceWindow : public juce::DocumentWindow
{
public:
    LicenceWindow()
        : juce::DocumentWindow (programName, ZTPalette::colour (ZTRole::column), minimiseButton | closeButton)
    {
        setUsingNativeTitleBar (false);
        setTitleBarHeight (26);
        auto* assistant = new LicenceAssistant (juce::File (GetAppResourceDirPath ("Licence", false)),
                                                [this] { closeButtonPressed(); });
        setContentOwned (assistant, true);
        setResizable (true, false);
        setResizeLimits (480, 400, 1400, 2000);
        centreWithSize (getWidth(), getHeight());
    }

    void appear()
    {
        if (ZTWindowLayer::StQuietly::isActive())
            ZTWindowLayer::appearQuietly (*this);
        setVisible (true);
        ZTWindowLayer::bringToFront (*this, true);
    }
    void visibilityChanged() override {} // the toolkit would give it the keyboard

    void activeWindowStatusChanged() override
    {
        juce::DocumentWindow::activeWindowStatusChanged();
        if (isActiveWindow() && getContentComponent() != nullptr)
            getContentComponent()->grabKeyboardFocus();
    }

    EULA_PluginPane& getPane() { return dynamic_cast<LicenceAssistant*> (getContentComponent())->getPane(); }
    void closeButtonPressed() override { juce::JUCEApplicationBase::quit(); }
};

/** Exits with 0 when the user has agreed, with 1 when not, and with 2 when nobody could be asked. */
class LicenceApp : public juce::JUCEApplication
{
public:
    const juce::String getApplicationName() override { return programName; }
    const juce::String getApplicationVersion() override { return ZTVersion::text; }
    bool moreThanOneInstanceAllowed() override { return true; }

    void initialise (const juce::String&) override
    {
        if (! ZTDialogs::hasDisplay())
        {
            std::fprintf (stderr, "There is no display to show the licence on.\n");
            setApplicationReturnValue (2);
            return quit();
        }
        look = std::make_unique<LicenceLook>();
        look->install();
        constexpr int height = 530; // of the window
        ZTDesktopScale::apply (height);
        juce::Font::setFallbackFontName (ZTTypefaces::eastAsianFamily);
        window = std::make_unique<LicenceWindow>();
        window->getPane().writePermissionsFile (
            getCommandLineParameterArray().contains ("--permissions-file"));
        const ZTWindowLayer::StQuietly quietly (! getCommandLineParameterArray().contains ("-clicked")
                                                && ZTWindowLayer::isUserElsewhereAtStart());
        window->appear();
#if ZT_TESTS
        automationPort = OpenAutomationPort();
#endif
    }

    void shutdown() override
    {
        if (window != nullptr)
            setApplicationReturnValue (window->getPane().isAgreed() ? 0 : 1);
#if ZT_TESTS
        automationPort = nullptr;
#endif
        window = nullptr;
        juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
        look = nullptr;
    }

private:
    std::unique_ptr<LicenceLook> look;
    std::unique_ptr<LicenceWindow> window;
#if ZT_TESTS
    std::shared_ptr<void> automationPort;
#endif
};
} // namespace

JUCE_CREATE_APPLICATION_DEFINE (LicenceApp)

int main (int argc, char* argv[])
{
    const ZTOptions program{
        "zt-licence",
        programName,
        "[option]",
        "Shows the licence, and asks whether usage statistics may be sent.",
        { { "--permissions-file", "keep the answer in a file, too, for installers" },
          { "-clicked", "its user has just clicked this, as in a menu: the window may take his keyboard" } },
        "The exit code is 0 after Agree, 1 after Disagree, and 2 when nobody could be asked."
    };
    if (const auto exitCode = program.answer (argc, argv))
        return *exitCode;
    for (int i = 1; i < argc; ++i)
        if (! program.has (argv[i]))
            return program.refuse (argv[i]);

    if (std::getenv ("DISPLAY") == nullptr)
        ::setenv ("DISPLAY", "none",
                  1); // else the toolkit takes the first one that it finds, which is somebody else's

    juce::JUCEApplicationBase::createInstance = &juce_CreateApplication;
    return juce::JUCEApplicationBase::main (argc, const_cast<const char**> (argv));
}
