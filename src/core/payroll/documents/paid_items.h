// What an employee was paid of the items that documents take, payslip by payslip. An item names the
// zones that it adds to and those that it subtracts from (RU_Divers_EnPlus and its kin).
//
// The payslip of the open month, once it is calculated, counts as it will when it is closed: a
// certificate is the same on either side of the closing.
#pragma once

#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/documents/employee_dossier.h"
#include "core/payroll/employees/salary_values.h"

namespace ravo {

struct ContexteEvaluation;

struct ZoneDeDocument {
    enum Cotisations { Aucune, Montant, Base, ValeurBase }; // what counts of a contribution

    Declaration ensemble = Declaration::Divers;
    int element = 0;
    Cotisations cotisations = Aucune;
    bool gains = true;                         // the amount of the other items counts
    Element valeur = Element::MontantSalarial; // or this, in its place
};

// Whether he was away for all of the month that it pays.
bool absentToutLeMois(ContexteEvaluation& contexte, const BulletinPaye& bulletin);
// Its hours, by the cumuls that add (1) and subtract (-1) them; none of such a month. Absences of
// closed months take theirs back.
double heuresDuBulletin(FileOwner& fichiers, const BulletinPaye& bulletin,
                        const std::function<int(int numero)>& sens);

struct BulletinDeDocument : F_HAFF {
    const BulletinPaye* paye = nullptr;
    double rappels = 0; // what it has more than it paid, or less, as it is of its month
};

class PaieDesDocuments {
public:
    // From that day on. Absences count in the months of their days, whenever they were known,
    // unless one asks for what each payslip paid, and arrears of salary that were paid before
    // `rappels` in those that they are for.
    enum class Absences { DeLeurMois, DeLeurBulletin };
    PaieDesDocuments(DossierSalarie& dossier, DayNumber depuis, DayNumber rappels = 0,
                     Absences absences = Absences::DeLeurMois);
    PaieDesDocuments(const PaieDesDocuments&) = delete;

    const std::vector<BulletinDeDocument>& bulletins() const { return bulletins_; }
    std::vector<BulletinDeDocument> entre(DayNumber debut, DayNumber fin) const;

    double somme(const ZoneDeDocument& zone, const BulletinDeDocument& bulletin) const;
    double somme(const ZoneDeDocument& zone,
                 const std::vector<BulletinDeDocument>& bulletins) const;
    // The same for the items of one periodicity (RU_AATPeriodicite).
    double rappels(const ZoneDeDocument& zone, int periodicite,
                   const BulletinDeDocument& bulletin) const;
    // Its gross; none when it is one sum for several months. Of some months before the company's
    // first only the cumuls were imported.
    std::optional<double> brut(const ZoneDeDocument& zone,
                               const BulletinDeDocument& bulletin) const;
    // Whether an item of the company feeds that zone: nothing else but its payslips tells it then.
    // Of one periodicity, or of any.
    bool donne(const ZoneDeDocument& zone, int periodicite = 0) const;
    // 0 when the company has named no such cumul.
    double cumul(int numero, const BulletinDeDocument& bulletin) const;
    // Those of his contract. They are the same in each month, and a payslip takes his absences from
    // them: in a month that he was absent in they are the ones that it has, or he would have worked
    // some though he was away for all of it. A short absence leaves him fewer than a whole month.
    double heuresDuContrat(const BulletinDeDocument& bulletin) const;
    // Those of the cumul that the company has named for them.
    double heuresTravaillees(int numero, const BulletinDeDocument& bulletin) const;
    // The pay of a month before the company's first was imported without them.
    bool sansHeures(const BulletinDeDocument& bulletin) const;
    // Of his contract on its last day.
    Byte typeDeSalaire(const BulletinDeDocument& bulletin) const
    {
        return contratDe(bulletin).first.FP_Salaire_.Type;
    }

private:
    std::pair<F_RENSSAL, ValeursSalaire> contratDe(const BulletinDeDocument& bulletin) const;
    template <typename Takes>
    double sum(const ZoneDeDocument& zone, const BulletinDeDocument& bulletin, Takes takes) const;

    DossierSalarie& dossier_;
    std::vector<F_RUB> rubriques_; // those that any document takes
    HistoriqueDePaie paie_;
    std::vector<BulletinDeDocument> bulletins_;
};

// The date of his last closed payslip; 0 when he has none.
DayNumber dernierePaie(DossierSalarie& dossier);

} // namespace ravo
