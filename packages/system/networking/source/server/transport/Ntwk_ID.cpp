#include "server/transport/Ntwk_ID.h"

#include "platform/app/ZTSettingsFile.h"
#include "server/transport/Ntwk_Utils.h"

juce::String Ntwk_ID::sID;

void Ntwk_ID::intialize()
{
    constexpr auto cKey = "networkID";
    ZTSettingsFile file (Ntwk_Utils::getPropertiesFile ("ZT Network ID"));

    // an identity that could not be saved still holds for this run
    sID = file.getValue (cKey, sID);

    if (sID.isNotEmpty())
        return;

    sID = juce::Uuid().toString();
    file.setValue (cKey, sID);
    file.save();
}
