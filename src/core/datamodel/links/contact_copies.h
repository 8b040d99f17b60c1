// The company's parameters, its establishments, funds and declaration senders name a contact, and
// keep a copy of what they need of him.
#pragma once

#include "core/datamodel/records/F_CONTACT.h"

namespace ravo {

struct F_CEMET;
struct F_ETA;
struct F_KES;
struct F_PSC;

// CNT_TypeContact. An employee's record and his establishment fill the contact that he is.
enum TypeContact { ContactInterne = 0, ContactExterieur = 1 };
// Blank for an unknown employee.
void fillFromSalarie(F_CONTACT& contact, const QString& matricule);

// Brings the copies up to date after a contact changed. For the caller's transaction, with the
// contact's own write; false when a copy could not be written.
[[nodiscard]] bool CONTACT_G_PropageContact(const F_CONTACT& avant, const F_CONTACT& apres);

// The company's part of it, on a record that is being edited: the roles that it gives this contact.
void copyContact(F_PSC& societe, const F_CONTACT& avant, const F_CONTACT& apres);
void copyContact(F_KES& caisse, const F_CONTACT& contact);
void copyContact(F_CEMET& emetteur, const F_CONTACT& contact);

// Gives the establishment's address to its contact, and so to whatever else names him. As above.
[[nodiscard]] bool giveContactAddress(const F_ETA& etablissement);

// "Madame DURAND"
QString nomDuContact(const F_CONTACT& contact);

} // namespace ravo
