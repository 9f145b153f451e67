#include "server/transport/Ntwk_ID.h"

#include "server/transport/Ntwk_Utils.h"

juce::String Ntwk_ID::sID;

void Ntwk_ID::intialize()
{
    constexpr auto cKey = "networkID";
    juce::PropertiesFile file (Ntwk_Utils::getPropertiesFile ("ZT Network ID"),
                               Ntwk_Utils::getPropertiesFileOptions());

    sID = file.getValue (cKey);

    if (sID.isNotEmpty())
        return;

    sID = juce::Uuid().toString();
    file.setValue (cKey, sID);
    file.save();
}
