#include "road/RandomScript.h"

#include "platform/app/ZTSafeParser.h"
#include "road/MixRecord.h"

#include <algorithm>

namespace
{
juce::var parse (const std::string& json)
{
    return ZTSafeParser::parseJson (juce::String::fromUTF8 (json.c_str()));
}

std::string quote (const std::string& text) { return "\"" + text + "\""; }
} // namespace

RandomScript::RandomScript (int mixerPort, unsigned seed) : port (mixerPort), random (seed) {}

void RandomScript::findControls (const std::string& path, const juce::var& object)
{
    if (auto* properties = object["properties"].getDynamicObject())
        for (const auto& [name, info] : properties->getProperties())
        {
            const bool isPlugIn = path.compare (0, 9, "/plugins/") == 0;
            if (isPlugIn && name.toString() == "Name")
                plugIns.push_back (info["value"].toString().toStdString());
            if (isPlugIn || info["readonly"] || ! MixRecord::isUndoable (name.toString()))
                continue;

            controls[name.toString()].push_back ({ path + "/" + name.toString().toStdString(), info });
        }

    if (auto* children = object["children"].getDynamicObject())
        for (const auto& [name, child] : children->getProperties())
            findControls (path + "/" + name.toString().toStdString(), child);
}

std::string RandomScript::chooseValue (const juce::var& info)
{
    if (const auto* values = info["values"].getArray(); values != nullptr && ! values->isEmpty())
    {
        const auto& value = values->getReference (roll (values->size()));
        return juce::JSON::toString (value.isObject() ? value["value"] : value, true).toStdString();
    }

    const auto type = info["type"].toString();
    if (type == "bool")
        return roll (2) == 0 ? "true" : "false";
    if (type == "string")
        return quote (std::array{ "Kick", "Snare", "Voice", "" }[(size_t) roll (4)]);

    const double low = std::max (-60.0, (double) info["min"]), high = std::min (60.0, (double) info["max"]);
    const double value = low + (high - low) * roll (1001) / 1000;
    return type == "int" ? std::to_string ((int) value) : std::to_string (value);
}

std::string RandomScript::step (const char* way)
{
    const auto steps = parse (client->ask ("get /UndoRedo/values"));
    for (int i = 0; i < steps.size(); ++i)
        if (steps[i]["type"] == way)
            return "set /UndoRedo " + steps[i]["value"].toString().toStdString();
    return {};
}

std::string RandomScript::chooseRequest()
{
    const std::pair<int, std::function<std::string()>> kinds[] = {
        { 6, [] { return "set /UndoRecording true"; } },
        { 7, [] { return "set /UndoRecording false"; } },
        { 3, [this] { return step ("undo"); } },
        { 2, [this] { return step ("redo"); } },
        { 5,
          [this] {
              return "set " + insert() + "/EffectName "
                     + quote (plugIns[(size_t) roll ((int) plugIns.size())]);
          } },
        { 3, [this] { return "set " + input() + "/Stereo " + (roll (2) == 0 ? "true" : "false"); } },
        { 3, [this] { return "post /CopyChannel {\"channelPath\": " + quote (input()) + "}"; } },
        { 3,
          [this] {
              return "post /PasteChannel {\"channelPaths\": [" + quote (input()) + ", " + quote (input())
                     + "]}";
          } },
        { 2, [this] { return "post /CopyInsert {\"effectPath\": " + quote (insert()) + "}"; } },
        { 3, [this] { return "post /PasteInsert {\"effectPaths\": [" + quote (insert()) + "]}"; } },
        { 3,
          [this]
          {
              return "post /MoveInsert {\"srcPath\": " + quote (insert()) + ", \"dstPath\": "
                     + quote (insert()) + ", \"copy\": " + (roll (2) == 0 ? "true" : "false") + "}";
          } },
        { 3,
          [this]
          {
              return "post /ShuffleInserts {\"channelPath\": " + quote (input()) + ", \"srcIndex\": "
                     + std::to_string (roll (4)) + ", \"dstIndex\": " + std::to_string (roll (4)) + "}";
          } },
        { 2,
          [this]
          {
              return "post /MoveChannel {\"srcPath\": " + quote (input())
                     + ", \"dstPath\": " + quote (input()) + "}";
          } },
        { 1, [this] { return "post /CopyToSends {\"send\": " + std::to_string (roll (4)) + "}"; } },
        { 1, [] { return "post /Import {\"type\": \"IOMapPreset\"}"; } }, // asks on the mixer's screen
        { 1, [] { return "post /CloseModalDialog {}"; } },
    };

    int turn = roll (100);
    for (const auto& [share, make] : kinds)
        if ((turn -= share) < 0)
            return make();

    const auto& group = std::next (controls.begin(), roll ((int) controls.size()))->second;
    const int size = (int) group.size(), first = roll (numUnits) * size / numUnits;
    const auto& control = group[(size_t) (first + roll (std::min (size - first, numInputs)))];
    return "set " + control.path + " " + chooseValue (control.info);
}

std::string RandomScript::act()
{
    if (client == nullptr || ! client->isOpen() || roll (30) == 0)
        client = std::make_unique<MixerClient> (port);

    if (controls.empty()) // at first, and when there was no mixer to look at
    {
        const auto tree = parse (client->ask ("get /?recursive=1"));
        findControls ("", tree);
        if (auto* units = tree["children"]["devices"]["children"].getDynamicObject())
            numUnits = units->getProperties().size();
        return "looks around";
    }

    const auto request = chooseRequest();
    return request + " -> " + client->ask (request).substr (0, 60);
}
