#pragma once

#include "ZTToolkit.h"

/** Stands before the toolkit's OpenGL context, hands everything on, and remembers what programs of our own have to know:
    where the component lies and what it fills with.
*/
class ZTGraphicsContext : public juce::LowLevelGraphicsContext
{
public:
    /** The transform is the one that the context has already. */
    ZTGraphicsContext (juce::LowLevelGraphicsContext& toolkits, const juce::AffineTransform&);

    juce::LowLevelGraphicsContext& getToolkitsContext() const { return context; }
    const juce::AffineTransform& getTransform() const { return states.back().transform; }
    const juce::FillType& getFill() const { return states.back().fill; }

    /** What is painted into a layer lands somewhere else first. */
    bool isInLayer() const { return states.back().layers > 0; }

    //==================================================================================================================
    bool isVectorDevice() const override { return context.isVectorDevice(); }
    void setOrigin (juce::Point<int>) override;
    void addTransform (const juce::AffineTransform&) override;
    float getPhysicalPixelScaleFactor() override { return context.getPhysicalPixelScaleFactor(); }

    bool clipToRectangle (const juce::Rectangle<int>& r) override { return context.clipToRectangle (r); }
    bool clipToRectangleList (const juce::RectangleList<int>& r) override
    {
        return context.clipToRectangleList (r);
    }
    void excludeClipRectangle (const juce::Rectangle<int>& r) override { context.excludeClipRectangle (r); }
    void clipToPath (const juce::Path& p, const juce::AffineTransform& t) override
    {
        context.clipToPath (p, t);
    }
    void clipToImageAlpha (const juce::Image& i, const juce::AffineTransform& t) override
    {
        context.clipToImageAlpha (i, t);
    }
    bool clipRegionIntersects (const juce::Rectangle<int>& r) override
    {
        return context.clipRegionIntersects (r);
    }
    juce::Rectangle<int> getClipBounds() const override { return context.getClipBounds(); }
    bool isClipEmpty() const override { return context.isClipEmpty(); }

    void saveState() override;
    void restoreState() override;
    void beginTransparencyLayer (float opacity) override;
    void endTransparencyLayer() override;

    void setFill (const juce::FillType&) override;
    void setOpacity (float) override;
    void setInterpolationQuality (juce::Graphics::ResamplingQuality q) override
    {
        context.setInterpolationQuality (q);
    }

    void fillAll() override { context.fillAll(); }
    void fillRect (const juce::Rectangle<int>& r, bool replace) override { context.fillRect (r, replace); }
    void fillRect (const juce::Rectangle<float>& r) override { context.fillRect (r); }
    void fillRectList (const juce::RectangleList<float>& r) override { context.fillRectList (r); }
    void fillPath (const juce::Path& p, const juce::AffineTransform& t) override { context.fillPath (p, t); }
    void drawImage (const juce::Image& i, const juce::AffineTransform& t) override
    {
        context.drawImage (i, t);
    }
    void drawLine (const juce::Line<float>& l) override { context.drawLine (l); }

    void setFont (const juce::Font& f) override { context.setFont (f); }
    const juce::Font& getFont() override { return context.getFont(); }
    void drawGlyph (int glyph, const juce::AffineTransform& t) override { context.drawGlyph (glyph, t); }
    bool drawTextLayout (const juce::AttributedString& s, const juce::Rectangle<float>& r) override
    {
        return context.drawTextLayout (s, r);
    }

private:
    struct State
    {
        juce::AffineTransform transform;
        juce::FillType fill;
        int layers = 0;
    };

    juce::LowLevelGraphicsContext& context;
    std::vector<State> states;
};

/** What the painter asks of the context that it draws on. */
namespace ZTGraphics
{
/** True where programs of our own may draw: directly into the frame of a window. */
bool isOpenGL (juce::Graphics&);

/** Only for a context that isOpenGL(). */
const juce::AffineTransform& getTransform (juce::Graphics&);
const juce::FillType& getFill (juce::Graphics&);

/** Has the toolkit draw what it has queued, and forget which program is current. */
void flush (juce::Graphics&);
} // namespace ZTGraphics
