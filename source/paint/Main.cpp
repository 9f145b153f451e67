/*
 * Runs the painting command that the first argument names and lets it write to the folder in the
 * second. A table ties each name to its function and to the help that is printed when no command
 * fits. The exit code is 0 for success, 1 for a failure and 2 for a wrong call.
 */
#include "paint/builtin/ZTBuiltIn.h"
#include "paint/builtin/ZTMenuIcons.h"
#include "paint/sheet/ZTContactSheet.h"
#include "paint/skin/ZTPlugInIcons.h"
#include "paint/skin/ZTSkin.h"
#include "paint/skin/ZTTypefaceFiles.h"

#include <iostream>

namespace
{
struct Command
{
    const char* name;
    const char* what;
    bool (*run) (const juce::File& folder);
};

constexpr Command commands[] = {
    { "support", "the skin and the typefaces that the programs read",
      [] (const juce::File& folder)
      {
          // The first failure ends the chain, and the folders after it are not written.
          return ZTTypefaceFiles::write (folder.getChildFile ("Fonts"))
                 && ZTSkin::write (folder.getChildFile ("LookAndFeel"))
                 && ZTPlugInIcons::write (folder.getChildFile ("Plug-In Icons"));
      } },
    { "built-in", "sources with the pictures that are compiled into the programs", ZTBuiltIn::write },
    { "icons", "the programs' icons for the desktop's menu", ZTMenuIcons::write },
    { "sheet", "everything in one look", ZTContactSheet::write },
};
} // namespace

/** Paints what the programs show, when they are built. */
int main (int count, char** arguments)
{
    for (const auto& command : commands)
        if (count == 3 && arguments[1] == std::string (command.name))
        {
            const auto folder = juce::String::fromUTF8 (arguments[2]);
            // When use() fails, the command doesn't run. A relative folder counts from the working
            // directory.
            return ZTTypefaceFiles::use()
                           && command.run (juce::File::getCurrentWorkingDirectory().getChildFile (folder))
                       ? 0
                       : 1;
        }

    for (const auto& command : commands)
        std::cerr << "zt-paint " << command.name << " FOLDER: " << command.what << "\n";
    return 2;
}
