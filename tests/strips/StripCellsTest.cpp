/*
 * Checks which sections a strip shows in each view, for inputs and for auxes. Each section has a
 * letter, and the letters of those shown are joined to a word that is compared with the table.
 */
#include "strips/Rack_ChannelStrip.h"

#include <gtest/gtest.h>

using Strip = Rack_ChannelStrip;

TEST (StripCells, FollowTheView)
{
    // P preamp, I inserts, R record, S sends, C a strip for each send, O output, M main part
    const char letters[] = { 'P', '-', 'I', '-', 'R', 'S', 'C', '-', 'O', 'M' };
    const struct
    {
        Strip::EShowMode mode;
        std::string input, aux;
    } cases[] = {
        { Strip::kShowNothingKnown, "OM", "M" },         { Strip::kShowOverview, "PISOM", "ISOM" },
        { Strip::kShowInputs, "POM", "ISOM" },           { Strip::kShowInserts, "IROM", "ISOM" },
        { Strip::kShowAuxSendsWithMain, "COM", "ISOM" }, { Strip::kShowCueSendsWithMain, "COM", "COM" },
        { Strip::kShowAuxSends, "C", "ISOM" },           { Strip::kShowCueSends, "CO", "C" },
        { Strip::kShowAllSendsWithMain, "SM", "ISOM" },  { Strip::kShowNoSends, "M", "M" }
    };

    for (const auto& c : cases)
    {
        std::string input, aux;
        // The letters are indexed by the section's own value, so they must stay in the order of
        // the enumerators. A dash stands for a section that none of these views shows: if one did,
        // the dash would turn up in the word and fail the comparison.
        for (int section = Strip::kShowPreampOverview; section <= Strip::kShowMainStrip; ++section)
        {
            if (Strip::ShowSectionForInput (static_cast<Strip::EShowSection> (section), c.mode))
                input += letters[section];
            if (Strip::ShowSectionForAux (static_cast<Strip::EShowSection> (section), c.mode))
                aux += letters[section];
        }
        EXPECT_EQ (input, c.input) << c.mode;
        EXPECT_EQ (aux, c.aux) << c.mode;
    }
}
