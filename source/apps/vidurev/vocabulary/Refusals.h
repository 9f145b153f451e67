#pragma once

/** What the mixer answers to requests that it doesn't carry out, where clients have to know why. */
namespace Refusals
{
/** The path was another unit's when the client asked last. */
constexpr auto placesHaveChanged = "Units have changed places: ask again what is where.";
} // namespace Refusals
