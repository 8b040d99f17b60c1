#include "features/payslips/printing/staff_reports.h"

#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/constants/rate_cumuls.h"
#include "core/payroll/loans/advances.h"
#include "core/report-objects/counted_payslips.h"
#include "core/report-objects/record_rows.h"
#include "core/runtime/choice_tables.h"
#include "features/payslips/history/history_screen.h"
#include "toolkit/launcher/launcher.h"

namespace ravo {

namespace {

constexpr int groupeLigne = 210;
constexpr int droitAcomptes = 14400;
constexpr int tableEtatsAcompte = 1743;

// Reads rows that `gather` makes anew each time the level starts.
template <typename Row>
LectureFiche gatheredRows(std::vector<Row>& rows, Row& shown, std::function<void()> gather)
{
    const LectureFiche read = lectureDuTableau(rows, [&shown](const Row& row) { shown = row; });
    return [&rows, gather, read](DemandeFiche demande) {
        if (demande == DemandeFiche::Premiere) {
            rows.clear();
            gather();
        }
        return read(demande);
    };
}

class EcranCumuls : public ContexteEdition {
public:
    EcranCumuls()
    {
        edition.masque = "CUMULS";
        bind("nonCalcules", missing_);
        visibleIf(champNonCalcules, [this] {
            missing_ = nonCalcules(traitement, salarie->SA_No_Salarie, pickedByHand_);
            return !missing_.isEmpty();
        });
        int number = 0;
        for (const ValueRef value : std::initializer_list<ValueRef>{
                 shown_.title, shown_.open, shown_.month, shown_.quarter, shown_.year})
            bind(groupeLigne, ++number, value);
        // The page says it as its own reads found it, which fail the print if they fail.
        edition.onLevel(0, [this, next = lectureDesSalaries()](DemandeFiche demande) {
            if (demande == DemandeFiche::Premiere)
                missing_ = nonCalcules(traitement, salarie->SA_No_Salarie, pickedByHand_);
            return next(demande);
        });
        apresImpression = [this](ResultatEdition) { donnees_.emplace(); };
        edition.onLevel(1, gatheredRows(rows_, shown_, [this] { readCumuls(); }));
    }

private:
    struct Row {
        QString title;
        double open = 0, month = 0, quarter = 0, year = 0;
    };

    // Each total includes the shorter ones.
    void readCumuls()
    {
        SalarieEnPaie employee(*this, *donnees_);
        if (!employee.read())
            return;
        oublieLesJoursNonMaintenus(*donnees_, employee.bulletin, employee.cumuls);
        const bool closed = salarie->SA_Etat_Paie == EtatPaie::Cloture;
        for (const F_CUMSAL* cumul : employee.cumuls.lignes<F_CUMSAL>()) {
            const TValeursPeriodes& values = cumul->VB_.ValeurCum_;
            const F_CST* definition = donnees_->constanteDuCumul(cumul->VB_Numero);
            const double open = isCalculated(*salarie) ? values.Intermediaire.get() : 0;
            const double pending = closed ? 0 : open + values.Mois;
            if (!definition || (open == 0 && values.Mois == 0 && values.Annee == 0))
                continue;
            const double rate = open != 0 ? open : values.Mois.get();
            if (!estUnTaux(cumul->VB_Numero))
                rows_.push_back({definition->CT_Intitule, open, open + values.Mois,
                                 pending + values.Trimestre, pending + values.Annee});
            else if (rate >= 0) // that of the income tax is below 0 when he has none of his own
                rows_.push_back({.title = definition->CT_Intitule, .open = open, .month = rate});
        }
    }

    std::optional<DonneesDePaie> donnees_{std::in_place}; // of one run
    std::vector<Row> rows_;
    Row shown_;
    QString missing_;
};

class EcranAcomptes : public ContexteEdition {
public:
    EcranAcomptes()
    {
        edition.masque = "ACOMPTES";
        int number = 0;
        for (const ValueRef value :
             std::initializer_list<ValueRef>{shown_.matricule, shown_.name, shown_.slot,
                                             shown_.state, shown_.paidOn, shown_.amount, total_})
            bind(groupeLigne, ++number, value);
        edition.onLevel(0, gatheredRows(rows_, shown_, [this] { readAdvances(); }));
    }

private:
    struct Row {
        QString matricule, name;
        int slot = 0;
        QString state;
        Day paidOn;
        double amount = 0;
    };

    void readAdvances()
    {
        total_ = 0;
        Class_CumulSalarie cumuls;
        for (bool more = PasseAuPremierSalarie(traitement); more;
             more = PasseAuSalarieSuivant(traitement)) {
            cumuls.LireFichier(salarie->SA_No_Salarie, Class_CumulSalarie::partAcomptes);
            for (const F_CUM2SAL* acompte : cumuls.lignes<F_CUM2SAL>())
                add(*acompte);
        }
    }

    void add(const F_CUM2SAL& acompte)
    {
        const auto& values = acompte.VC_Cumul_;
        if (values.EtatAcompte == EtatAcompte::Aucun || values.ValeurAVerser == 0)
            return;
        rows_.push_back({salarie->SA_Matricule, nomComplet(*salarie),
                         acompte.VC_Numero - NumeroCumul::PremierAcompte + 1,
                         LibelleCodeTable(tableEtatsAcompte, values.EtatAcompte + 1),
                         values.DateDePaiement, values.ValeurAVerser});
        total_ += values.ValeurAVerser;
    }

    std::vector<Row> rows_;
    Row shown_;
    double total_ = 0;
};

} // namespace

void startEditionDesCumuls()
{
    LanceEcranEdition<EcranCumuls>(ecranEditionCumuls,
                                   DroitHistorique::Bulletins + DroitHistorique::Imprimer);
}

void startEditionDesAcomptes()
{
    LanceEcranEdition<EcranAcomptes>(ecranEditionAcomptes, droitAcomptes);
}

} // namespace ravo
