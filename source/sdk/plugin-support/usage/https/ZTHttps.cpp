#include "usage/https/ZTHttps.h"

#include "library/ZTK2Settings.h"
#include "platform/ZTProgramEnd.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <curl/curl.h>
#include <memory>
#include <openssl/crypto.h>
#include <thread>

namespace
{
constexpr long connectSeconds = 10, idleSeconds = 30;

std::atomic<int> numTransfers{ 0 };
std::atomic<bool> isProgramEnding{ false };

/** A host that uses the same encryption takes it away at its end, from under transfers on other threads. They are broken
    off first. */
void EndTransfers (void*)
{
    isProgramEnding = true;
    constexpr auto step = std::chrono::milliseconds (10), patience = std::chrono::milliseconds (2000);
    for (auto waited = step; numTransfers > 0 && waited <= patience; waited += step)
        std::this_thread::sleep_for (step);
}

/** The library is set up once and stays so: other threads, and other parts of a host, may use it at any time. */
bool IsLibraryReady()
{
    static const bool isReady = atProgramEnd (EndTransfers)
                                && ::OPENSSL_init_crypto (OPENSSL_INIT_NO_ATEXIT, nullptr) == 1
                                && curl_global_init (CURL_GLOBAL_ALL) == CURLE_OK;
    return isReady;
}

/** Afterwards nothing of the encryption is left on its thread, which may end later than that. */
struct CountedTransfer
{
    CountedTransfer() { ++numTransfers; }
    ~CountedTransfer()
    {
        ::OPENSSL_thread_stop();
        --numTransfers;
    }
};

size_t TakeAnswer (char* data, size_t size, size_t count, void* body)
{
    auto& text = *static_cast<std::string*> (body);
    if (text.size() + size * count > ZTHttps::maxAnswerBytes)
        return 0;
    text.append (data, size * count);
    return size * count;
}

int MustStop (void* mustStop, curl_off_t, curl_off_t, curl_off_t, curl_off_t)
{
    const auto& asked = *static_cast<const std::function<bool()>*> (mustStop);
    return isProgramEnding || (asked && asked()) ? 1 : 0;
}

/** A line end in a header would begin another one. */
bool IsOneLine (const std::string& text)
{
    return std::none_of (text.begin(), text.end(), [] (unsigned char c) { return c < ' ' && c != '\t'; });
}

template <class Object, void (*release) (Object*)>
struct Released
{
    void operator() (Object* object) const { release (object); }
};

using Transfer = std::unique_ptr<CURL, Released<CURL, curl_easy_cleanup>>;
using Headers = std::unique_ptr<curl_slist, Released<curl_slist, curl_slist_free_all>>;
using Form = std::unique_ptr<curl_mime, Released<curl_mime, curl_mime_free>>;

Headers MakeHeaders (const std::vector<std::string>& lines)
{
    Headers headers;
    for (const auto& line : lines)
        if (auto* longer = curl_slist_append (headers.get(), line.c_str()))
        {
            headers.release();
            headers.reset (longer);
        }
    return headers;
}

Form MakeForm (CURL* transfer, const ZTHttps::Request& request)
{
    Form form (curl_mime_init (transfer));
    auto* part = curl_mime_addpart (form.get());
    curl_mime_name (part, request.formField.c_str());
    curl_mime_filename (part, request.formFileName.c_str());
    curl_mime_type (part, "text/plain");
    curl_mime_data (part, request.formText.data(), request.formText.size());
    return form;
}

/** Where it goes, and how long it may take. */
void SetUpRoad (CURL* t, const ZTHttps::Request& request)
{
    curl_easy_setopt (t, CURLOPT_URL, request.url.c_str());
    curl_easy_setopt (t, CURLOPT_PROTOCOLS_STR, "https");
    curl_easy_setopt (t, CURLOPT_REDIR_PROTOCOLS_STR, "https");
    curl_easy_setopt (t, CURLOPT_FOLLOWLOCATION, request.maxRedirects > 0 ? 1L : 0L);
    curl_easy_setopt (t, CURLOPT_MAXREDIRS, long (request.maxRedirects));
    curl_easy_setopt (t, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt (t, CURLOPT_QUICK_EXIT, 1L); // or a silent name server holds up who has given up
    curl_easy_setopt (t, CURLOPT_CONNECTTIMEOUT, connectSeconds);
    curl_easy_setopt (t, CURLOPT_LOW_SPEED_LIMIT, 1L); // a slow line may take its time
    curl_easy_setopt (t, CURLOPT_LOW_SPEED_TIME, idleSeconds);
    if (const auto authority = ZTK2Settings::GetText ("CertificateFile"); ! authority.empty())
        curl_easy_setopt (t, CURLOPT_CAINFO, authority.c_str()); // beside the system's folder of authorities
}

/** The form, if there is one, must outlive the transfer. */
Form SetUpContent (CURL* t, const ZTHttps::Request& request)
{
    if (! request.userAgent.empty())
        curl_easy_setopt (t, CURLOPT_USERAGENT, request.userAgent.c_str());
    if (! request.userName.empty())
        curl_easy_setopt (t, CURLOPT_USERNAME, request.userName.c_str());

    if (! request.formField.empty())
    {
        auto form = MakeForm (t, request);
        curl_easy_setopt (t, CURLOPT_MIMEPOST, form.get());
        return form;
    }
    if (request.isPost)
    {
        curl_easy_setopt (t, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t (request.body.size()));
        curl_easy_setopt (t, CURLOPT_POSTFIELDS, request.body.c_str());
    }
    return {};
}
} // namespace

ZTHttps::Answer ZTHttps::send (const Request& request, const std::function<bool()>& mustStop)
{
    Answer answer;
    if (! std::all_of (request.headers.begin(), request.headers.end(), IsOneLine)
        || ! IsOneLine (request.userAgent))
    {
        answer.error = "a header has more than one line";
        return answer;
    }
    const CountedTransfer counted;
    const Transfer transfer (! isProgramEnding && IsLibraryReady() ? curl_easy_init() : nullptr);
    if (transfer == nullptr)
    {
        answer.error = "no transfer can be made";
        return answer;
    }

    auto* const t = transfer.get();
    SetUpRoad (t, request);
    const auto form = SetUpContent (t, request);
    const auto headers = MakeHeaders (request.headers);
    curl_easy_setopt (t, CURLOPT_HTTPHEADER, headers.get());
    char reason[CURL_ERROR_SIZE] = {};
    curl_easy_setopt (t, CURLOPT_ERRORBUFFER, reason);
    curl_easy_setopt (t, CURLOPT_WRITEFUNCTION, TakeAnswer);
    curl_easy_setopt (t, CURLOPT_WRITEDATA, &answer.body);
    curl_easy_setopt (t, CURLOPT_NOPROGRESS, 0L);
    curl_easy_setopt (t, CURLOPT_XFERINFOFUNCTION, MustStop);
    curl_easy_setopt (t, CURLOPT_XFERINFODATA, &mustStop);

    const auto result = curl_easy_perform (t);
    if (result != CURLE_OK)
    {
        answer.body.clear();
        answer.error = reason[0] != 0 ? reason : curl_easy_strerror (result);
        return answer;
    }
    long status = 0;
    curl_easy_getinfo (t, CURLINFO_RESPONSE_CODE, &status);
    answer.status = int (status);
    return answer;
}
