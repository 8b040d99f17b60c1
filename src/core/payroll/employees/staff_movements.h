// Who came to each establishment and who left it, and whom it has when a day ends: worked out from
// their records and their closed payslips.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"

#include <map>
#include <optional>
#include <vector>

namespace ravo {

enum class Transfert { Aucun, Venu, Parti };

// Either day may be none.
struct MouvementDePersonnel {
    F_SAL salarie; // with the place where it happened
    DayNumber entree = 0;
    DayNumber sortie = 0;
    Transfert transfert = Transfert::Aucun; // from another establishment, or to one
};

struct ComptesDePersonnel {
    int entrees = 0;
    int sorties = 0;
    int hommes = 0; // when they count moves: more, or fewer
    int femmes = 0;
    bool operator==(const ComptesDePersonnel&) const = default;
};
using ComptesParEtablissement = std::map<QString, ComptesDePersonnel>;

struct MotifDeMouvement {
    QString code;
    QString titre;
};

class MouvementsDuPersonnel {
public:
    // His moves of the period. Whoever came back has those of each of his stays.
    std::vector<MouvementDePersonnel> mouvementsDe(F_SAL salarie, const Periode& periode);
    ComptesParEtablissement comptesDeTous(const Periode& periode);
    // Whom they have when each of these months ends, and the moves of that month.
    std::vector<ComptesParEtablissement> effectifsDesMois(DayNumber premier, int mois);
    // Whom each establishment has when that day ends.
    ComptesParEtablissement presentsAuSoir(DayNumber jour);

    static void count(ComptesParEtablissement& comptes, const MouvementDePersonnel& mouvement);
    // What the statement of moves calls a reason, a kind of contract or a nationality.
    MotifDeMouvement motif(int table, const QString& code);

private:
    struct Sejour {
        F_SAL lieu;
        DayNumber arrivee;
    };

    std::vector<MouvementDePersonnel> mouvementsDe(const F_SAL& salarie, const F_RENSSAL& personne,
                                                   const Periode& periode);
    // Where he is when that day ends, if he is one of the staff.
    std::optional<QString> placeAuSoir(const F_SAL& salarie, const F_RENSSAL& fiche,
                                       DayNumber jour);
    F_SAL placeLe(DayNumber jour, F_SAL salarie);
    std::vector<Sejour> sejoursDe(const F_SAL& salarie, const F_RENSSAL& personne, DayNumber fin);
    std::vector<MouvementDePersonnel>
    mouvementsDuSejour(const F_SAL& salarie, const F_RENSSAL& personne, const Periode& periode);
    bool isDeclared(const F_RENSSAL& personne);

    TBaseF apart_;
};

} // namespace ravo
