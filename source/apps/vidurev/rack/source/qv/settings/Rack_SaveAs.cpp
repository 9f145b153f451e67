/*
 * Touches the list only after the name dialog was confirmed, so a cancel leaves both the list and
 * folderIndex as they were.
 */
#include "settings/Rack_SaveAs.h"

#include "client/MxClnt_FileList.h"
#include "settings/FileName.h"
#include "shared/ZTSnapshotUtils.h"
#include "widgets/Rack_GetStringDialog.h"

bool Rack_SaveAs::newFolder (juce::Component* source, MxClnt_FileList& list, int& folderIndex,
                             bool isNumbered)
{
    juce::String name = "Untitled";
    if (! Rack_GetStringDialog::get (source, "NEW FOLDER", "NAME", name, canBeFileName))
        return false;

    if (isNumbered)
        name = ZTSnapshotUtils::createIndexedString (list.getNextFolderIndex(), name);
    list.newFolder (name);
    // Searched under the final name, number included, as that was added.
    return list.getFolderIndex (name, folderIndex);
}
