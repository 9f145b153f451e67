#pragma once

#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

/** A server on this machine that notes what it is asked and answers as the test says. While it lives, the setting
    "CertificateFile" names its authority. */
class HttpsServer
{
public:
    struct Request
    {
        std::string line;    ///< such as "GET /page HTTP/1.1"
        std::string headers; ///< with the line ends
        std::string body;

        bool isFor (const std::string& path) const { return line.find (" " + path) != std::string::npos; }
    };
    struct Answer
    {
        int status = 200;
        std::string body = {};
    };

    explicit HttpsServer (std::function<Answer (const Request&)> handler);
    ~HttpsServer();

    /** Where it listens, as "host:port". */
    std::string getAddress() const { return "localhost:" + std::to_string (port); }

    std::vector<Request> getRequests() const;

    /** The bodies of those for this path. */
    std::vector<std::string> getBodies (const std::string& path) const;

private:
    void run();
    void serve (int connection);

    const std::function<Answer (const Request&)> handler;
    void* context = nullptr;
    int listener = -1, port = 0;
    mutable std::mutex lock;
    std::vector<Request> requests;
    std::thread thread;
};
