/*
 * Queues mixer messages and holds back what would get louder until the units have taken what must
 * come first. send() puts values into `waiting`; sendAllThatMay() passes the permitted ones to
 * leave(), which records them in `sent` and hands them to CZTK2Info. Inside a StTogether scope
 * values only collect. When the outermost scope ends, begin() takes the change through the steps
 * falls, changesPlaces and rises, and goOn() enters the next step once the marks of the last one
 * have been reached. keepGoing() runs the timer while something is outstanding.
 */
#include "engine/channels/MixOnItsWay.h"

#include "device-info/CZTK2Info.h"
#include "device-info/StSettingsTogether.h"
#include "engine/channels/ChannelMath.h"
#include "engine/channels/ChannelSends.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/Mixers.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"

#include <tuple>

namespace
{
constexpr int readbackMs = 200;
constexpr int pollMs = 3;

double now() { return juce::Time::getMillisecondCounterHiRes(); }

bool isLevel (const MixOnItsWay::Place& place)
{
    return place.kind == MixOnItsWay::Place::level || place.kind == MixOnItsWay::Place::returnLevel;
}

template <typename Places>
void forgetIn (Places& places, std::uint64_t unit)
{
    for (auto place = places.begin(); place != places.end();)
        place = place->first.unit == unit ? places.erase (place) : std::next (place);
}

bool feedsAux (unsigned bus)
{
    return bus == kChannelSends[kSendAux1].bus || bus == kChannelSends[kSendAux2].bus;
}
} // namespace

MixOnItsWay* MixOnItsWay::get()
{
    auto* root = DMixer::GetRoot();
    return root != nullptr ? &root->GetMixOnItsWay() : nullptr;
}

// The side is compared last, so the two sides of a bus are neighbours in `waiting`. leave() relies
// on that when it groups them into one request.
bool MixOnItsWay::Place::operator<(const Place& other) const
{
    return std::tie (unit, kind, channel, code, side)
           < std::tie (other.unit, other.kind, other.channel, other.code, other.side);
}

bool MixOnItsWay::Place::isOfSameBus (const Place& other) const
{
    return std::tie (unit, kind, channel, code)
           == std::tie (other.unit, other.kind, other.channel, other.code);
}

/** What a solo has muted is negative, and as silent as 0. */
MixOnItsWay::Value MixOnItsWay::levelOf (float level)
{
    return { ChannelMath::floatBits (level), std::max (level, 0.0f) };
}

//======================================================================================================================
int MixOnItsWay::send (const Messages& messages)
{
    for (const auto& [place, value] : messages)
        put (place, value);
    if (numScopes > 0)
        return 0;

    const int status = sendAllThatMay();
    keepGoing();
    return status;
}

/** Where a hand turns a gain down and another one its fader up, the fader follows in steps: each value waits only for what the
    gain was when it was set. */
void MixOnItsWay::put (const Place& place, const Value& value)
{
    if (gone.count (place.unit) > 0)
        return;
    const auto last = findLastSetting (place);
    const auto [found, isNew] = waiting.try_emplace (place, Waiting{ value, false, now(), last, {} });
    auto& entry = found->second;
    const bool isMoved = entry.value.word != value.word && units.isLate (place.unit); // by a hand
    // A value set within a scope joins the change. Outside, one that is moved while its unit is
    // late drops out of the change and no longer waits for the steps.
    entry.isTogether = numScopes > 0 || (entry.isTogether && ! isMoved);
    entry.next.reset();
    // A louder value doesn't overwrite a waiting one: with 0.3 waiting, 0.5 is kept as `next` and
    // gets a wait of its own once 0.3 has left. A later 0.2 replaces the 0.3 and drops the 0.5.
    if (! isNew && ! entry.isTogether && value.loudness > entry.value.loudness)
        entry.next = value;
    else
        entry.value = value;
}

void MixOnItsWay::sendUnitSetting (std::uint64_t unit, unsigned code, int value)
{
    send ({ { { unit, Place::unitSetting, 0, code }, { value, std::nullopt } } });
}

MixOnItsWay::Step MixOnItsWay::stepOf (const Message& message) const
{
    const auto& [place, value] = message;
    // Without a loudness, as with unit settings, a message goes neither up nor down and belongs to
    // the middle step.
    if (! value.loudness)
        return changesPlaces;
    const auto before = sent.find (place);
    if (before == sent.end()) // a unit that nobody has told anything is silent
        return place.kind == Place::setting || *value.loudness <= 0 ? falls : rises;
    return value.loudness <= before->second.loudness ? falls : rises;
}

bool MixOnItsWay::mayLeave (const Place& place, const Waiting& message) const
{
    const auto own = stepOf ({ place, message.value });
    if (message.isTogether
        && (own > step || (own == rises && plugIns.areOnTheirWay())
            || (own != falls && units.isLate (place.unit))))
        return false;
    // This holds outside a change too: falls and changes of place go at once there, while a rise
    // waits for its channel's settings and for plug-ins.
    return own != rises || (! isChannelBehind (place, message) && ! waitsForPlugIns (place));
}

/** A mark behind it. */
UnitProgress::Mark MixOnItsWay::findLastSetting (const Place& place) const
{
    const auto last = lastSettings.find ({ place.unit, place.channel });
    return last != lastSettings.end() ? last->second : 0;
}

bool MixOnItsWay::isChannelBehind (const Place& place, const Waiting& message) const
{
    // A change looks up the newest mark, since its own falls may have set one after the rise was
    // queued. A single move keeps the mark from its queueing, so that later settings don't hold it
    // up.
    return units.isAwaited (place.unit, message.isTogether ? findLastSetting (place) : message.after);
}

/** Plug-ins in front of a level or behind it. All inputs may come by an aux. */
bool MixOnItsWay::waitsForPlugIns (const Place& place) const
{
    const auto& moving = plugIns.channels();
    return moving.count ({ place.unit, place.channel }) > 0 || held.count (place) > 0
           || (place.kind == Place::returnLevel && ! moving.empty())
           || (plugIns.areAuxes() && (place.kind == Place::setting || feedsAux (place.code)));
}

int MixOnItsWay::sendAllThatMay()
{
    const bool isAskingAnyway = getTimerInterval() == pollMs;
    // Asking may release a rise that is blocked only by a mark already reached. With the timer at
    // its fastest, the units are asked soon anyway.
    if (! isAskingAnyway
        && std::any_of (waiting.begin(), waiting.end(),
                        [this] (const auto& entry)
                        {
                            return isChannelBehind (entry.first, entry.second)
                                   && stepOf ({ entry.first, entry.second.value }) == rises;
                        }))
        askUnits();

    // All decisions are made before anything leaves, because note() changes `sent` and
    // `lastSettings`, on which mayLeave() depends. A fall that goes out now must not alter the
    // verdict on the entries after it.
    Messages ready;
    std::set<std::uint64_t> changed; // who then takes nothing for long may lose its plug-ins
    for (const auto& [place, message] : waiting)
        if (mayLeave (place, message))
        {
            ready.emplace_back (place, message.value);
            if (message.isTogether)
                changed.insert (place.unit);
        }
    for (const auto& [place, value] : ready)
    {
        const auto entry = waiting.find (place);
        if (now() - entry->second.since > pollMs)
            leftLate[place.unit] = now();
        if (const auto next = entry->second.next)
            entry->second = { *next, false, now(), findLastSetting (place), {} };
        else
            waiting.erase (entry);
    }
    const int status = leave (ready);
    for (const auto unit : changed)
        units.mark (unit);
    return status;
}

int MixOnItsWay::leave (const Messages& messages)
{
    auto* info = DMixer::GetZTK2Info();
    if (info == nullptr)
        return 0;

    const StSettingsTogether inOnePiece;
    int status = 0;
    for (auto message = messages.begin(); message != messages.end();)
    {
        const auto& [place, value] = *message;
        const bool isGone = gone.count (place.unit) > 0;
        // Both sides are noted before the request is made, since sendLevels() reads the levels
        // from `sent`. Messages for a unit that has gone are passed over without being noted.
        for (; message != messages.end() && message->first.isOfSameBus (place); ++message)
            if (! isGone)
                note (*message);
        if (isGone)
            continue;

        if (auto* mixer = value.isOnPanel ? Mixers::find (place.unit) : nullptr)
            mixer->PreampSwitchSent (static_cast<int> (place.channel), place.code, value.word);
        if (place.kind == Place::setting)
            info->SetMixerInputParam (place.unit, place.channel, place.code, value.word);
        else if (place.kind == Place::unitSetting)
            info->SetMixerOtherParam (place.unit, place.code, value.word);
        else
            status = std::min (status, sendLevels (*info, place));
    }
    return status;
}

/** Both sides in one request, of which one may be as it was. */
int MixOnItsWay::sendLevels (CZTK2Info& info, Place place)
{
    const unsigned buses[] = { place.code, place.code };
    unsigned sides[2], count = 0;
    float levels[2];
    // A side that isn't in `sent` is left out. If side 0 moves from 0.5 to 0.4 while side 1 stays
    // at 0.5, the request carries 0.4 and 0.5.
    for (place.side = 0; place.side < 2; ++place.side)
        if (const auto level = sent.find (place); level != sent.end())
        {
            sides[count] = place.side;
            levels[count++] = ChannelMath::floatOfBits (level->second.word);
        }
    return info.SetMixerBusParams (place.unit, place.channel, buses, count, sides, levels);
}

/** What its channel waits for before something rises there; in a change all channels wait for each other. */
void MixOnItsWay::note (const Message& message)
{
    const auto& [place, value] = message;
    const auto before = sent.find (place);
    const bool isOther = before == sent.end() || before->second.word != value.word;
    // A mark is set only for something that changes and doesn't rise. Anything but a channel
    // setting needs one only during a change, so a single fader move down makes nobody wait.
    // stepOf() compares with `sent`, which is why the new value is stored last.
    if (isOther && stepOf (message) != rises
        && (place.kind == Place::setting || step != rises || numScopes > 0))
    {
        const auto mark = units.mark (place.unit);
        if (place.kind == Place::setting)
            lastSettings[{ place.unit, place.channel }] = mark;
    }
    sent[place] = value;
}

//======================================================================================================================
MixOnItsWay::StTogether::StTogether()
{
    if (auto* mix = get(); mix != nullptr && mix->numScopes++ == 0)
        mix->plugIns.changeBegins();
}

MixOnItsWay::StTogether::~StTogether()
{
    if (auto* mix = get(); mix != nullptr && --mix->numScopes == 0)
        mix->begin();
}

void MixOnItsWay::begin()
{
    // The channels that changeEnds() names are silenced in the first step, so that these falls get
    // marks and are awaited like the others.
    step = falls;
    for (const auto& [unit, channel] : plugIns.changeEnds (doSourcesMove()))
        silenceMeanwhile (unit, channel);
    sendStep();
    goOn();
}

bool MixOnItsWay::doSourcesMove() const
{
    return std::any_of (waiting.begin(), waiting.end(),
                        [this] (const auto& entry)
                        {
                            const auto& [place, message] = entry;
                            const auto before = sent.find (place);
                            return place.kind == Place::unitSetting && before != sent.end()
                                   && before->second.word != message.value.word;
                        });
}

void MixOnItsWay::goOn()
{
    if (numScopes > 0)
        return;
    // hasStepArrived() comes first because it also asks the units, which is needed in the last
    // step too and may throw `step` back to falls through catchUp(). One call can pass several
    // steps if nothing is awaited.
    while (hasStepArrived() && step != rises)
    {
        step = static_cast<Step> (step + 1);
        if (step == changesPlaces)
            plugIns.wire (! held.empty());
        sendStep();
    }
    plugIns.followSettings();
    if (step == rises && plugIns.haveArrived())
        held.clear();
    if (step == rises)
        sendAllThatMay();

    keepGoing();
}

void MixOnItsWay::sendStep()
{
    sendAllThatMay();
    stepSent = units.newestMark();
}

void MixOnItsWay::askUnits()
{
    for (const auto unit : units.ask())
        catchUp (unit);
}

bool MixOnItsWay::hasStepArrived()
{
    askUnits();
    return ! units.isAnyAwaited (stepSent);
}

/** Until nothing is on its way any more. Where nobody waits for a unit, there is no hurry to ask it. */
void MixOnItsWay::keepGoing()
{
    constexpr int restMs = 20;
    const bool isUrgent =
        step != rises || plugIns.isAny() || ! held.empty()
        || std::any_of (waiting.begin(), waiting.end(),
                        [this] (const auto& entry) { return ! units.isLate (entry.first.unit); });
    // An interval that is already running is left alone: starting a JUCE timer again resets its
    // countdown, so calls in quick succession would keep putting off the next tick.
    const int interval = isUrgent ? pollMs : units.isAnyBehind() ? restMs : 0;
    if (interval == 0)
        stopTimer();
    else if (getTimerInterval() != interval)
        startTimer (interval);
}

/** A late unit gets the rest of the mix as a change of its own, behind plug-ins that were as late. */
void MixOnItsWay::catchUp (std::uint64_t unit)
{
    // The steps start over for all units. What this one still waits for in the change becomes
    // held, so its rises stay back until the plug-ins have arrived.
    step = falls;
    plugIns.mayBeLostAt (unit);
    for (const auto& [place, message] : waiting)
        if (place.unit == unit && message.isTogether)
            held.insert (place);
}

//======================================================================================================================
void MixOnItsWay::hold (const Place& place)
{
    // The end of this scope starts a change unless another scope is open, so the place must be in
    // `held` before that. wire() is then told that something is held.
    const StTogether andAwaitThem;
    held.insert (place);
}

/** A DSP takes everything in order. So once it has taken a level that it has already, it has their settings. */
void MixOnItsWay::plugInsHavePassedSettings()
{
    if (step == falls || ! plugIns.haveSettingsPassed())
        return;
    Messages known;
    auto channels = plugIns.channels();
    for (const auto& level : sent)
        if (isLevel (level.first) && channels.erase ({ level.first.unit, level.first.channel }) > 0)
            known.push_back (level);
    leave (known);
    // leave() sets no mark for an unchanged value, so one is set here to tell when the repeated
    // level has been taken.
    for (const auto& level : known)
        plugIns.awaitSettings (units.mark (level.first.unit));
}

void MixOnItsWay::silence (std::uint64_t unit, unsigned channel)
{
    Messages messages;
    for (const auto& [place, value] : sent)
        if (place.unit == unit && place.channel == channel && isLevel (place))
            messages.emplace_back (place, levelOf (0));
    leave (messages);
    stepSent = units.newestMark();
}

void MixOnItsWay::silenceMeanwhile (std::uint64_t unit, unsigned channel)
{
    // This must run before silence() overwrites `sent`. A level of 0.5 is queued and `sent`
    // becomes 0, so the level comes back as a rise in the last step. If a newer value is waiting
    // already, try_emplace keeps that one.
    for (const auto& [place, value] : sent)
        if (place.unit == unit && place.channel == channel && isLevel (place) && *value.loudness > 0)
            waiting.try_emplace (place, Waiting{ value, true, now(), 0, {} });
    silence (unit, channel);
}

//======================================================================================================================
UnitProgress::Mark MixOnItsWay::markSent (std::uint64_t unit)
{
    const auto mark = units.mark (unit);
    keepGoing();
    return mark;
}

bool MixOnItsWay::hasReached (std::uint64_t unit, UnitProgress::Mark mark)
{
    if (! units.hasReached (unit, mark))
        askUnits();
    return units.hasReached (unit, mark);
}

bool MixOnItsWay::isAheadOf (std::uint64_t unit) const
{
    const auto isSetting = [unit] (const Place& place)
    { return place.unit == unit && (place.kind == Place::setting || place.kind == Place::unitSetting); };
    // A message of any kind that left late counts for 200 ms afterwards. Among those still held or
    // waiting only settings count, not levels.
    const auto left = leftLate.find (unit);
    return (left != leftLate.end() && now() - left->second < readbackMs)
           || std::any_of (held.begin(), held.end(), isSetting)
           || std::any_of (waiting.begin(), waiting.end(),
                           [&isSetting] (const auto& entry) { return isSetting (entry.first); });
}

void MixOnItsWay::unitHas (const Place& place, const Value& value)
{
    // Taken over as if sent, but without sending: a queued value is dropped, and the next one is
    // compared with what the unit has.
    waiting.erase (place);
    sent[place] = value;
}

void MixOnItsWay::forget (std::uint64_t unit)
{
    // With nothing in `sent`, the unit counts as silent, so its next audible level is a rise.
    forgetIn (waiting, unit);
    forgetIn (sent, unit);
    units.forget (unit);
}

void MixOnItsWay::unitHasGone (std::uint64_t unit)
{
    // `sent` stays as it is, while put() and leave() pass over the unit from now on.
    forgetIn (waiting, unit);
    gone.insert (unit);
}
