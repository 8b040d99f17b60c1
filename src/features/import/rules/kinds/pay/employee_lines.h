// The lines about the payslip and the time of employees. Those of one employee that follow each
// other are written together.
#pragma once

#include "core/payroll/events/time_batch.h"
#include "features/import/rules/kinds/pay/events.h"
#include "features/import/rules/kinds/pay/past_stoppages.h"
#include "features/import/rules/kinds/pay/taken_over_pay.h"
#include "features/import/rules/kinds/pay/values.h"

namespace ravo {

class LignesDesSalaries {
public:
    LignesDesSalaries(JournalImportation& journal, bool toujoursCreer);

    void declare();
    ValueRef champ(const DescripteurChamp& champ);
    void mark(const DescripteurChamp& champ) { evenements_.mark(champ); }

    // A new line, of the employee whom its key names: the lines of the one before are written
    // first. `cle` is the check of that key. Answers an error, or 0.
    int open(const QString& matricule, int cle);
    // The same for the bearer of a badge, who is known once the line has given its date.
    int openBadge(const QString& badge);
    int openPorteur(const QString& badge, int cle);

    // The line is accepted.
    void takeValeur() { valeurs_.take(); }
    void takeEvenement(bool pointage) { evenements_.take(pointage); }
    // `duBulletin`: what it gives is lost without an open payslip. `donnees`: another line that
    // gives them too replaces them.
    void takeTravail(TravailDePaie travail, bool duBulletin = false,
                     std::vector<ValeurDonnee> donnees = {});
    void takeArret(const F_ArretDeTravail& arret);
    // The line gives him an advance.
    void noteAcompte();
    // It gives him pay that another program paid: of a closed month, or in his totals.
    void takePasse(TravailDePaie travail, const std::optional<MoisRepris::Ligne>& mois);

    DitAvant& avant() { return lu_.avant; }
    void noteSiDejaDonnee(const ValeurDonnee& valeur) { lu_.noteSiDejaDonnee(valeur); }

    // False when a write failed.
    bool save();
    // After the last line.
    bool saveAll();
    void finish();

private:
    void commence(bool parBadge);
    int select(const QString& matricule, int cle);
    int openSalarie(const QString& matricule);
    bool process(const TravailDeTemps& travail);
    void faitLesTravaux(ContexteEvaluation& contexte);
    void nommeLesAcomptesGardes();

    SalarieLu lu_;
    LotDeTemps lot_{lu_.owner};
    ValeursLues valeurs_{lu_};
    EvenementsLus evenements_{lu_};
    PaieReprise passe_{lu_};
    ArretsLus arrets_{lu_};
    std::vector<TravailDeLigne> travaux_;
    std::map<int, int> acomptes_; // the last line on each employee's
    std::set<int> acomptesAvant_; // who had one to be paid before this import
};

} // namespace ravo
