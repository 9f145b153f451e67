#pragma once

#include "meter/panel/ZTKSysInfoList.h"

/** The first cell of a unit's row: what it is, how it is, and its power switch. */
class SysInfoCardPanel : public juce::Component
{
public:
    explicit SysInfoCardPanel (std::shared_ptr<SysInfoRowData>);

    void Update (std::shared_ptr<SysInfoRowData>);

    void resized() override;
    void paint (juce::Graphics&) override;

private:
    void switchUnit();
    void paintUnit (juce::Graphics&);

    std::shared_ptr<SysInfoRowData> row;
    std::unique_ptr<juce::ImageButton> powerButton; ///< only in a unit's first row

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SysInfoCardPanel)
};
