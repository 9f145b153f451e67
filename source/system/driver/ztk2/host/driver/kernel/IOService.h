#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

class IOUserClient;
class IOWorkLoop;

/** A driver service: probed and started on a provider, found by programs under its class name once it is
    registered, stopped when its hardware or its provider goes.

    Services are made and held by shared pointers. `start` cleans up after itself when it fails: no `stop`
    follows.
*/
class IOService : public std::enable_shared_from_this<IOService>
{
public:
    virtual ~IOService();

    /** The name under which programs find the service. */
    virtual const char* className() const = 0;

    virtual bool init() { return true; }

    /** False: this service does not drive the provider. */
    virtual bool probe (IOService* provider) { return true; }

    virtual bool start (IOService* provider);
    virtual void stop (IOService* provider);

    virtual bool open (IOService* client) { return addOpener (client); }
    virtual void close (IOService* client) { removeOpener (client); }
    bool isOpen (const IOService* client) const;

    /** A fresh user client for a program that opens this service; null when it serves none. */
    virtual std::shared_ptr<IOUserClient> newUserClient() { return nullptr; }

    /** Lets programs find the service. */
    void registerService();

    /** Ends the service: closes its user clients, stops it and takes it out of the registry. Only the first
        call does anything. */
    bool terminate();
    bool isInactive() const;

    void setProperty (const std::string& name, const std::string& value);
    std::string getProperty (const std::string& name) const;

    /** Made when it is first asked for. */
    std::shared_ptr<IOWorkLoop> getWorkLoop();

    /** Of the registered services of this class the one that the fewest programs have open: with two cards, two programs
        get one each.
    */
    static std::shared_ptr<IOService> find (const std::string& className);

    /** init, probe and start. Null when the service does not want the provider or does not start. */
    template <class Service>
    static std::shared_ptr<Service> launch (const std::shared_ptr<Service>& service, IOService* provider)
    {
        return bringUp (*service, provider) ? service : nullptr;
    }

protected:
    bool addOpener (IOService* client);
    void removeOpener (IOService* client);

private:
    friend class IOUserClient;
    static bool bringUp (IOService& service, IOService* provider);
    size_t numUserClients() const;

    mutable std::mutex lock;
    IOService* provider = nullptr;
    std::vector<const IOService*> openers;
    std::vector<std::weak_ptr<IOUserClient>> userClients;
    std::map<std::string, std::string> properties;
    std::shared_ptr<IOWorkLoop> workLoop;
    bool inactive = false;
};
