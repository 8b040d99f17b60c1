// Who may go into a company. Every way in asks here: opening it, running over it with others,
// copying from or to it, converting or deleting it, and the loadable modules.
#pragma once

#include <QString>

#include <vector>

namespace ravo {

class Class_PSC;

// Whether the current user has to give its password: the administrator only where it is marked as
// binding him too.
bool motDePasseExige(const Class_PSC& societe);

enum class AccesSociete { Permis, Niveau, MotDePasse };

// What still keeps the current user out: its level of confidentiality, then its password unless he
// gave it as `connu` or with the switch "/PS=". A plan has no level, but a right of its own.
AccesSociete accesSociete(Class_PSC& societe, const QString& connu = {});

// A company to work on without opening it first, and the password with which the user marked it.
struct SocieteMarquee {
    QString chemin;
    QString motDePasse = {};
};
using SocietesDuLot = std::vector<SocieteMarquee>;

} // namespace ravo
