#include "import/ZTKRegFile.h"

#include "import/HReg.h"
#include "library/ZTSettingsStore.h"

juce::Result ZTKRegFile::LoadRegFile (const juce::String& path)
{
    std::string problem;
    return ImportRegFile (path.toRawUTF8(), problem) == 0 ? juce::Result::ok()
                                                          : juce::Result::fail (juce::String (problem));
}

int ImportRegFile (const char* path, std::string& problem)
{
    struct Import
    {
        std::string& problem;

        static long run (void* import)
        {
            return ImportRegHToX (0, "Software\\Zentara Audio\\Brannic Plugins",
                                  static_cast<Import*> (import)->problem);
        }
    } import{ problem };

    auto* tree = new CRegTree;
    const bool isLoaded = tree->Init (path, true, tree) == 0;
    tree->SetReadOnly (true);
    SetHRegTree (tree);
    const bool isImported = isLoaded && XRegChangeTogether (Import::run, &import) == 0;
    SetHRegTree (nullptr);
    tree->Release();

    if (! isLoaded)
        problem = "It is no settings file (REGEDIT4), or larger than 1 MiB.";
    else if (! isImported && problem.empty())
        problem = "The settings can't hold keys that lie that deep, or can't be written.";
    return isImported ? 0 : 1;
}

long ImportRegHToX (int root, const char* path, std::string& problem)
{
    long long from = 0, to = 0;
    if (const auto result = HRegOpenKeyEx (0, path, 0, 0, &from); result != 0)
    {
        problem = "It has no settings of the plug-ins.";
        return result;
    }

    auto result = XRegCreateKeyEx (root, path, 0, nullptr, 0, 2, nullptr, &to, nullptr);
    if (result != 0)
        problem = "The key \"" + std::string (path) + "\" can't be stored.";
    char name[CRegTree::maxName + 1];
    char data[CRegTree::maxValue];

    for (unsigned int i = 0; result == 0; ++i)
    {
        unsigned int type = 0, length = sizeof (data);
        const auto found = HRegEnumValue (from, i, name, sizeof (name), nullptr, &type, data, &length);
        if (found == CRegTree::noMoreItems)
            break;
        result = found != 0 ? found : XRegSetValueEx (to, name, 0, type, data, length);
        if (result != 0)
            problem = "The value \"" + std::string (name) + "\" of the key \"" + path
                      + "\" can't be stored: settings hold no letters beyond ASCII.";
    }

    for (unsigned int i = 0; result == 0; ++i)
    {
        const auto found =
            HRegEnumKeyEx (from, i, name, sizeof (name), nullptr, nullptr, nullptr, nullptr, nullptr);
        if (found == CRegTree::noMoreItems)
            break;
        result =
            found != 0 ? found : ImportRegHToX (root, (std::string (path) + "\\" + name).c_str(), problem);
    }

    HRegCloseKey (from);
    if (to != 0)
        XRegCloseKey (to);
    return result;
}
