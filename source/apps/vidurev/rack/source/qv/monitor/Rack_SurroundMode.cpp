/*
 * Keeps one fixed table of layouts and picks the row that fits the mode of the mixer's first unit.
 * A row's index is the number that SurroundModeNameToEnum gives for its mode, so the order of the
 * rows is part of the contract. STEREO has to stay first: it is the fallback, and isStereo()
 * compares addresses with it. Callers get references into the table, which lives as long as the
 * program; a copy of the stereo row would no longer count as stereo.
 */
#include "monitor/Rack_SurroundMode.h"

// Which of these a meter uses depends on its place in the row and not on its channel: the first
// takes the left one, the last the right one, those between them the center one. So R has the
// center record in 2.1, but the right one in LCR. STEREO does without all three.
static const char* const leftMeter = "Monitor-Meter-Left";
static const char* const centerMeter = "Monitor-Meter-Center";
static const char* const rightMeter = "Monitor-Meter-Right";

// Meters and speakers name their entry, so they can stand in any order, but a trim's entry is its
// index in the list. In 5.1 the meters run L, C, R, Ls, Rs, LFE with the entries 0, 2, 1, 4, 5, 3,
// while the trims have to stand as L, R, C, LFE, Ls, Rs for 0 to 5.
const std::vector<Rack_SurroundMode>& Rack_SurroundMode::all()
{
    // clang-format off
    static const std::vector<Rack_SurroundMode> modes = {
        { "STEREO",
          { { kL, 0, "Monitor-Meter", 0, 0 }, { kR, 1, "Monitor-Meter", 0, 0 } },
          true, 0, 16, -4, 0, kLetters,
          { { kTopLeft, 0 }, { kTopRight, 1 } },
          { { "L", 0, 0 }, { "R", 4, 0 } } },
        { "2.1",
          { { kL, 0, leftMeter, 0, 0 }, { kR, 1, centerMeter, -2, 0 }, { kLFE, 2, rightMeter, -1, 0 } },
          false, 26, 0, -25, 0, kName,
          { { kTopLeft, 0 }, { kTopRight, 1 }, { kSubwoofer, 2 } },
          { { "L", 0, 0 }, { "R", 4, 0 }, { "SUB", 2, 1 } } },
        { "LCR",
          { { kL, 0, leftMeter, 0, -3 }, { kC, 2, centerMeter, -2, -5 }, { kR, 1, rightMeter, -1, -5 } },
          false, 26, 0, -25, 0, kLetters,
          { { kTopLeft, 0 }, { kTopRight, 1 }, { kTopCenter, 2 } },
          { { "L", 0, 0 }, { "R", 4, 0 }, { "C", 2, 0 } } },
        { "LCRS",
          { { kL, 0, leftMeter, -3, -3 }, { kC, 2, centerMeter, -5, -6 }, { kR, 1, centerMeter, -5, -6 }, { kS, 3, rightMeter, -4, -5 } },
          false, 25, 0, -25, 0, kLetters,
          { { kTopLeft, 0 }, { kTopRight, 1 }, { kTopCenter, 2 }, { kBottomCenter, 3 } },
          { { "L", 0, 0 }, { "R", 4, 0 }, { "C", 2, 0 }, { "S", 2, 2 } } },
        { "QUAD",
          { { kL, 0, leftMeter, -3, 0 }, { kR, 1, centerMeter, -5, 0 }, { kLs, 2, centerMeter, -5, 0 }, { kRs, 3, rightMeter, -4, 0 } },
          false, 25, 0, -25, 0, kNameInMiddle,
          { { kTopLeft, 0 }, { kTopRight, 1 }, { kBottomLeft, 2 }, { kBottomRight, 3 } },
          { { "L", 0, 0 }, { "R", 4, 0 }, { "Ls", 0, 2 }, { "Rs", 4, 2 } } },
        { "5.1",
          { { kL, 0, leftMeter, 8, 0 }, { kC, 2, centerMeter, 6, 0 }, { kR, 1, centerMeter, 6, 0 }, { kLs, 4, centerMeter, 6, 0 },
            { kRs, 5, centerMeter, 6, 0 }, { kLFE, 3, rightMeter, 8, 0 } },
          true, 1, 1, -26, 0, kName,
          { { kTopLeft, 0 }, { kTopRight, 1 }, { kTopCenter, 2 }, { kSubwoofer, 3 },
            { kBottomLeft, 4 }, { kBottomRight, 5 } },
          { { "L", 0, 0 }, { "R", 4, 0 }, { "C", 2, 0 }, { "LFE", 2, 1 }, { "Ls", 0, 1 },
            { "Rs", 4, 1 } } },
        { "6.1",
          { { kL, 0, leftMeter, 8, 0 }, { kC, 2, centerMeter, 5, 0 }, { kR, 1, centerMeter, 5, 0 }, { kLs, 4, centerMeter, 5, 0 },
            { kCs, 6, centerMeter, 5, 0 }, { kRs, 5, centerMeter, 5, 0 }, { kLFE, 3, rightMeter, 7, 0 } },
          true, 0, 1, -25, 0, kName,
          { { kTopLeft, 0 }, { kTopRight, 1 }, { kTopCenter, 2 }, { kBottomLeft, 4 },
            { kBottomCenter, 6 }, { kBottomRight, 5 }, { kSubwoofer, 3 } },
          { { "L", 0, 0 }, { "R", 4, 0 }, { "C", 2, 0 }, { "LFE", 2, 1 }, { "Ls", 0, 1 },
            { "Rs", 4, 1 }, { "Cs", 2, 2 } } },
        // The side speakers are shown by the meters of the surround ones.
        { "7.1",
          { { kL, 0, leftMeter, 8, 0 }, { kC, 2, centerMeter, 5, 0 }, { kR, 1, centerMeter, 5, 0 }, { kLsr, 4, centerMeter, 5, 0 },
            { kRsr, 5, centerMeter, 5, 0 }, { kLs, 6, centerMeter, 5, 0 }, { kRs, 7, centerMeter, 5, 0 }, { kLFE, 3, rightMeter, 7, 0 } },
          true, 0, 1, -24, -2, kName,
          { { kTopLeft, 0 }, { kTopRight, 1 }, { kTopCenter, 2 }, { kBottomLeft, 4 },
            { kBottomRight, 5 }, { kMiddleLeft, 6 }, { kMiddleRight, 7 }, { kSubwoofer, 3 } },
          { { "L", 0, 0 }, { "R", 4, 0 }, { "C", 2, 0 }, { "LFE", 2, 1 }, { "Lsr", 0, 2 },
            { "Rsr", 4, 2 }, { "Lss", 0, 1 }, { "Rss", 4, 1 } } },
    };
    // clang-format on
    return modes;
}

const Rack_SurroundMode& Rack_SurroundMode::current (MxClnt_Mixer& mixer)
{
    // The mode is asked for by name and turned into an index; a unit without such modes is not
    // asked at all and gets 0.
    const int mode = mixer.SupportsSurroundMonitorMode (0)
                         ? mixer.SurroundModeNameToEnum (mixer.GetSurroundMonitorMode (0))
                         : 0;
    // The range check keeps an unexpected number from reading outside of the table: 5 gives "5.1",
    // while -1 and 8 both give row 0.
    return all()[juce::isPositiveAndBelow (mode, (int) all().size()) ? size_t (mode) : 0];
}
