/*
 * Passes each drawing call to the matching program of the renderer that belongs to the current
 * OpenGL context. A Card, made anew for each call, finds that renderer and its programs, and a
 * missing program is what sends most of the methods to the base class instead. Images and
 * nine-slice images may also be gathered in numbered batches, which stay unseen until
 * FlushPendingBatchOperations draws them.
 */
#include "paint/Rack_OpenGLPainter.h"

#include "paint/Rack_OpenGLComponent.h"
#include "paint/Rack_OpenGLRenderer.h"

namespace
{
constexpr unsigned lastBatch = 7;

/** The card that draws a context, and its programs: none on any other context. */
struct Card
{
    // The members are set in the order of their declaration, and each needs the one before. The
    // methods use the context only after finding a program, which relies on there being no
    // renderer for a null context.
    explicit Card (juce::Graphics& g)
        : context (ZTGraphics::isOpenGL (g) ? juce::OpenGLContext::getCurrentContext() : nullptr),
          renderer (Rack_OpenGLComponent::GetCurrentRenderer (context)),
          programs (renderer != nullptr ? renderer->programs : none)
    {
    }

    // Static, because programs is a reference and needs something to refer to when there is no
    // renderer.
    static inline const Rack_OpenGLRenderer::Programs none;

    juce::OpenGLContext* const context;
    const Rack_OpenGLRenderer* const renderer;
    const Rack_OpenGLRenderer::Programs& programs;
};

/** Only what is painted into a kept picture is flushed later. */
unsigned batchFor (unsigned wanted)
{
    // Batches above 7 would never be reached by the flush, so they are drawn at once, which is
    // what 0 stands for. While a frame is open, 3 stays 3 and 9 becomes 0.
    return wanted > lastBatch || Rack_OpenGLUtils::sFrames().empty() ? 0 : wanted;
}
} // namespace

bool Rack_OpenGLPainter::FlushPendingBatchOperations (juce::Graphics& g)
{
    const Card card (g);
    bool drawn = false;
    // Lower batches are drawn first and so end up beneath higher ones. Within a batch, nine-slice
    // images come after plain ones and cover them, whatever the order of the calls was.
    for (unsigned batch = 1; batch <= lastBatch; ++batch)
    {
        // The |= makes the call in any case; a || would skip it as soon as something had been
        // drawn.
        if (card.programs.image != nullptr)
            drawn |= card.programs.image->FlushBatchImagesUpToID (g, *card.context, batch);
        if (card.programs.nineSlice != nullptr)
            drawn |= card.programs.nineSlice->FlushBatchImagesUpToID (g, *card.context, batch);
    }
    return drawn;
}

void Rack_OpenGLPainter::DrawLineSegments (juce::Graphics& g, const std::vector<juce::Point<float>>& points,
                                           float thickness)
{
    // The card lives until the end of the else branch. An empty list goes to the base class, so
    // the programs always get at least one point.
    if (const Card card (g); card.programs.lineSegments != nullptr && ! points.empty())
        card.programs.lineSegments->DrawLineSegments (g, *card.context, points, thickness);
    else
        Rack_Painter::DrawLineSegments (g, points, thickness);
}

void Rack_OpenGLPainter::DrawLine (juce::Graphics& g, juce::Rectangle<int> clip,
                                   const std::vector<juce::Point<float>>& points, float thickness)
{
    if (const Card card (g); card.programs.line != nullptr && ! points.empty())
        card.programs.line->DrawLine (g, clip, *card.context, points, thickness);
    else
        Rack_Painter::DrawLine (g, clip, points, thickness);
}

void Rack_OpenGLPainter::DrawPoints (juce::Graphics& g, juce::Rectangle<int> clip,
                                     const std::vector<juce::Point<float>>& points, float size)
{
    // The clip matters only to the software branch; the program takes none.
    if (const Card card (g); card.programs.points != nullptr && ! points.empty())
        card.programs.points->DrawPoints (g, *card.context, points, size);
    else
        Rack_Painter::DrawPoints (g, clip, points, size);
}

void Rack_OpenGLPainter::DrawOverview (juce::Graphics& g, const overviews_t& overview)
{
    // There is no software branch here: without the program nothing is drawn.
    if (const Card card (g); card.programs.overview != nullptr && overview.numValues > 0)
        card.programs.overview->DrawOverview (g, *card.context, overview);
}

void Rack_OpenGLPainter::DrawImage (juce::Graphics& g, juce::Rectangle<int> clip, const std::string& name,
                                    const juce::Image& image, int x, int y, int width, int height,
                                    int sourceX, int sourceY, int sourceWidth, int sourceHeight, float alpha,
                                    bool fillAlphaWithCurrentColour, unsigned batch)
{
    // Only the program gets the batch from batchFor; the base class gets the number as the caller
    // gave it.
    if (const Card card (g); card.programs.image != nullptr)
        card.programs.image->DrawImage (g, clip, *card.context, name, image, { x, y, width, height },
                                        { sourceX, sourceY, sourceWidth, sourceHeight }, alpha,
                                        fillAlphaWithCurrentColour, batchFor (batch));
    else
        Rack_Painter::DrawImage (g, clip, name, image, x, y, width, height, sourceX, sourceY, sourceWidth,
                                 sourceHeight, alpha, fillAlphaWithCurrentColour, batch);
}

void Rack_OpenGLPainter::Draw9SliceImage (juce::Graphics& g, const std::string& name, juce::Image& image,
                                          int x, int y, int width, int height, bool halfScale, float alpha,
                                          juce::BorderSize<int>* borders, bool fillAlphaWithCurrentColour,
                                          unsigned batch)
{
    // The caller gives no clip here, so the bounds of the context's own clip stand in for it.
    if (const Card card (g); card.programs.nineSlice != nullptr)
        card.programs.nineSlice->Draw9SliceImage (g, g.getClipBounds(), *card.context, name, image,
                                                  { x, y, width, height }, halfScale, alpha, borders,
                                                  fillAlphaWithCurrentColour, batchFor (batch));
    else
        Rack_Painter::Draw9SliceImage (g, name, image, x, y, width, height, halfScale, alpha, borders,
                                       fillAlphaWithCurrentColour, batch);
}

void Rack_OpenGLPainter::DrawVLineSegments (juce::Graphics& g, const std::vector<float>& x, float top,
                                            float height, const juce::uint32* colours)
{
    // Like DrawOverview, this draws nothing when the program is missing. The colours are passed on
    // as a bare pointer, without a count.
    if (const Card card (g); card.programs.vLineSegments != nullptr)
        card.programs.vLineSegments->DrawVLineSegments (g, *card.context, x, top, height, colours);
}
