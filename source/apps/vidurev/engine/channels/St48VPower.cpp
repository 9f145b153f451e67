#include "engine/channels/St48VPower.h"

#include "engine/channels/CMxInput.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/Mixers.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/SessionMixers.h"
#include "engine/root/SessionTree.h"
#include "engine/root/UnitArrivals.h"
#include "engine/session/EngineQuestions.h"
#include "engine/session/SessionFileManager.h"
#include "server/tree/ZTSrv_Client.h"
#include "vocabulary/HardwareIds.h"

#include <set>

using namespace DMixer;

St48VPower* St48VPower::s48VPower = nullptr;

namespace
{
using Inputs = std::vector<std::uint32_t>; ///< by object identifier

/** By unit and socket: all else moves. */
std::set<std::pair<std::uint64_t, int>> given;

struct Question
{
    std::uint32_t input;
    St48VPower::Reason reason;
    bool isOfPair;
    int session = GetSessionNumber();
    std::weak_ptr<ZTSrv_Client> client = ZTSrv_Client::current();
    bool isOfSomebodyElse = EngineQuestions::isOfSomebodyElse(); ///< also when he has gone
};

constexpr auto inSession =
    " currently has +48v disabled, but +48v is enabled for this channel in the session you are "
    "loading. Do you want to enable +48v for this channel?";
constexpr auto ofOtherUnit =
    " currently has +48v disabled, but +48v was enabled for this channel in the mix that its "
    "interface has taken over. Do you want to enable +48v for this channel?";

constexpr auto unansweredAttribute = "unanswered";

/** However many units come and sessions are loaded, there is one question at a time. It waits until it is answered, so one that
    has gone with its unit keeps its place. */
std::vector<Question> waiting;
bool isAsking = false;

std::vector<CMxInput*> inTreeOrder (const Inputs& requested)
{
    std::vector<CMxInput*> ordered;
    for (auto* mixer : Mixers::all())
        for (auto* input : TypedChildren<CMxInput> (*mixer, kInput))
            if (std::find (requested.begin(), requested.end(), input->GetObjectID()) != requested.end())
                ordered.push_back (input);
    return ordered;
}

/** Null when there is nothing to ask any more. The answer for the left channel of a pair holds for both, so it is none
    when the two have been linked or taken apart meanwhile. */
CMxInput* findInput (const Question& question)
{
    auto* input = dynamic_cast<CMxInput*> (FindObject (question.input));
    const bool canAsk = question.session == GetSessionNumber() && input != nullptr && input->SupportsPreamp()
                        && ! input->IsLinkedRightChannel() && input->IsStereo() == question.isOfPair
                        && input->GetBool (kProp48VEnable) == 0;
    return canAsk ? input : nullptr;
}

/** With whose it is while there are several units: their inputs have the same names. */
juce::String nameOf (CMxInput& input)
{
    auto* unit = input.ParentOfType (kMixer);
    const bool isAlone = unit == nullptr || Mixers::all().size() < 2;
    return input.GetChannelName (input.IsStereo())
           + (isAlone ? juce::String() : " of " + unit->GetString (kPropDeviceName));
}

/** Also when the mixer has never had a unit. */
bool isThere (CMxInput& input)
{
    constexpr int realUnit = 2;
    auto* mixer = input.ParentOfType (kMixer);
    return mixer != nullptr
           && (mixer->GetBool (kPropDeviceOnline) != 0 || TypeOfDeviceHwID (input.GetUnit()) != realUnit);
}

bool canBeAsked (Question& question)
{
    auto* input = findInput (question);
    const bool can = input != nullptr && isThere (*input);
    // Whoever has loaded the session does something else when the unit is back.
    question.isOfSomebodyElse = question.isOfSomebodyElse || ! can;
    return can;
}

/** Or a mixer that is ended right afterwards would start with it on, and somebody else's microphone may hang there by then. */
void keepThatItIsOff()
{
    if (auto* sessions = getSessionFileManager())
        sessions->StateIsUrgent();
}

void askNext()
{
    const auto next = isAsking || ! ZTDialogs::canAsk()
                          ? waiting.end()
                          : std::find_if (waiting.begin(), waiting.end(), canBeAsked);
    if (next == waiting.end())
        return;

    const auto question = *next;
    ZTQuestion shown;
    shown.title = "+48V Enabled In Session";
    shown.buttons = { "OK", "Cancel" };
    shown.isAnswerKept = true;
    shown.isOfSomebodyElse = question.isOfSomebodyElse;

    // What hangs there by now may be something else than what was asked for, and somebody may have answered elsewhere.
    const auto isSame = [question] (const Question& other)
    { return other.input == question.input && other.reason == question.reason; };
    const auto findAsked = [question, isSame, unit = findInput (question)->GetUnit()]
    {
        auto* present = findInput (question);
        return present != nullptr && present->GetUnit() == unit && isThere (*present)
                       && std::any_of (waiting.begin(), waiting.end(), isSame)
                   ? present
                   : nullptr;
    };
    const auto words = [question, findAsked]
    {
        auto* asked = findAsked();
        return asked != nullptr
                   ? "Channel " + nameOf (*asked)
                         + (question.reason == St48VPower::Reason::session ? inSession : ofOtherUnit)
                   : juce::String();
    };
    isAsking = true;
    const ZTSrv_Client::StRequest whoeverHasLoaded (question.client.lock());
    EngineQuestions::ask (
        shown, words,
        [question, findAsked] (int answer)
        {
            isAsking = false;
            if (auto* answered = findAsked())
            {
                St48VPower::wasChanged (*answered);
                if (answer == 0) // what the session says is no change to it
                    answered->SetBool (kProp48VEnable, true,
                                       question.reason == St48VPower::Reason::session ? kSetUntracked : 0);
            }
            askNext();
        },
        EngineQuestions::Lasts::withSession);
}
} // namespace

St48VPower::St48VPower (Reason r) : reason (r)
{
    if (s48VPower == nullptr)
        s48VPower = this;
}

St48VPower::~St48VPower()
{
    if (s48VPower != this)
        return;
    s48VPower = nullptr;
    keepWanted();
    for (auto* input : inTreeOrder (m_requested))
    {
        wasChanged (*input);
        waiting.push_back ({ input->GetObjectID(), reason, input->IsStereo() });
    }
    askNext();
}

void St48VPower::set48VPowerLater (const CMxInput& input)
{
    if (s48VPower != nullptr)
        s48VPower->m_requested.push_back (input.GetObjectID());
}

//======================================================================================================================
bool St48VPower::isGiven (std::uint64_t unit, int socket)
{
    return given.count ({ HardwareIds::withoutOfflineBit (unit), socket }) != 0;
}

bool St48VPower::isGiven (CMxInput& input)
{
    auto* right = input.GetLinkedRightChannel();
    return isGiven (input.GetUnit(), input.GetHardwareChannel()) && (right == nullptr || isGiven (*right));
}

void St48VPower::wasSwitched (CMxInput& input, bool on)
{
    wasChanged (input);
    if (isActive() && GetHaveLoadedSession())
        return;

    const auto before = given.size();
    for (auto* microphone : { &input, input.GetLinkedRightChannel() })
        if (microphone != nullptr && on)
            given.insert ({ microphone->GetUnit(), microphone->GetHardwareChannel() });
        else if (microphone != nullptr)
            given.erase ({ microphone->GetUnit(), microphone->GetHardwareChannel() });
    if (given.size() < before)
        keepThatItIsOff();
}

void St48VPower::giveAsSaved (std::uint64_t unit, int socket) { given.insert ({ unit, socket }); }

void St48VPower::keepWanted()
{
    auto* root = GetRoot();
    const auto before = given.size();
    for (auto microphone = given.begin(); root != nullptr && microphone != given.end();)
        microphone = root->GetArrivals().wantsPhantomPower (microphone->first, microphone->second)
                         ? std::next (microphone)
                         : given.erase (microphone);
    if (given.size() < before)
        keepThatItIsOff();
}

void St48VPower::forgetAll()
{
    given.clear();
    waiting.clear();
}

//======================================================================================================================
void St48VPower::askWhatWaits() { askNext(); }

void St48VPower::wasChanged (const CMxInput& input)
{
    const auto id = input.GetObjectID();
    const auto isOver = [id] (const Question& q)
    { return q.input == id || q.session != GetSessionNumber(); }; // also what nobody can answer any more
    const auto over = std::remove_if (waiting.begin(), waiting.end(), isOver);
    if (auto* sessions = getSessionFileManager(); sessions != nullptr && over != waiting.end())
        sessions->StateHasChanged(); // the next start doesn't ask again
    waiting.erase (over, waiting.end());
    if (s48VPower != nullptr)
    {
        auto& requested = s48VPower->m_requested;
        requested.erase (std::remove (requested.begin(), requested.end(), id), requested.end());
    }
}

//======================================================================================================================
void St48VPower::writeUnanswered (CMxInput& input, juce::XmlElement& power)
{
    auto& whose = input.GetSpeaker();
    const auto isAbout = [&whose] (const Question& question) { return findInput (question) == &whose; };
    const bool isWanted = std::any_of (waiting.begin(), waiting.end(), isAbout)
                          || (whose.GetBool (kProp48VEnable) != 0 && ! isGiven (whose));
    if (! StSaving::active || ! isWanted)
        return;
    SessionMixers::setText (power, "1");
    markUnanswered (power);
}

void St48VPower::markUnanswered (juce::XmlElement& power) { power.setAttribute (unansweredAttribute, 1); }

bool St48VPower::isUnanswered (const juce::XmlElement& power)
{
    return power.hasAttribute (unansweredAttribute);
}

bool St48VPower::takeUnanswered (juce::XmlElement& power)
{
    if (GetHaveLoadedSession() || ! isUnanswered (power))
        return false;
    SessionMixers::setText (power, "0");
    return true;
}
