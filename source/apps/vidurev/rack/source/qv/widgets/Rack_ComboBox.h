#pragma once

#include "server/automation/JSrvr_Object.h"

class Rack_ButtonInfo;

/** A list behind a field, drawn from the skin. */
class Rack_ComboBox : public juce::ComboBox, public JSrvr_Object
{
public:
    Rack_ComboBox();

    /** Another record than "Combo-Box". */
    void SetButtonInfoID (const juce::String&);

    /** The arrow at the lower right of a field this large. Does nothing without a record or picture. */
    static void PaintArrowIcon (juce::Graphics&, const Rack_ButtonInfo*, int width, int height,
                                float opacity = 1.0f);
    /** Where a text is centred: in all of the field, or beside the arrow at its right when it would run under it. */
    static juce::Rectangle<int> FindTextArea (juce::Rectangle<int> field, int arrowRoom, const juce::Font&,
                                              const juce::String& text);

    void paint (juce::Graphics&) override;
    void resized() override;
    void enablementChanged() override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;

    //==================================================================================================================
    void getObjectProperties (juce::Component*, std::vector<ZTSrv_Property>&) override;
    int setObjectValue (juce::Component*, ZTSrv_Property, const Ntwk_SetCommand&, int flags) override;
    bool getIntValue (juce::Component*, ZTSrv_Property, int&) override;
    void getPropertyInfo (juce::Component*, ZTSrv_Property, juce::var&) override;

private:
    juce::String infoId = "Combo-Box";
    bool pressed = false;
};
