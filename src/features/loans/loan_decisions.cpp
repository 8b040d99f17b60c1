// What each decision asks, for one loan or for the marked ones.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/instalments/debt.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "features/loans/loans.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int messageRefus = 410;
constexpr int plusLongueListe = 12; // of refused loans, in one box

constexpr struct {
    DecisionPret decision;
    int ecranDUnPret;
    int ecranDesPrets;
} ecrans[] = {
    {DecisionPret::Arret, 753, 1253},
    {DecisionPret::Contentieux, 754, 1254},
    {DecisionPret::RemboursementPartiel, 762, 1255},
    {DecisionPret::RemboursementTotal, 763, 1256},
    {DecisionPret::Deblocage, 759, 1251},
    {DecisionPret::Report, 765, 1252},
    {DecisionPret::Reprise, 8390, 8391},
};

class SaisieDecision : public ContexteStandard {
public:
    SaisieDecision(DecisionPret decision, std::vector<int> prets, bool groupee)
        : prets_(std::move(prets)), nombreDePrets_(int(prets_.size()))
    {
        demande_.decision = decision;
        demande_.groupee = groupee;
        demande_.nombre = 1;
        // The report on decisions leaves out those without a date, or after the month being paid.
        const DayNumber today = DonneDateDuJour();
        demande_.effet = today;
        demande_.date = std::min(today, SocieteCourante->DonnePAI().DonneMoisDePaie().fin);
        bind("nombreDePrets", nombreDePrets_);
        bind("numero", demande_.numero);
        bind("date", demande_.date);
        bind("effet", demande_.effet);
        bind("premiere", demande_.premiere);
        bind("motif", demande_.motif);
        bind("libelleMotif", libelleMotif_);
        bind("montant", demande_.montant);
        bind("modePaiement", demande_.modePaiement);
        bind("nombre", demande_.nombre);
        bind("franchise", demande_.franchise);
        bind("salarie", salarie_);
        bind("prochaine", prochaine_);
        bind("capital", capital_);
        onValidate(demande_.motif, [this](FieldCall& call) {
            constexpr int type = TypeTableGRH::MotifArretPret;
            const Answer answer = controlCode(call, NatureCode::CodeTableGRH, type);
            if (accepts(answer))
                libelleMotif_ = libelleCode(NatureCode::CodeTableGRH, call.value.text(), type);
            return answer;
        });
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return decide(); });
    }

    void showSituation(const F_PRET& pret)
    {
        const auto salaries = openFile<F_SAL>();
        if (found(ChercheSalarie(salaries, pret.SA_Matricule))) {
            salarie_ = nomComplet(*salaries);
            demande_.premiere = premiereEcheanceProposee(pret, salaries);
        }
        // One that is entered late was lent before its first instalment.
        if (demande_.decision == DecisionPret::Deblocage && demande_.premiere != 0)
            demande_.effet = std::min<DayNumber>(demande_.effet, demande_.premiere);
        const SituationPret situation =
            situationDuPret(pret, echeancesDe(openFile<F_AMORTIS>(), pret.PR_NoPret));
        if (situation.prochaine)
            prochaine_ = situation.prochaine->AP_DateEcheance;
        capital_ = situation.due;
        setSubtitle(QString::number(pret.PR_NoPret));
    }

    // Of those that may take the decision.
    void showTotal()
    {
        const auto prets = openFile<F_PRET>();
        const auto echeances = openFile<F_AMORTIS>();
        for (const int numero : prets_) {
            PrepareClePretNumero(*prets, numero);
            const auto siennes = found(SCHERCHER(prets, 1)) ? echeancesDe(echeances, numero)
                                                            : std::vector<F_AMORTIS>();
            if (decisionPossible(*prets, siennes, demande_.decision, true) == RefusPret::Aucun)
                capital_ = capital_ + situationDuPret(*prets, siennes).due;
        }
    }

    void init() override
    {
        ContexteStandard::init();
        TABGRH_DefinitMasqueCode(TypeTableGRH::MotifArretPret);
    }

private:
    // When nothing was decided the user stays on what he typed; the others of a group are done.
    ScreenAnswer decide()
    {
        QStringList refuses = decidePrets(prets_, demande_);
        if (refuses.isEmpty())
            return ScreenAnswer::Close;
        const bool decided = refuses.size() < nombreDePrets_;
        if (refuses.size() > plusLongueListe)
            refuses = refuses.mid(0, plusLongueListe) << QString(u'…');
        MAIN_AfficheMessage(Boite::Information, messageRefus, refuses.join(u'\n'));
        return decided ? ScreenAnswer::Close : ScreenAnswer::Stay;
    }

    DemandeDecision demande_;
    std::vector<int> prets_;
    int nombreDePrets_;
    QString libelleMotif_;
    QString salarie_;
    Day prochaine_;
    Real capital_;
};

} // namespace

int ecranDeDecision(DecisionPret decision, bool groupee)
{
    const auto* entry =
        std::ranges::find_if(ecrans, [=](const auto& e) { return e.decision == decision; });
    return groupee ? entry->ecranDesPrets : entry->ecranDUnPret;
}

void decidePourUnPret(DecisionPret decision, const F_PRET& pret)
{
    const auto saisie =
        std::make_shared<SaisieDecision>(decision, std::vector<int>{pret.PR_NoPret}, false);
    saisie->showSituation(pret);
    OuvreEcran(ecranDeDecision(decision, false), saisie);
}

void decidePourLesPrets(DecisionPret decision, const std::vector<int>& prets)
{
    const auto saisie = std::make_shared<SaisieDecision>(decision, prets, true);
    saisie->showTotal();
    OuvreEcran(ecranDeDecision(decision, true), saisie);
}

} // namespace ravo
