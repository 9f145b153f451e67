#include "paint/ZTTypefaces.h"

#include <gtest/gtest.h>

/** The toolkit ends the program, and with it a recording, that makes a font of a missing typeface. */
TEST (Typefaces, AnyLettersWillDoWhereTheirFilesAreMissing)
{
    ::setenv ("ZTK_INSTALL_SUPPORT", "/nowhere", 1);
    for (const auto& font : { ZTTypefaces::bold (12), ZTTypefaces::regular (12) })
        EXPECT_GT (font.getStringWidthFloat ("Gain"), 0);
}
