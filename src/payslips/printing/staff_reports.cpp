#include "payslips/printing/staff_reports.h"

#include "datamodel/employee/payroll_state.h"
#include "payroll/constants/history_sums.h"
#include "payroll/periods/advances.h"
#include "payslips/history/history_screen.h"
#include "reports/framework/launcher.h"
#include "runtime/code_tables.h"

namespace ravo {

namespace {

constexpr int groupeLigne = 210;
constexpr int droitAcomptes = 14400;
constexpr int tableEtatsAcompte = 1743;

// The rows of a level, gathered when it starts; the mask's fields are bound to `shown`.
template <typename Row>
struct GatheredRows : std::vector<Row> {
    LectureFiche reader(std::function<void()> gather)
    {
        return [this, gather](DemandeFiche demande) {
            if (demande == DemandeFiche::Premiere) {
                this->clear();
                gather();
            }
            const int answer = readFrom(*this, position, demande);
            if (answer != ReponseFiche::Fin)
                shown = *position;
            return answer;
        };
    }

    Row shown{};
    typename std::vector<Row>::iterator position;
};

class EditionCumuls : public ContexteEdition {
public:
    EditionCumuls()
    {
        masque = "CUMULS";
        imprime = true;
        Row& shown = rows_.shown;
        int number = 0;
        for (const ValueRef value : std::initializer_list<ValueRef>{
                 shown.title, shown.open, shown.month, shown.quarter, shown.year})
            bind(groupeLigne, ++number, value);
        onLevel(0, lectureDesSalaries());
        apresImpression = [this](ResultatEdition) { donnees_.emplace(); };
        onLevel(1, rows_.reader([this] { readCumuls(); }));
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
        if (!employee.lit())
            return;
        const bool closed = salarie->SA_Etat_Paie == EtatPaie::Cloture;
        for (const F_CUMSAL* cumul : employee.cumuls.lignes<F_CUMSAL>()) {
            const TValeursPeriodes& values = cumul->VB_.ValeurCum_;
            const F_CST* definition = donnees_->constanteDuCumul(cumul->VB_Numero);
            const double open = estCalcule(*salarie) ? values.Intermediaire.get() : 0;
            const double pending = closed ? 0 : open + values.Mois;
            if (definition && (open != 0 || values.Mois != 0 || values.Annee != 0))
                rows_.push_back({definition->CT_Intitule, open, open + values.Mois,
                                 pending + values.Trimestre, pending + values.Annee});
        }
    }

    std::optional<DonneesDePaie> donnees_{std::in_place}; // of one run
    GatheredRows<Row> rows_;
};

class EditionAcomptes : public ContexteEdition {
public:
    EditionAcomptes()
    {
        masque = "ACOMPTES";
        imprime = true;
        Row& shown = rows_.shown;
        int number = 0;
        for (const ValueRef value :
             std::initializer_list<ValueRef>{shown.matricule, shown.name, shown.slot, shown.state,
                                             shown.paidOn, shown.amount, total_})
            bind(groupeLigne, ++number, value);
        onLevel(0, rows_.reader([this] { readAdvances(); }));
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
        rows_.push_back({salarie->SA_Matricule,
                         salarie->SA_Nom.text() + ' ' + salarie->SA_Prenom.text(),
                         acompte.VC_Numero - NumeroCumul::PremierAcompte + 1,
                         LibelleCodeTable(tableEtatsAcompte, values.EtatAcompte + 1),
                         values.DateDePaiement, values.ValeurAVerser});
        total_ += values.ValeurAVerser;
    }

    GatheredRows<Row> rows_;
    double total_ = 0;
};

} // namespace

void lanceEditionDesCumuls()
{
    LanceEcranEdition<EditionCumuls>(ecranEditionCumuls,
                                     DroitHistorique::Bulletins + DroitHistorique::Imprimer);
}

void lanceEditionDesAcomptes()
{
    LanceEcranEdition<EditionAcomptes>(ecranEditionAcomptes, droitAcomptes);
}

} // namespace ravo
