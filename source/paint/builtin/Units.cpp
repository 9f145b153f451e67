#include "paint/builtin/ZTBuiltIn.h"
#include "paint/ZTDevices.h"

using namespace ZTPaint;
using ZTPalette::colour;

namespace
{
/** A circuit board with its bracket and one chip for each DSP. */
void paintCard (juce::Graphics& g, Area area, int chips)
{
    const auto board = area.withTrimmedLeft (6).withTrimmedBottom (6);
    plate (g, board, ZTPalette::mixed (colour (ZTRole::strip), colour (ZTRole::signal), 0.45f), wellCorner,
           Height::raised);
    g.setColour (ZTPalette::asLight (ZTRole::engaged));
    for (float x = board.getX() + 10; x < board.getCentreX() + 8; x += 3)
        g.fillRect (x, board.getBottom(), 2.0f, 4.0f);
    plate (g, { area.getX() + 1, area.getY() + 1, 5, area.getHeight() - 4 }, colour (ZTRole::text), 1,
           Height::raised);

    const int rows = chips > 4 ? 2 : 1, columns = (chips + rows - 1) / rows;
    const float size = rows == 2 ? 12.0f : 15.0f,
                step = (board.getWidth() - 10) / (float) juce::jmax (3, columns);
    for (int i = 0; i < chips; ++i)
    {
        const juce::Point<float> middle (board.getX() + 5 + step * ((float) (i % columns) + 0.5f),
                                         board.getY()
                                             + board.getHeight()
                                                   * (rows == 1          ? 0.5f
                                                      : i / columns == 0 ? 0.28f
                                                                         : 0.72f));
        plate (g, Area (size, size).withCentre (middle), colour (ZTRole::readout), 1, Height::level);
        g.setColour (colour (ZTRole::away));
        g.drawRect (Area (size - 4, size - 4).withCentre (middle), 1);
    }
}

void paintLaptopCard (juce::Graphics& g, Area area)
{
    const auto body = area.withSizeKeepingCentre (74, 32);
    plate (g, body, colour (ZTRole::text), keyCorner, Height::raised);
    plate (g, body.reduced (8, 6), colour (ZTRole::readout), wellCorner, Height::level);
    lettering (g, body, "ZTK-2", 12, colour (ZTRole::value));
}

void paintBox (juce::Graphics& g, Area area, int lights)
{
    const auto body = area.withSizeKeepingCentre (96, 26);
    plate (g, body, colour (ZTRole::key), keyCorner, Height::raised);
    lettering (g, body.withTrimmedLeft (8), "ZT", 12, colour (ZTRole::value), juce::Justification::left);
    for (int i = 0; i < lights; ++i)
    {
        g.setColour (i < lights / 2 ? ZTPalette::asLight (ZTRole::signal) : colour (ZTRole::readout));
        g.fillRoundedRectangle (body.getRight() - 8 - 6 * (float) (lights - i), body.getCentreY() - 5, 4, 10,
                                1);
    }
}
} // namespace

ZTBuiltIn::Files ZTBuiltIn::units()
{
    Files files;
    for (const auto& unit : ztDeviceDrawings)
    {
        const float width = 100, height = unit.build == ZTDeviceDrawing::rack   ? 26
                                          : unit.build == ZTDeviceDrawing::card ? 46
                                                                                : 42;
        addForAllScreens (files, juce::String ("unit_") + unit.picture, width, height,
                          [&] (ZTCanvas& c)
                          {
                              const auto area = c.area.reduced (2);
                              switch (unit.build)
                              {
                                  case ZTDeviceDrawing::card:
                                      return paintCard (c.g, area, unit.parts);
                                  case ZTDeviceDrawing::laptopCard:
                                      return paintLaptopCard (c.g, area);
                                  case ZTDeviceDrawing::box:
                                      return paintBox (c.g, area, unit.parts);
                                  case ZTDeviceDrawing::rack:
                                      return device (c.g, area, false, unit.parts, unit.black);
                                  case ZTDeviceDrawing::desk:
                                      return device (c.g, area, true, unit.parts, unit.black);
                              }
                          });
    }
    return files;
}
