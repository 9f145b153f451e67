#include "licence-pane/EULA_PluginPane.h"

#include "library/ZTSettingsStore.h"
#include "licence-pane/LicencePaper.h"
#include "look/ZTKLookAndFeel.h"
#include "paint/ZTPaint.h"
#include "platform/app/ZTCapitals.h"
#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTOutside.h"
#include "platform/ZTFileOps.h"
#include "platform/ZTFolders.h"

namespace
{
constexpr const char* consentKey = "Software\\Zentara Audio\\SendUserMetrics";
constexpr const char* consentName = "SendUserMetrics";

/** Whoever has never been asked finds the box ticked. */
bool storedConsent()
{
    unsigned int value = 1;
    return OsDataGetVal (consentKey, consentName, &value, 0) != 0 || value != 0;
}

LicenceText message (const char* text) { return LicenceText::fromPlainText (text); }
} // namespace

EULA_PluginPane::EULA_PluginPane (const juce::File& folder)
    : languages (folder), sendMetrics (storedConsent())
{
    const auto add = [] (juce::Component& parent, juce::Component& part, const char* id)
    {
        part.setComponentID (id);
        // The keyboard goes there by Tab alone, so that Return goes on meaning the bright key.
        part.setMouseClickGrabsKeyboardFocus (false);
        parent.addAndMakeVisible (part);
    };
    addAndMakeVisible (heading);
    addAndMakeVisible (languageView);
    add (languageView, IBlanguagePopupButton_, "IBlanguagePopupButton_");
    add (*this, IBscrollView_, "IBscrollView_");
    add (*this, IBbottomView_, "IBbottomView_");
    add (IBbottomView_, IBprintButton_, "IBprintButton_");
    add (IBbottomView_, IBsaveButton_, "IBsaveButton_");
    add (IBbottomView_, IBuserMetricsCheckbox_, "IBuserMetricsCheckbox_");
    IBtextView_.setComponentID ("IBtextView_");
    IBscrollView_.setViewedComponent (&IBtextView_, false);
    IBscrollView_.setScrollBarsShown (true, false);

    heading.setFont (ZTKLookAndFeel::getDefaultLookAndFeel()->getBoldFont (0).withHeight (17));
    IBlanguagePopupButton_.setJustificationType (juce::Justification::centred);
    IBlanguagePopupButton_.setColour (juce::ComboBox::textColourId, ZTPalette::colour (ZTRole::value));
    IBlanguagePopupButton_.addItemList (languages.available(), 1);
    IBlanguagePopupButton_.onChange = [this] { switchLicenseLanguage(); };
    IBprintButton_.onClick = [this] { print(); };
    IBsaveButton_.onClick = [this] { saveAs(); };
    // Return goes on, whatever was clicked last.
    for (auto* part : std::initializer_list<juce::Component*>{ &IBlanguagePopupButton_, &IBprintButton_,
                                                               &IBsaveButton_, &IBuserMetricsCheckbox_ })
        part->setMouseClickGrabsKeyboardFocus (false);
    IBuserMetricsCheckbox_.setToggleState (sendMetrics, juce::dontSendNotification);
    IBuserMetricsCheckbox_.onClick = [this] { sendMetrics = IBuserMetricsCheckbox_.getToggleState(); };

    uiLanguage = languages.preferred();
    licenseLanguage = languages.preferredAvailable();
    IBlanguagePopupButton_.setSelectedId (languages.available().indexOf (licenseLanguage) + 1,
                                          juce::dontSendNotification);
    showLicenseForNativeLanguage (licenseLanguage);
}

//======================================================================================================================
juce::String EULA_PluginPane::label (const juce::String& key) const
{
    return languages.nativeLocalizedString (key, labelLanguage);
}

void EULA_PluginPane::switchLicenseLanguage()
{
    const auto chosen = IBlanguagePopupButton_.getText();
    if (chosen == licenseLanguage)
        return;
    licenseLanguage = uiLanguage = chosen;
    showLicenseForNativeLanguage (chosen);
}

void EULA_PluginPane::showLicenseForNativeLanguage (const juce::String& language)
{
    const auto document = languages.documentFor (language);
    license = document.exists() ? LicenceText::read (document) : message ("Missing License documents");
    IBtextView_.show (license);
    IBscrollView_.setViewPosition (0, 0);
    updateButtonsForNativeLanguage (language);
}

/** A user whose language has no licence still reads the labels in it. */
void EULA_PluginPane::updateButtonsForNativeLanguage (const juce::String& language)
{
    const bool isOnlyInLabels =
        ! languages.available().contains (uiLanguage) && languages.hasStrings (uiLanguage);
    labelLanguage = isOnlyInLabels ? uiLanguage : language;

    heading.setText (ZTCapitals (title()), juce::dontSendNotification);
    IBprintButton_.setButtonText (label ("Print..."));
    IBsaveButton_.setButtonText (label ("Save..."));
    IBuserMetricsCheckbox_.setButtonText (label ("Send Usage Statistics"));
    if (labelsChanged != nullptr)
        labelsChanged();
}

//======================================================================================================================
bool EULA_PluginPane::shouldExitPane (Direction direction)
{
    if (direction == Direction::previous)
        return true;
    if (licenseAgreed)
        writeConsent();
    else
        showSheet();
    return licenseAgreed;
}

void EULA_PluginPane::showSheet()
{
    const bool isInLabels = ! languages.available().contains (uiLanguage) && languages.available().size() <= 1
                            && languages.hasStrings (uiLanguage);
    const auto text = [this, language = isInLabels ? uiLanguage : licenseLanguage] (const char* key)
    { return languages.nativeLocalizedString (key, language); };

    sheet = std::make_unique<AgreementSheet> (
        AgreementSheet::Texts{ text ("Alert Title"), text ("Alert Message"), text ("Agree"),
                               text ("Disagree"), text ("Read License") },
        [pane = SafePointer<EULA_PluginPane> (this)] (AgreementSheet::Answer answer)
        {
            if (pane != nullptr)
                pane->endDialog (answer);
        });
    getParentComponent()->addAndMakeVisible (*sheet);
    resized();
    sheet->grabKeyboardFocus();
}

void EULA_PluginPane::endDialog (AgreementSheet::Answer answer)
{
    if (std::exchange (sheet, nullptr) == nullptr || answer != AgreementSheet::agree)
        return;
    licenseAgreed = true;
    writeConsent();
    if (gotoNextPane != nullptr)
        gotoNextPane();
}

void EULA_PluginPane::writeConsent()
{
    consentStored = OsDataSetVal (consentKey, consentName, sendMetrics ? 1 : 0, 0) == 0;
    if (writesPermissionsFile)
        consentStored = writeStringToDocumentsFile() && consentStored;
}

bool EULA_PluginPane::writeStringToDocumentsFile() const
{
    const auto documents = juce::File (juce::String (ZTFolders::documents())).getParentDirectory();
    return ZTFileOps::writeWhole (
        documents.getChildFile ("ZTDataReporterPermissions.txt").getFullPathName().toStdString(),
        sendMetrics ? "1" : "0");
}

//======================================================================================================================
/** Hands the pages to the printer, or shows them where there is none. */
void EULA_PluginPane::print()
{
    const auto file = juce::File (juce::String (ZTFolders::caches())).getChildFile ("License.pdf");
    if (! LicencePaper::writePdf (license, file))
    {
        ZTDialogs::tell (label ("Save Error Title"), label ("Save Error Message"));
        return;
    }

    juce::Thread::launch (
        [file]
        {
            juce::ChildProcess printer;
            if (! printer.start (juce::StringArray{ "lp", file.getFullPathName() })
                || ! printer.waitForProcessToFinish (20000) || printer.getExitCode() != 0)
                juce::MessageManager::callAsync ([file] { ZTOutside::open (file.getFullPathName()); });
        });
}

void EULA_PluginPane::saveAs()
{
    const auto proposed =
        juce::File (juce::String (ZTFolders::home())).getChildFile (label ("License") + ".pdf");
    const auto chosen = ZTDialogs::chooseFileToSave (label ("Save..."), proposed, "*.pdf");
    if (chosen == juce::File() || LicencePaper::writePdf (license, chosen))
        return;
    getLookAndFeel().playAlertSound();
    ZTDialogs::tell (label ("Save Error Title"), label ("Save Error Message"));
}

//======================================================================================================================
void EULA_PluginPane::paint (juce::Graphics& g)
{
    ZTPaint::well (g, IBscrollView_.getBounds().expanded (1).toFloat());
}

void EULA_PluginPane::resized()
{
    if (sheet != nullptr)
        sheet->setBounds (getParentComponent()->getLocalBounds());

    auto area = getLocalBounds().reduced (16, 10);
    auto top = area.removeFromTop (35);
    languageView.setBounds (
        top.removeFromRight (160).translated (4, 0)); // its menu ends above the text's edge
    heading.setBounds (top.withTrimmedLeft (-5));
    viewFrameDidChange();

    IBbottomView_.setBounds (area.removeFromBottom (34).expanded (2, 0));
    area.removeFromBottom (10);
    IBscrollView_.setBounds (area.withTrimmedTop (10));
    IBtextView_.setWidth (IBscrollView_.getMaximumVisibleWidth());

    auto bottom = IBbottomView_.getLocalBounds();
    IBsaveButton_.setBounds (bottom.removeFromRight (89));
    bottom.removeFromRight (2);
    IBprintButton_.setBounds (bottom.removeFromRight (89));
    IBuserMetricsCheckbox_.setBounds (bottom.withTrimmedRight (10));
}

/** The menu stands in the middle of its view, a little to the left. */
void EULA_PluginPane::viewFrameDidChange()
{
    const auto view = languageView.getLocalBounds();
    IBlanguagePopupButton_.setBounds (view.withSizeKeepingCentre (156, 35).translated (-2, 0));
}
