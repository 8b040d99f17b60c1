// The lists of loans: one employee's, everybody's, and the chooser.
#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/instalments/debt.h"
#include "core/payroll/loans/loan_reports.h"
#include "core/platform/switches.h"
#include "core/runtime/interaction.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "features/loans/loans.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/screens/lists/hidden_marks.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"

namespace ravo {
namespace {

enum Ecran { Choix = 750, DuSalarie = 800, DeTous = 804 };
constexpr int PretDebloque = 323;

constexpr std::pair<int, DecisionPret> decisions[] = {
    {20, DecisionPret::Arret},
    {21, DecisionPret::Contentieux},
    {22, DecisionPret::RemboursementPartiel},
    {23, DecisionPret::RemboursementTotal},
    {24, DecisionPret::Deblocage},
    {25, DecisionPret::Report},
    {29, DecisionPret::Reprise},
};

enum EtatAffiche { ABloquer, EnCours, AuContentieux, Solde, Arrete, RembourseEnPartie, Reporte };

// The last that holds.
EtatAffiche etatDe(const F_PRET& pret, const std::optional<F_AMORTIS>& prochaine)
{
    EtatAffiche etat = ABloquer;
    const std::pair<bool, EtatAffiche> tests[] = {
        {pret.PR_Pretdebloque != 0, EnCours},
        {pret.PR_Pretarrete != 0, Arrete},
        {pret.PR_Pretcontentieux != 0, AuContentieux},
        {pret.PR_PretRemboursePartiel != 0, RembourseEnPartie},
        {prochaine && prochaine->AP_NombreReports > 0, Reporte},
        {pret.PR_Pretsolde != 0, Solde},
    };
    for (const auto& [holds, shown] : tests) {
        if (holds)
            etat = shown;
    }
    return etat;
}

class ListePrets : public ContexteListe {
public:
    const File<F_PRET> pret = files().add<F_PRET>();

    // Everybody's: from `depart` on when it chooses, with marks otherwise.
    ListePrets(ModeListe mode, int numero = 0, int depart = 0) : depart_(depart)
    {
        PrepareClePretNumero(*pret, numero);
        declare(mode, mode == ModeListe::Choix ? nullptr : &marques_);
        caches_ = SalariesCaches(DroitPret::Modifier);
        if (mode == ModeListe::Gestion)
            declareDecisions([this](DecisionPret decision) { decidePourMarques(decision); });
    }

    // One employee's.
    explicit ListePrets(const DemandeSalarie& demande)
        : duSalarie_(true), consultation_(demande.consultation), accepte_(demande.accepte)
    {
        readOnly_ = demande.readOnly;
        *salarie_ = *demande.salarie;
        PrepareClePret(*pret, 0, salarie_->SA_Matricule, {});
        declare(ModeListe::Gestion, nullptr);
        FIN_STD_DeclareCommande(Commande::Precedente, [this] { return change(false); });
        FIN_STD_DeclareCommande(Commande::Suivante, [this] { return change(true); });
        if (consultation_)
            return;
        onListCommand(Commande::Creer, [this] {
            PRET_G_GerePret({.mode = ModeFiche::Creation, .serie = FSS_L_OptionSerie()},
                            {*salarie_});
        });
        declareDecisions([this](DecisionPret decision) { decidePourUnPret(decision, pret); });
    }

    void init() override
    {
        ContexteListe::init();
        if (duSalarie_)
            showSalarie();
    }

private:
    void declare(ModeListe mode, EnsembleMarques* marques)
    {
        FSS_L_InitContexteListe({.fichier = pret,
                                 .index = duSalarie_ || marques ? 2 : 1,
                                 .mode = mode,
                                 .marques = marques});
        FSS_L_DeclareRecherche(pret->PR_NoPret, pret->PR_LibellePret);
        bind("salarie", nom_);
        bind("etat", etat_);
        bind("type", type_);
        bind("prochaine", prochaine_);
        bind("echeance", echeance_);
        bind("capital", capital_);
        droit = [this] {
            findSalarie();
            return int(salarie_->SA_Confidentialite);
        };
        if (mode == ModeListe::Choix || consultation_)
            return;
        onListCommand(Commande::Modifier,
                      [](const OptionsFiche& options) { PRET_G_GerePret(options); });
        onListCommand(Commande::Supprimer, [this] { remove(); });
    }

    void declareDecisions(const std::function<void(DecisionPret)>& decide)
    {
        for (const auto& [commande, decision] : decisions)
            onListCommand(commande, duSalarie_ ? Needs::Row : Needs::Marks, [=, this] {
                if (requireRight(DroitPret::Modifier, salarie_->SA_Confidentialite))
                    decide(decision);
            });
    }

    RowAnswer acceptLigne() override
    {
        if (duSalarie_ && pret->SA_Matricule != salarie_->SA_Matricule)
            return RowAnswer::Stop;
        return acceptIf(!(pret->ZR_PR_FlagInfosGenerales & 1) && pret->PR_NoPret >= depart_ &&
                        !caches_.contains(pret->SA_Matricule));
    }

    bool prepareCle(Bord bord) override
    {
        if (!duSalarie_)
            return false;
        constexpr int plusGrandNumero = 32767;
        PrepareClePret(*pret, bord == Bord::Debut ? 0 : plusGrandNumero, salarie_->SA_Matricule,
                       bord == Bord::Debut ? QString() : QString(10, u'_'));
        return true;
    }

    void findSalarie()
    {
        if (!duSalarie_ && salarie_->SA_Matricule != pret->SA_Matricule)
            ChercheSalarie(salarie_, pret->SA_Matricule);
    }

    void loadLigne() override
    {
        findSalarie();
        nom_ = nomComplet(*salarie_);
        type_ = intituleDuCode(TypeTableGRH::TypeDePret, pret->TG_TypeDePret);
        const SituationPret situation =
            situationDuPret(pret, echeancesDe(echeances_, pret->PR_NoPret));
        etat_ = etatDe(pret, situation.prochaine);
        prochaine_ = situation.prochaine ? situation.prochaine->AP_DateEcheance : Day();
        // What a limit has moved of one is due apart from the others.
        echeance_ = situation.prochaine ? situation.prochaine->AP_Annuite.get()
                                        : pret->PR_MontantEcheance.get();
        capital_ = situation.due;
    }

    void ligneChoisie() override
    {
        if (!duSalarie_ || consultation_)
            return;
        const auto siennes =
            nbLignes() == 0 ? std::vector<F_AMORTIS>() : echeancesDe(echeances_, pret->PR_NoPret);
        for (const auto& [commande, decision] : decisions)
            MENU_ActiveCommande(nbLignes() != 0 && decisionPossible(pret, siennes, decision,
                                                                    false) == RefusPret::Aucun,
                                commande);
    }

    void decidePourMarques(DecisionPret decision)
    {
        EnsembleMarques choisis = marquesOuSelection(*this, &marques_);
        std::vector<int> numeros;
        const auto prets = openFile<F_PRET>();
        for (PositionMarque at = 0; SELECT_LitSuivant(at, prets, &choisis);)
            numeros.push_back(prets->PR_NoPret);
        if (marques_.isEmpty() && numeros.size() <= 1)
            decidePourUnPret(decision, pret);
        else if (confirmeLesMarques(*this, marques_))
            decidePourLesPrets(decision, numeros);
    }

    void remove()
    {
        if (pret->PR_Pretdebloque && !diagnosticMode()) {
            MAIN_AfficheMessage(Boite::Information, PretDebloque);
            return;
        }
        const int numero = pret->PR_NoPret;
        FSS_S_OuvreFiche(*this, pret,
                         {.after = [=, this] { return deleteEcheancier(echeances_, numero); }});
    }

    // --- From one employee to the next, in the order of the list that opened this one

    ScreenAnswer change(bool suivant)
    {
        auto* liste = dynamic_cast<ContexteStandard*>(parent());
        const F_SAL depart = *salarie_;
        while (true) {
            const auto voisin =
                liste ? liste->neighbour(salarie_, salarie_.recordNumber(), suivant) : std::nullopt;
            if (!voisin || *voisin == 0 || !found(readRecord(salarie_, *voisin))) {
                *salarie_ = depart;
                bip_erreur();
                return ScreenAnswer::Stay;
            }
            if (!accepte_ || accepte_(salarie_))
                break;
        }
        liste->followRecord(salarie_);
        showSalarie();
        return ScreenAnswer::Redisplay;
    }

    void showSalarie()
    {
        setSubtitle(QString("%1  %2  %3")
                        .arg(salarie_->SA_Matricule.text().trimmed(), salarie_->SA_Nom.text(),
                             salarie_->SA_Prenom.text()));
    }

    bool duSalarie_ = false;
    bool consultation_ = false;
    std::function<bool(const F_SAL&)> accepte_;
    int depart_ = 0;
    EnsembleMarques marques_;
    SalariesCaches caches_;
    const File<F_SAL> salarie_ = openFile<F_SAL>();
    const File<F_AMORTIS> echeances_ = openFile<F_AMORTIS>();
    QString nom_;
    QString type_; // its title
    int etat_ = 0;
    Day prochaine_;
    double echeance_ = 0;
    Real capital_;
};

void openPremierSalarie()
{
    const auto salaries = openFile<F_SAL>();
    if (hasRecord(SPREMIERE(salaries, 1)))
        PRET_L_ListePrets({.salarie = salaries});
}

} // namespace

void PRET_L_ListePrets(const DemandeSalarie& demande)
{
    EXECUTE2_OuvreListe<ListePrets>(DroitPret::Traitement, DuSalarie, demande);
}

void PRET_L_TousLesPrets()
{
    if (requireRight(DroitPret::TousLesSalaries))
        EXECUTE2_OuvreListe<ListePrets>(DroitPret::Traitement, DeTous, ModeListe::Gestion);
}

std::optional<int> PRET_L_ChoisitPret(int numero, int depart)
{
    const auto liste =
        chooseInList<ListePrets>(DroitPret::Traitement, Choix, ModeListe::Choix, numero, depart);
    return liste ? std::optional<int>(liste->pret->PR_NoPret) : std::nullopt;
}

void registerLoans()
{
    registerEmployeeAction(ActionSalarie::Prets, PRET_L_ListePrets);
    registerEmployeeAction(ActionSalarie::TousLesPrets,
                           [](const DemandeSalarie&) { PRET_L_TousLesPrets(); });
    registerEmployeeAction(ActionSalarie::MemePret, PRET_G_SaisitPrets);
    registerCommand({.numero = DroitPret::TousLesSalaries, .run = PRET_L_TousLesPrets});

    declareScreenSample(Choix, [] { PRET_L_ChoisitPret(0); });
    declareScreenSample(DuSalarie, openPremierSalarie);
    declareScreenSample(DeTous, PRET_L_TousLesPrets);
    declareScreenSample(751, [] {
        const auto salaries = openFile<F_SAL>();
        if (hasRecord(SPREMIERE(salaries, 1)))
            PRET_G_GerePret({.mode = ModeFiche::Creation}, {*salaries});
    });
    for (const auto& [commande, decision] : decisions) {
        const auto unPret = [decision = decision] {
            const auto prets = openFile<F_PRET>();
            SPREMIERE(prets, 1);
            decidePourUnPret(decision, prets);
        };
        declareScreenSample(ecranDeDecision(decision, false), unPret);
        declareScreenSample(ecranDeDecision(decision, true),
                            [decision = decision] { decidePourLesPrets(decision, {1}); });
    }
}

} // namespace ravo
