#include "import/ZTKRegFile.h"

#include "import/HReg.h"
#include "library/ZTK2Settings.h"
#include "library/ZTSettingsStore.h"

namespace
{
bool isOfServices (const std::string& name)
{
    return std::find (std::begin (ZTK2Settings::kServices), std::end (ZTK2Settings::kServices), name)
           != std::end (ZTK2Settings::kServices);
}

long importPlugInKey (void* import)
{
    return ImportRegHToX (0, "Software\\Zentara Audio\\Brannic Plugins", *static_cast<RegImport*> (import));
}
} // namespace

juce::Result ZTKRegFile::LoadRegFile (const juce::String& path, juce::StringArray& passedOver)
{
    RegImport import;
    if (ImportRegFile (path.toRawUTF8(), import) != 0)
        return juce::Result::fail (juce::String (import.problem));
    for (const auto& name : import.passedOver)
        passedOver.addIfNotAlreadyThere (juce::String (name));
    return juce::Result::ok();
}

int ImportRegFile (const char* path, RegImport& import)
{

    auto* tree = new CRegTree;
    const bool isLoaded = tree->Init (path, true, tree) == 0;
    tree->SetReadOnly (true);
    SetHRegTree (tree);
    const bool isImported = isLoaded && XRegChangeTogether (importPlugInKey, &import) == 0;
    SetHRegTree (nullptr);
    tree->Release();

    if (! isLoaded)
        import.problem = "It is no settings file (REGEDIT4), or larger than 1 MiB.";
    else if (! isImported && import.problem.empty())
        import.problem = "The settings can't hold keys that lie that deep, or can't be written.";
    return isImported ? 0 : 1;
}

long ImportRegHToX (int root, const char* path, RegImport& import)
{
    long long from = 0, to = 0;
    if (const auto result = HRegOpenKeyEx (0, path, 0, 0, &from); result != 0)
    {
        import.problem = "It has no settings of the plug-ins.";
        return result;
    }

    auto result = XRegCreateKeyEx (root, path, 0, nullptr, 0, 2, nullptr, &to, nullptr);
    if (result != 0)
        import.problem = "The key \"" + std::string (path) + "\" can't be stored.";
    char name[CRegTree::maxName + 1];
    char data[CRegTree::maxValue];

    for (unsigned int i = 0; result == 0; ++i)
    {
        unsigned int type = 0, length = sizeof (data);
        const auto found = HRegEnumValue (from, i, name, sizeof (name), nullptr, &type, data, &length);
        if (found == CRegTree::noMoreItems)
            break;
        if (found == 0 && isOfServices (name))
        {
            import.passedOver.push_back (name);
            continue;
        }
        result = found != 0 ? found : XRegSetValueEx (to, name, 0, type, data, length);
        if (result != 0)
            import.problem = "The value \"" + std::string (name) + "\" of the key \"" + path
                             + "\" can't be stored: settings hold no letters beyond ASCII.";
    }

    for (unsigned int i = 0; result == 0; ++i)
    {
        const auto found =
            HRegEnumKeyEx (from, i, name, sizeof (name), nullptr, nullptr, nullptr, nullptr, nullptr);
        if (found == CRegTree::noMoreItems)
            break;
        result =
            found != 0 ? found : ImportRegHToX (root, (std::string (path) + "\\" + name).c_str(), import);
    }

    HRegCloseKey (from);
    if (to != 0)
        XRegCloseKey (to);
    return result;
}
