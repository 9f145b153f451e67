/*
 * Remembers what was not loaded, keeps the settings that a plug-in had to go without, and asks the
 * user once whether to try again. Each report goes through tell(), which starts a timer; when that
 * runs out, the values of the plug-ins concerned are recorded and the new reports are put into a
 * single question. findSettings() later compares against those values to see whether the kept
 * settings still count.
 */
#include "engine/services/PassedOverPlugIns.h"

#include "engine/session/QuestionForLater.h"

namespace
{
std::vector<float> valuesOf (const ZTPlugInInstance& plugIn)
{
    std::vector<float> values;
    for (const auto* parameter : plugIn.getParameters())
        values.push_back (parameter->getValue());
    return values;
}
} // namespace

void PassedOverPlugIns::addAll()
{
    isAll = true;
    tell ("all");
}

void PassedOverPlugIns::add (const juce::String& plugInName) { tell (plugInName); }

void PassedOverPlugIns::add (const ZTPlugInInstance& plugIn, const juce::MemoryBlock& settings)
{
    // The values stay empty until the timer fills them in, and until then findSettings() answers
    // with the kept settings.
    withoutTheirs[plugIn.GetNumber()] = { settings, {} };
    tell (plugIn.getName() + ", with settings of this mix");
}

void PassedOverPlugIns::forgetAll()
{
    withoutTheirs.clear();
    told.clear();
    isAll = false;
}

const juce::MemoryBlock* PassedOverPlugIns::findSettings (const ZTPlugInInstance& plugIn)
{
    const auto found = withoutTheirs.find (plugIn.GetNumber());
    if (found == withoutTheirs.end())
        return nullptr;
    const auto& [wanted, had] = found->second;
    const auto has = valuesOf (plugIn);
    // A different value alone is not enough: the parameter must also have been set. One such
    // parameter makes the plug-in's present state count instead.
    for (size_t i = 0; i < had.size(); ++i)
        if (had[i] != has[i] && plugIn.HasBeenSet (int (i)))
            return nullptr;
    return &wanted;
}

/** Once each time the program runs: a band calls up the same song every evening. */
void PassedOverPlugIns::tell (const juce::String& what)
{
    constexpr int untilLoadedMs = 500;
    if (told.addIfNotAlreadyThere (what))
        toTell.add (what);
    // Each report starts the wait afresh, so a mix that loads with several of them leads to one
    // question. It runs for repeated reports too, since their values still have to be recorded.
    startTimer (untilLoadedMs);
}

void PassedOverPlugIns::timerCallback()
{
    stopTimer();
    // Values once recorded are kept, as a later report must not move the point of comparison.
    // Instances that are gone by now are left out.
    for (auto& [number, settings] : withoutTheirs)
        if (const auto* plugIn = ZTPlugInInstance::FromNumber (number);
            plugIn != nullptr && settings.had.empty())
            settings.had = valuesOf (*plugIn);
    if (! toTell.isEmpty())
        ask();
}

void PassedOverPlugIns::ask()
{
    ZTQuestion question;
    question.title = "Vidurev";
    question.text = isAll
                        ? "The mixer ended twice while it started, and has loaded no plug-ins this time."
                        : "The mixer ended twice while it loaded this plug-in, which it now passes over:\n\n"
                              + toTell.joinIntoString ("\n");
    question.text << "\n\nAll inserts stay in the mix, with their settings. Do you want to try again?";
    question.buttons = { "Try Again", "Not Now" };
    question.defaultButton = question.escapeButton = 1;
    toTell.clear();
    QuestionForLater::ask (question,
                           [again = tryAgain] (int answer)
                           {
                               constexpr int yes = 0;
                               if (answer == yes)
                                   again();
                           });
}
