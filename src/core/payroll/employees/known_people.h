// Who is on file already: one person with two records is paid twice, and a mistyped account pays
// somebody else.
#pragma once

#include "core/datamodel/records/F_RENSSAL.h"

#include <array>
#include <optional>
#include <vector>

namespace ravo {

// Whether a name, as other people's lists write it, has one of his: "Mme DURAND-ROUX" is Julie
// ROUX, and so is "ROUXE". Each company has a 0001: a list may be that of another one.
bool porteCeNom(const F_RENSSAL& fiche, const QString& nom);

class PersonnesConnues {
public:
    // What to say of a hire that has the number or the name of another, and who then is one of
    // them. Who has another number or another day of birth is another person. Who had left keeps
    // his record when he comes back: his seniority is there.
    QString remarque(const F_RENSSAL& embauche);
    // Who else is paid on the account that he was just given. Couples share one, so nobody is
    // refused.
    QString remarqueCompte(const F_RENSSAL& fiche, const F_RENSSAL& avant);

private:
    struct Personne {
        QString matricule;
        QString nom;
        QString secu;
        DayNumber naissance = 0;
        DayNumber depart = 0;
        std::array<QString, 2> comptes; // the numbers that an IBAN and a RIB share
    };
    static Personne personne(const F_RENSSAL& fiche);
    void read();

    std::optional<std::vector<Personne>> personnes_;
};

} // namespace ravo
