// The password of a company: asking for it, and changing it.
#pragma once

#include <QString>

#include <functional>

namespace ravo {

class Class_PSC;

// Whether the user may go into that company (see accesSociete): he is asked for a password that he
// has not given in `connu`, and told of a refusal.
bool ROOTUNIT_MotDePasseSociete(Class_PSC& societe, const QString& connu = {});

// The two screens alone.
bool askMotDePasse(Class_PSC& societe);
bool askMotDePasse(QString raison, const std::function<bool(const QString&)>& estLeBon);
void changeMotDePasseSociete();

} // namespace ravo
