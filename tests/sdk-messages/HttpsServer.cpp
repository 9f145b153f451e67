/*
 * Runs a small HTTPS server on the loopback address, with a certificate it makes for itself and
 * announces through a setting. One thread accepts connections and serves them one after the other:
 * it reads a request, notes it, asks the handler for an answer and closes the connection. The list
 * of requests is shared with the test's thread and guarded by a lock. The handler runs on the
 * server's thread, so whatever it shares with the test needs its own protection.
 */
#include "sdk-messages/HttpsServer.h"

#include "library/ZTK2Settings.h"
#include "platform/ZTFolders.h"

#include <arpa/inet.h>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <sys/socket.h>
#include <unistd.h>

namespace
{
/** Gives the server a certificate for this machine and writes it down for those who are to trust it. */
void MakeCertificate (SSL_CTX* context, const std::string& path)
{
    auto* const key = EVP_EC_gen ("P-256");
    auto* const certificate = X509_new();
    // The field counts from zero, so 2 stands for version 3, the first that allows extensions.
    X509_set_version (certificate, 2);
    ASN1_INTEGER_set (X509_get_serialNumber (certificate), 1);
    X509_gmtime_adj (X509_getm_notBefore (certificate), -3600);
    X509_gmtime_adj (X509_getm_notAfter (certificate), 3600);
    X509_set_pubkey (certificate, key);
    auto* const name = X509_get_subject_name (certificate);
    X509_NAME_add_entry_by_txt (name, "CN", MBSTRING_ASC,
                                reinterpret_cast<const unsigned char*> ("localhost"), -1, -1, 0);
    // Issuer and subject are the same: the certificate signs itself and is therefore its own
    // authority.
    X509_set_issuer_name (certificate, name);
    auto* const names =
        X509V3_EXT_conf_nid (nullptr, nullptr, NID_subject_alt_name, "DNS:localhost,DNS:versions.localhost");
    X509_add_ext (certificate, names, -1);
    X509_EXTENSION_free (names);
    // The signature covers all fields, so this has to come after the last change to them.
    X509_sign (certificate, key, EVP_sha256());

    SSL_CTX_use_certificate (context, certificate);
    SSL_CTX_use_PrivateKey (context, key);
    auto* const file = std::fopen (path.c_str(), "w");
    PEM_write_X509 (file, certificate);
    std::fclose (file);
    // The context holds its own references to certificate and key; these calls give up only the
    // ones made here.
    X509_free (certificate);
    EVP_PKEY_free (key);
}

// Finds the header only in this exact spelling and gives 0 without it. The number ends at the
// first character that is no digit.
size_t LengthOf (const std::string& headers)
{
    const std::string name = "Content-Length: ";
    const auto found = headers.find (name);
    return found == std::string::npos ? 0 : size_t (std::atoi (headers.c_str() + found + name.size()));
}
} // namespace

HttpsServer::HttpsServer (std::function<Answer (const Request&)> answers) : handler (std::move (answers))
{
    ::signal (SIGPIPE, SIG_IGN); // whoever breaks off a request closes the connection
    auto* const ssl = SSL_CTX_new (TLS_server_method());
    context = ssl;
    const auto certificate = ZTFolders::caches() + "/authority.pem";
    MakeCertificate (ssl, certificate);
    OsDataSetBuf (ZTK2Settings::kPath, "CertificateFile", kXRegString, certificate.c_str(),
                  int (certificate.size() + 1), 0);

    // The port stays 0, which lets the system pick a free one; getsockname then tells which it
    // was.
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl (INADDR_LOOPBACK);
    socklen_t size = sizeof (address);
    listener = ::socket (AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (::bind (listener, reinterpret_cast<sockaddr*> (&address), size) != 0 || ::listen (listener, 8) != 0)
        std::abort();
    ::getsockname (listener, reinterpret_cast<sockaddr*> (&address), &size);
    port = ntohs (address.sin_port);
    // Started last, because the thread uses the context and the listener at once.
    thread = std::thread ([this] { run(); });
}

HttpsServer::~HttpsServer()
{
    ::shutdown (listener, SHUT_RDWR);
    // The shutdown makes the waiting accept fail, which ends the loop in run. Only after the join
    // may listener and context go, since the thread uses both.
    thread.join();
    ::close (listener);
    SSL_CTX_free (static_cast<SSL_CTX*> (context));
}

std::vector<HttpsServer::Request> HttpsServer::getRequests() const
{
    // Returns a copy, so the caller can go through it while the server adds more.
    const std::lock_guard<std::mutex> guard (lock);
    return requests;
}

std::vector<std::string> HttpsServer::getBodies (const std::string& path) const
{
    std::vector<std::string> bodies;
    for (const auto& request : getRequests())
        if (request.isFor (path))
            bodies.push_back (request.body);
    return bodies;
}

void HttpsServer::run()
{
    for (int connection; (connection = ::accept4 (listener, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;
         ::close (connection))
        serve (connection);
}

void HttpsServer::serve (int connection)
{
    auto* const ssl = SSL_new (static_cast<SSL_CTX*> (context));
    SSL_set_fd (ssl, connection);

    std::string text;
    size_t headerEnd = std::string::npos, length = 0;
    char buffer[16384];
    // Once the handshake is done, SSL_accept returns 1 at once, so it can stand in the loop's
    // condition.
    for (int got; SSL_accept (ssl) == 1 && (got = SSL_read (ssl, buffer, sizeof (buffer))) > 0;)
    {
        text.append (buffer, size_t (got));
        headerEnd = text.find ("\r\n\r\n");
        // The four bytes are the blank line after the headers. With headers ending at 100 and a
        // body of 20 bytes, the request is complete at 124.
        length =
            headerEnd == std::string::npos ? 1 : headerEnd + 4 + LengthOf (text.substr (0, headerEnd + 2));
        if (headerEnd != std::string::npos && text.size() >= length)
            break;
    }
    if (headerEnd != std::string::npos)
    {
        const auto lineEnd = text.find ("\r\n");
        // The headers keep the line end of their last line; without any headers the text is empty.
        const Request request{ text.substr (0, lineEnd), text.substr (lineEnd + 2, headerEnd - lineEnd),
                               text.substr (headerEnd + 4) };
        {
            // The lock is released before the handler runs, so the handler may call getRequests.
            // As the request is noted before the reply is sent, a client that has its answer will
            // find its request in the list.
            const std::lock_guard<std::mutex> guard (lock);
            requests.push_back (request);
        }
        const auto answer = handler (request);
        const auto reply = "HTTP/1.1 " + std::to_string (answer.status)
                           + " X\r\nConnection: close\r\nContent-Length: "
                           + std::to_string (answer.body.size()) + "\r\n\r\n" + answer.body;
        SSL_write (ssl, reply.data(), int (reply.size()));
        SSL_shutdown (ssl);
    }
    SSL_free (ssl);
}
