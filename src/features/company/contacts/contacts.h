// The people whom the company names to its correspondents.
#pragma once

#include <QString>

namespace ravo {

void CONTACT_L_GereContacts();
// Runs the list modally, from this code on. True when the user chose a contact.
bool CONTACT_L_ChoisitContact(QString& code);
// Creates a contact, modally; `code` is then the one that was written, if any was.
void CONTACT_G_GereContact(QString& code);
void ImprimeContacts(const QString& code);

void registerContacts();

} // namespace ravo
