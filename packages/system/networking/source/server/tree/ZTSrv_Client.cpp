#include "server/tree/ZTSrv_Client.h"

namespace
{
ZTSrv_Client::Ptr sCurrent;

juce::ListenerList<ZTSrv_Client::Listener>& getListeners()
{
    static juce::ListenerList<ZTSrv_Client::Listener> listeners;
    return listeners;
}
} // namespace

ZTSrv_Client::~ZTSrv_Client()
{
    getListeners().call ([this] (Listener& listener) { listener.clientEnds (*this); });
}

ZTSrv_Client::Ptr ZTSrv_Client::current() { return sCurrent; }
const ZTSrv_Client::Ptr& ZTSrv_Client::ofThisUser()
{
    static const auto& user = *new Ptr (std::make_shared<ZTSrv_Client>()); // whoever listens for its end may have gone by then
    user->isThisUser = true;
    return user;
}

void ZTSrv_Client::addListener (Listener& listener) { getListeners().add (&listener); }
void ZTSrv_Client::removeListener (Listener& listener) { getListeners().remove (&listener); }

ZTSrv_Client::StRequest::StRequest (Ptr client) : before (std::exchange (sCurrent, std::move (client))) {}
ZTSrv_Client::StRequest::~StRequest() { sCurrent = before; }
