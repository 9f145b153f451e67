#include "engine/session/CommandInTurn.h"

#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "platform/ZTFileOps.h"

DiskLine::Request CommandInTurn::make (Begin begin, std::function<void (const ObjectCommand::Finish&)> run,
                                       bool changesMix)
{
    using ZTFileOps::StDiskLater;
    struct Halves
    {
        ObjectCommand::Rest rest;
        StDiskLater::Work onDisk;
    };
    const auto halves = std::make_shared<Halves>();

    DiskLine::Request request;
    request.changesMix = changesMix;
    request.take = [=]
    {
        halves->rest = begin();
        return halves->rest.write == nullptr ? DiskLine::Work()
                                             : [=]
        {
            StDiskLater later;
            halves->rest.write();
            halves->onDisk = later.takeRest();
        };
    };
    request.carryOut = [=]
    {
        run (
            [=] (juce::var& out)
            {
                if (halves->onDisk != nullptr)
                    StDiskLater::run (halves->onDisk);
                return halves->rest.finish (out);
            });
    };
    return request;
}

void CommandInTurn::join (Begin begin, bool changesMix, std::function<void (bool)> told)
{
    const auto run = [told = std::move (told)] (const auto& finish)
    {
        juce::var none;
        const bool isDone = finish (none) == DMixer::kStatusOk;
        if (told != nullptr)
            told (isDone);
    };
    DiskLine::join (make (std::move (begin), run, changesMix));
}

void CommandInTurn::post (const char* name)
{
    auto* root = DMixer::GetRoot();
    auto* command = root != nullptr ? root->FindCommand (name) : nullptr;
    if (command != nullptr)
        join ([command] { return command->begin ({}); },
              command->getDisk ({}) == ObjectCommand::Disk::changesMix);
}
