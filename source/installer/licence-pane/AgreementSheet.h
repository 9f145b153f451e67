#pragma once

#include "look/ZTPanelKey.h"

/** The question whether the user agrees, in front of the window that it belongs to. */
class AgreementSheet : public juce::Component
{
public:
    enum Answer
    {
        disagree = 0,
        agree = 1,
        readLicense = 2
    };

    struct Texts
    {
        juce::String title, message, agree, disagree, readLicense;
    };

    AgreementSheet (const Texts&, std::function<void (Answer)> answered);

    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;
    void resized() override;
    bool keyPressed (const juce::KeyPress&) override;

private:
    void answer (Answer);

    juce::Rectangle<int> box;
    const juce::String IBalertTitle_;
    juce::Label IBalertMessage_;
    ZTPanelKey IBalertReadLicenseButton_, IBalertDisagreeButton_, IBalertAgreeButton_;
    const std::function<void (Answer)> answered;
};
