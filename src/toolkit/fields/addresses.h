// Handing an address to the user's mail program or browser. Addresses come from records and
// documents, so they never reach a command line and only open what they claim to be.
#pragma once

#include <QString>

namespace ravo {

// Starts a message to one recipient; the user writes and sends it.
bool MAPI_EnvoieMail(const QString& recipient);

// "www.exemple.fr" is taken as a web page. False for an address of any other kind.
bool openWebAddress(const QString& address);

// Opens a document with the program that the desktop has for it; never runs a program.
bool openDocument(const QString& path);

} // namespace ravo
