#include "platform/app/ZTOutside.h"

#include "platform/app/ZTDialogs.h"
#include "platform/ZTPrograms.h"

void ZTOutside::open (const juce::String& pageOrFile)
{
    const auto tell = [pageOrFile]
    { ZTDialogs::tell ("Can't Be Opened Here", "No program on this computer opens\n" + pageOrFile); };

    if (! ZTPrograms::openOutside (pageOrFile.toStdString(),
                                   [tell] { juce::MessageManager::callAsync (tell); }))
        tell();
}
