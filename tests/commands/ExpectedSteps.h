#pragma once

#include <map>
#include <optional>
#include <set>
#include <vector>

/** What undo has to take back as the hands see it: each his own last step, finished or not, and nothing else. It has no
    opinion on values that several had in hand at a time. */
class ExpectedSteps
{
public:
    using Values = std::vector<float>;

    void begin (int hand) { open.try_emplace (hand); }

    void change (int hand, const Values& before, const Values& after)
    {
        const bool isStep = open.count (hand) == 0;
        for (size_t i = 0; i < after.size(); ++i)
            if (before[i] != after[i])
            {
                for (const auto& [other, step] : open)
                    if (other != hand && step.count (i) != 0)
                        shared.insert (i);
                open[hand].emplace (i, before[i]);
            }
        if (isStep)
            end (hand, after);
    }

    void end (int hand, const Values& now)
    {
        const auto step = open.extract (hand);
        if (! step.empty() && hasBegun (step.mapped(), now))
            ended.push_back (step.mapped());
    }

    /** Where everything has to be after a step back; no value where nobody can tell. */
    std::vector<std::optional<float>> goBack (int hand, const Values& now)
    {
        Step step;
        if (const auto own = open.find (hand); own != open.end() && hasBegun (own->second, now))
            step.swap (own->second);
        else if (! ended.empty())
        {
            step = ended.back();
            ended.pop_back();
            for (const auto& [other, present] : open)
                for (const auto& value : present)
                    if (step.count (value.first) != 0)
                        shared.insert (value.first);
        }

        std::vector<std::optional<float>> expected (now.begin(), now.end());
        for (const auto& [i, value] : step)
            expected[i] = value;
        for (const auto i : shared)
            expected[i].reset();
        return expected;
    }

private:
    using Step = std::map<size_t, float>; ///< values as they were before it

    static bool hasBegun (const Step& step, const Values& now)
    {
        for (const auto& [i, value] : step)
            if (now[i] != value)
                return true;
        return false;
    }

    std::map<int, Step> open;
    std::vector<Step> ended;
    std::set<size_t> shared;
};
