#pragma once

#include "widgets/Rack_TextButton.h"

class Rack_FontInfo;

/** A caption, translated and set in a font of the skin. It takes no clicks. */
class Rack_StaticText : public Rack_TextButton
{
public:
    /** The height, when it isn't 0, counts only as long as there is no font record. */
    explicit Rack_StaticText (const juce::String& text, float fontHeight = 0.0f);

    void SetFontInfoID (const juce::String&);
    /** Null for a record that the skin doesn't have. */
    Rack_FontInfo* GetFontInfo() const;

protected:
    void PaintText (juce::Graphics&, int x, int y, int width, int height) override;

private:
    const float fontHeight;
    juce::String fontId;
    mutable Rack_FontInfo* fontInfo = nullptr;
};
