#pragma once

#include "licence-pane/AgreementSheet.h"
#include "licence-pane/LicenceLanguages.h"
#include "licence-pane/LicenceTextView.h"

/** Shows the licence in the user's language, and lets nobody past who has not agreed to it. Beside it stands the
    question whether usage reports may be sent; the answer is stored when the user goes on. */
class EULA_PluginPane : public juce::Component
{
public:
    explicit EULA_PluginPane (const juce::File& folderOfLicences);

    enum class Direction
    {
        previous,
        next
    };

    /** Whether the assistant may leave this pane. Without an agreement the way forward leads to a question. */
    bool shouldExitPane (Direction);

    /** Called when the user has just agreed. */
    std::function<void()> gotoNextPane;

    /** Called when the labels of the whole window have changed their language. */
    std::function<void()> labelsChanged;
    juce::String label (const juce::String& key) const;
    juce::String title() const { return label ("PaneTitle"); }

    bool isAgreed() const { return licenseAgreed; }
    bool sendsMetrics() const { return sendMetrics; }

    /** Whether the answer on usage reports has been stored. */
    bool isConsentStored() const { return consentStored; }

    /** Also keeps the answer as a file in the documents folder, for the programs of others. */
    void writePermissionsFile (bool shouldWrite) { writesPermissionsFile = shouldWrite; }

    void paint (juce::Graphics&) override;
    void resized() override;

    /** Scrolls the text. */
    bool keyPressed (const juce::KeyPress& key) override { return IBscrollView_.keyPressed (key); }

private:
    void switchLicenseLanguage();
    void showLicenseForNativeLanguage (const juce::String&);
    void updateButtonsForNativeLanguage (const juce::String&);
    void viewFrameDidChange();

    void showSheet();
    void endDialog (AgreementSheet::Answer);
    void writeConsent();
    bool writeStringToDocumentsFile() const;

    void print();
    void saveAs();

    const LicenceLanguages languages;
    juce::String uiLanguage, licenseLanguage, labelLanguage;
    LicenceText license;
    bool licenseAgreed = false, sendMetrics = true, consentStored = false, writesPermissionsFile = false;

    juce::Label heading;
    juce::Component languageView;
    juce::ComboBox IBlanguagePopupButton_;
    juce::Viewport IBscrollView_;
    LicenceTextView IBtextView_;
    juce::Component IBbottomView_;
    juce::TextButton IBprintButton_, IBsaveButton_;
    juce::ToggleButton IBuserMetricsCheckbox_;
    std::unique_ptr<AgreementSheet> sheet;

    JUCE_DECLARE_NON_COPYABLE (EULA_PluginPane)
};
