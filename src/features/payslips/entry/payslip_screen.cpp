#include "features/payslips/entry/payslip_screen.h"

#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/entry/batch_calculation.h"
#include "core/runtime/amounts.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/payslips/entry/assistant/assistant.h"
#include "features/payslips/entry/calculation_screens.h"
#include "features/payslips/entry/payslip_grids.h"
#include "features/payslips/printing/payslip_printing.h"
#include "toolkit/common/employee_lock.h"
#include "toolkit/common/employee_numbers.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {

namespace {

constexpr int commandeCalculer = 200;
constexpr int commandeCalculEnvers = 201;
constexpr int commandeAssistant = 202;
constexpr int commandeApercu = 203;
constexpr int commandeImprimer = 204;
constexpr std::array commandesDeSaisie{commandeCalculer,
                                       commandeCalculEnvers,
                                       commandeAssistant,
                                       commandeApercu,
                                       commandeImprimer,
                                       CommandeGrille::AjouterRubrique,
                                       CommandeGrille::RetirerRubrique,
                                       CommandeGrille::SupprimerAbsence,
                                       CommandeGrille::SupprimerAbsencePrevue};

constexpr int groupeBulletin = 200;
constexpr int champCommentaire = 23;
constexpr int ongletAbsencesPrevues = 3;

// Bound from field 11 on.
constexpr std::array totaux{Cumul::Brut,      Cumul::CotisationsSalariales, Cumul::NetImposable,
                            Cumul::NetAPayer, Cumul::CotisationsPatronales, Cumul::CoutTotal};

// The record that Fiche locks and steps through is the employee; what is edited is `bulletin_`.
class FicheBulletin : public Fiche<F_SAL> {
public:
    explicit FicheBulletin(const DemandeBulletin& demande)
        : Fiche({.record = demande.salarie, .consultation = demande.consultation}),
          demande_(demande)
    {
        bind(groupeBulletin, 1, nom_);
        bind(groupeBulletin, 2, etat_);
        bind(groupeBulletin, 3, emploi_);
        bind(groupeBulletin, 4, remarque_);
        for (int line = 0; line < int(bulletin_.entete.commentaires.size()); ++line)
            bind(groupeBulletin, 5 + line, bulletin_.entete.commentaires[line]);
        for (int total = 0; total < int(totaux.size()); ++total)
            bind(groupeBulletin, 11 + total, totaux_[total]);
        bind(groupeBulletin, 17, retenues_);
        declarePeriode(*this, bulletin_.entete);
        declareFields();
        declareCommands();
    }

    void init() override
    {
        // Another window may have calculated or printed it meanwhile.
        const bool comesBack = bulletin_.salarie().SA_No_Salarie != 0;
        Fiche::init();
        MENU_RetireCommande(!hasQuestions(NiveauReponses::Bulletin), commandeAssistant);
        if (comesBack && !bulletin_.isModified())
            reloadRecord();
    }

    bool tabShown(int, int index) override
    {
        return index != ongletAbsencesPrevues || bulletin_.absencesPrevues.hasNatures();
    }

private:
    void declareFields()
    {
        onValidate(champCommentaire, [](FieldCall& call) {
            return call.changed() ? Answer::YesRedisplay : Answer::Yes;
        });
        onField(etat_, {.display = [this](FieldCall&) {
                    describeState();
                    for (const int commande : commandesDeSaisie)
                        SUNT_ActiveBouton(FIN_STD_FicheModifiable(), commande);
                    return Answer::Yes;
                }});
    }

    void describeState()
    {
        using enum ChiffresDuBulletin::Etat;
        etat_ = bulletin_.isModified() ? programText(u"BSMODI")
                                       : libelleEtatPaie(DonneEtatPaieAffiche(bulletin_.salarie()));
        const auto chiffres = chiffres_.etat();
        remarque_ = chiffres == Calcules ? QString()
                                         : programText(chiffres == Perimes ? u"BSPERI" : u"BSPROV");
        const auto total = [this](int numero) {
            return chiffres_.cumul(numero).VB_.ValeurCum_.Intermediaire;
        };
        const auto shown = [chiffres](double amount) {
            return chiffres == Perimes ? QString("—")
                                       : formatAmount(amount, decimalesDePaie().montant);
        };
        std::ranges::transform(totaux, totaux_.begin(),
                               [&](int numero) { return shown(total(numero)); });
        retenues_ = shown(total(Cumul::Brut) - total(Cumul::CotisationsSalariales) -
                          total(Cumul::NetAPayer));
    }

    void declareCommands()
    {
        beforeSaving([this](CommandCall& call) {
            return confirmeAbsences(bulletin_) ? Check::GoOn : call.goBack();
        });
        whileSaving([this] { return bulletin_.write(); });
        afterClosing([this](CommandCall& call) {
            if (call.outcome == Outcome::Done) {
                bulletin_.apresEcriture();
                reloadRecord();
            }
            // The administrator goes on to calculate, or to the next employee.
            if (call.command == Commande::Valider)
                call.result = ScreenAnswer::Redisplay;
        });

        onStoredPayslip(commandeCalculer, [this] { bulletin_.compute(); });
        onStoredPayslip(commandeCalculEnvers, [this] { computeBackwards(); });
        onStoredPayslip(commandeAssistant, [this] { ASSIST_LanceAssistantPaie(position()); });
        onStoredPayslip(commandeApercu, [this] { print(SortieBulletin::Apercu); });
        onStoredPayslip(commandeImprimer, [this] { print(SortieBulletin::Imprimante); });
    }

    // A command that saves first, and after which the payslip is shown as it is stored.
    void onStoredPayslip(int commande, std::function<void()> action)
    {
        FIN_STD_DeclareCommande(commande, [this, action] {
            if (!FIN_STD_FicheModifiable() || !confirmeAbsences(bulletin_) || !bulletin_.save())
                return ScreenAnswer::Stay;
            action();
            // A save that failed keeps what was entered.
            if (!bulletin_.isModified())
                reloadRecord();
            if (auto* liste = dynamic_cast<ContexteStandard*>(parent()))
                liste->followRecord(fichier);
            return ScreenAnswer::Redisplay;
        });
    }

    void computeBackwards()
    {
        std::optional<F_RUB> courante;
        // The first line is where the cursor starts, which is no choice of the user's.
        if (const F_RUB* own = lignes_.rubriqueCourante(); own && own != &bulletin_.rubriques()[0])
            courante = *own;
        if (!bulletin_.isUpToDate() && !bulletin_.compute())
            return;
        if (SUPERCAL_CalculEnversEcran(bulletin_, courante ? &*courante : nullptr))
            bulletin_.compute();
        else
            bulletin_.recharge();
    }

    void print(SortieBulletin sortie)
    {
        if (bulletin_.isUpToDate() || bulletin_.compute())
            BCUM_E_ImprimeBulletinSelon(bulletin_, sortie);
    }

    void recordLoaded() override
    {
        bulletin_.load(position());
        nom_ = identiteSalarie(fiche);
        setSubtitle(nom_);
        emploi_ = bulletin_.fiche().FP_Affectation_.EmploiOccupe;
    }

    bool otherChanges() override { return bulletin_.isModified(); }

    Neighbour filter() override
    {
        const int droit = readOnly() ? DroitBulletin::Consulter : DroitBulletin::Modifier;
        const bool takes = hasOpenBulletin(*fichier) &&
                           UFILED_FonctionAutorisee(droit, fichier->SA_Confidentialite) &&
                           (!demande_.accepte || demande_.accepte(*fichier));
        return takes ? Neighbour::Take : Neighbour::Skip;
    }

    const DemandeBulletin demande_;
    BulletinEnSaisie bulletin_;
    ChiffresDuBulletin chiffres_{bulletin_, [this] { return FIN_STD_FicheModifiable(); }};
    GrilleLignes lignes_{*this, bulletin_, chiffres_};
    GrilleVariables variables_{*this, bulletin_, chiffres_};
    GrilleAbsences absences_{*this, bulletin_.absences};
    GrilleAbsences absencesPrevues_{*this, bulletin_.absencesPrevues, 2};
    QString nom_;
    QString etat_;
    QString emploi_;
    QString remarque_;
    std::array<QString, totaux.size()> totaux_;
    QString retenues_; // what else stands between the gross pay and the net
};

} // namespace

void BSAL_G_SaisitBulletin(const DemandeBulletin& demande)
{
    FileOwner cursor;
    const auto salarie = cursor.files().add<F_SAL>();
    const int droit = demande.consultation ? DroitBulletin::Consulter : DroitBulletin::Modifier;
    if (!readAt(salarie, demande.salarie) || !requireRight(droit, salarie->SA_Confidentialite))
        return;
    if (!hasOpenBulletin(*salarie)) {
        BCAL_G_FiltreSalarie(*salarie, false, true); // says why
        return;
    }
    for (const ContexteFiche* ouverte : fenetresDuSalarie(demande.salarie)) {
        if (dynamic_cast<const FicheBulletin*>(ouverte))
            return ouverte->ecran().bringForward();
    }

    const int ecran =
        demande.ecran == EcranBulletin::Variables ? demande.ecran : EcranBulletin::Saisie;
    OuvreEcran(ecran, std::make_shared<FicheBulletin>(demande), {.workspace = true});
}

} // namespace ravo
