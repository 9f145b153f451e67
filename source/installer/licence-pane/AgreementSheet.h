#pragma once

#include "ZTToolkit.h"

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
    void resized() override;
    bool keyPressed (const juce::KeyPress&) override;

private:
    void answer (Answer);

    juce::Rectangle<int> box;
    juce::Label IBalertTitle_, IBalertMessage_;
    juce::TextButton IBalertAgreeButton_, IBalertDisagreeButton_, IBalertReadLicenseButton_;
    const std::function<void (Answer)> answered;
};
