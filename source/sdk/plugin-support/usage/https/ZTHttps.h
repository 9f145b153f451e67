#pragma once

#include <functional>
#include <string>
#include <vector>

/** Requests to the maker's services. They go over HTTPS only, to hosts whose certificate is good; the setting
    "CertificateFile" names one more authority to trust. */
namespace ZTHttps
{
struct Request
{
    std::string url;
    std::vector<std::string> headers; ///< such as "Content-Type: application/json"
    std::string userAgent;
    std::string userName; ///< for basic authentication, with an empty password
    int maxRedirects = 0;

    bool isPost = false;
    std::string body;

    /** Sends the text as a file in a form instead of the body, when the field has a name. */
    std::string formField, formFileName, formText;
};

struct Answer
{
    int status = 0; ///< the server's own number; 0 when no whole answer came
    std::string body;
    std::string error; ///< why there is no answer, for the log

    bool isGood() const { return status >= 200 && status < 300; }
};

/** No answer is longer: what goes on beyond counts as none. */
constexpr size_t maxAnswerBytes = 1 << 20;

/** Waits for the answer: up to 10 seconds for the host, 30 in all. It ends within a second once `mustStop` says so.
    Any thread may call it. */
Answer send (const Request&, const std::function<bool()>& mustStop = {});
} // namespace ZTHttps
