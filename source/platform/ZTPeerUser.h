#pragma once

/** Whose program is at the other end of a TCP connection within this machine. Its address is that of all who use the machine,
    but the kernel lists both ends with their users. */
namespace ZTPeerUser
{
/** False for peers elsewhere, and for one that has closed its end: nobody owns that any longer. */
bool isThisUser (int connectedSocket);
} // namespace ZTPeerUser
