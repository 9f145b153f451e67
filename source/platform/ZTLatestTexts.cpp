#include "platform/ZTLatestTexts.h"

namespace
{
/** Never destroyed: programs write late. */
struct AllFiles
{
    static AllFiles& get()
    {
        static auto* const all = new AllFiles;
        return *all;
    }

    std::mutex lock;
    std::map<ZTLatestTexts::Path, std::weak_ptr<ZTLatestTexts>> files;
};
} // namespace

std::shared_ptr<ZTLatestTexts> ZTLatestTexts::of (const Path& file, bool make)
{
    auto& all = AllFiles::get();
    const std::lock_guard<std::mutex> guard (all.lock);
    for (auto entry = all.files.begin(); entry != all.files.end();)
        entry = entry->second.expired() ? all.files.erase (entry) : std::next (entry);

    const auto found = all.files.find (file);
    auto texts = found != all.files.end() ? found->second.lock() : nullptr;
    if (texts == nullptr && make)
        all.files[file] = texts = std::make_shared<ZTLatestTexts>();
    return texts;
}

std::function<bool()> ZTLatestTexts::add (std::unique_ptr<ZTNewFile> text, bool isWantedAtOnce)
{
    const auto self = of (text->file, true);
    const std::lock_guard<std::mutex> guard (self->lock);
    if (isWantedAtOnce)
        text->takePlace();
    self->texts[++self->last] = std::move (text);
    return [self, number = self->last] { return self->reachDisk (number); };
}

ZTLatestTexts::Path ZTLatestTexts::find (const Path& file)
{
    const auto self = of (file, false);
    if (self == nullptr)
        return file;
    const std::lock_guard<std::mutex> guard (self->lock);
    return self->texts.empty() || self->texts.rbegin()->second->hasPlace()
               ? file
               : self->texts.rbegin()->second->path;
}

bool ZTLatestTexts::reachDisk (size_t number)
{
    const std::lock_guard<std::mutex> turn (disk);
    if (number <= onDisk)
        return true;
    const auto waiting = [this]
    {
        const std::lock_guard<std::mutex> guard (lock);
        return texts;
    }();

    for (auto text = waiting.rbegin(); text != waiting.rend(); ++text)
    {
        if (text->second->reachDisk())
        {
            onDisk = text->first;
            break;
        }
        const std::lock_guard<std::mutex> guard (lock); // nobody adds one meanwhile
        text->second->giveBack();
    }

    const std::lock_guard<std::mutex> guard (lock);
    for (const auto& text : waiting)
        texts.erase (text.first);
    return number <= onDisk;
}
