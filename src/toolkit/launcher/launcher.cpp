#include "toolkit/launcher/launcher.h"

#include "core/database/audit/audit_trail.h"
#include "core/database/company/bases.h"
#include "core/database/engine/engine_table.h"
#include "core/database/engine_errors.h"
#include "core/database/read_guard.h"
#include "core/database/steady_reads.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/forms/lists/file_position.h"
#include "core/forms/pushed_end.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/selection/generator_evaluation.h"
#include "core/report-objects/counted_payslips.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/company_paths.h"
#include "core/session/rights.h"
#include "core/session/run_mode.h"
#include "toolkit/launcher/company_runs.h"
#include "toolkit/launcher/criteria_screen.h"
#include "toolkit/launcher/joint_output.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/command_states.h"

#include <QDate>
#include <QLocale>
#include <QScopeGuard>

namespace ravo {

namespace {

constexpr int groupeOptions = 201;
constexpr int groupeSelection = 207;

enum ValeurSelection { Salaries = 1, Mois, Bulletins, Societes, ACalculer };

// The handlers of the standard options.
constexpr int champSiPeriode = 31;
constexpr int champUneSociete = 32;
constexpr int champPlusieursSocietes = 33;
constexpr int champAvecPeriode = 35;

constexpr int choisirSelectionGA = 235;
constexpr int messageAucuneSociete = 79;
constexpr int messageAucunSalarie = 111;

// A batch leaves one event in the audit trail, and not each of the changes that it makes.
void FixeSuiviEdition(int ecran)
{
    static const std::map<int, int> events = {{288, 31}, {289, 0}, {290, 35}, {291, 36}, {312, 33}};
    if (events.contains(ecran))
        SUIVI_FixeMasque(events.at(ecran), 0);
}

// "2 à calculer, 17 édités"
QString describePayslips(const std::map<int, int>& parEtat)
{
    QStringList parts;
    for (const auto& [etat, count] : parEtat)
        parts << programText(textKey(count > 1 ? u"SITPL" : u"SITUN", etat, 1)).arg(count);
    return parts.isEmpty() ? programText(u"SITRIE") : parts.join(", ");
}

QString describeCompanies()
{
    QStringList names;
    for (const SocieteMarquee& societe : societesDuLot())
        names << lastKnownName(societe.chemin);
    return listeAbregee(names, ", ");
}

// Runs the test procedure of command 1, which may gather what is to be printed. False when it
// refuses, or when one of its reads failed.
bool preparesRun(const EntreeCommande& entry, CommandCall& call)
{
    const ReadGuard reads;
    const bool goesOn = !entry.test || entry.test(call) == Check::GoOn;
    if (reads.failed())
        call.result = ScreenAnswer::Stay;
    return goesOn && !reads.failed();
}

// The name of a selection of the report generator, or none.
void takeSelectionGA(ContexteTraitement& traitement, const QString& nom)
{
    traitement.nomSelectionGA = nom;
    traitement.avecSelectionGA = !nom.isEmpty();
    traitement.aReconstruire = true;
}

} // namespace

QString nomDuMoisDePaie(int decalage)
{
    const F_PAI& pai = parametresPaie();
    const QDate first = QDate(pai.PP_AnneeEnCours, pai.PP_MoisEnCours, 1).addMonths(decalage);
    return QLocale(QLocale::French).toString(first, "MMMM yyyy");
}

QString duMoisDePaie(int decalage)
{
    const QString mois = nomDuMoisDePaie(decalage);
    return (QStringLiteral("ao").contains(mois[0]) ? "d'" : "de ") + mois;
}

ContexteEdition::ContexteEdition(ContexteTraitement* selection)
    : traitement(selection ? *selection : ownSelection_.emplace(*this)),
      salarie(ownerFile<F_SAL>(traitement.fichiers))
{
    dateDePaie = traitement.dateDePaie;
    debutPeriode = traitement.moisDePaie.debut;
    finPeriode = traitement.moisDePaie.fin;
    if (ownSelection_) {
        traitement.avecPeriode = false; // until the user asks for it
        debutSelection = SocieteCourante->DonnePAI().DonneDatesPeriode().debut;
        finSelection = finPeriode;
    }
    declareOptions();
    declareSelectionFields();

    using enum SelectionManuelle::Mode;
    FIN_STD_DeclareCommande(Commande::Lancer, [this] { return ExecuteEcranEdition(); });
    FIN_STD_DeclareCommande(Commande::Fermer, [this] { return LibereSelectionEdition(); });
    FIN_STD_DeclareCommande(Commande::ChoisirSalaries,
                            [this] { return AfficheEvenementsEdition(Choix); });
    FIN_STD_DeclareCommande(Commande::RevoirSalaries,
                            [this] { return AfficheEvenementsEdition(Revue); });
    FIN_STD_DeclareCommande(Commande::ChoisirCriteres, [this] {
        F_SEL criteres =
            traitement.avecSelectionGA ? traitement.criteresConserves : traitement.criteres();
        if (SEL_G_ChoisitSelection(criteres, {.imposes = traitement.criteresImposes})) {
            traitement.criteres() = criteres;
            takeSelectionGA(traitement, {});
            forgetPicked();
        }
        return ScreenAnswer::Redisplay;
    });
    FIN_STD_DeclareCommande(choisirSelectionGA, [this] {
        if (ChoisitSelectionGA && ChoisitSelectionGA()) {
            if (traitement.avecSelectionGA)
                traitement.criteres() = traitement.criteresConserves;
            traitement.criteresConserves = traitement.criteres();
            takeSelectionGA(traitement, nomSelectionGACourante());
            forgetPicked();
        }
        return ScreenAnswer::Redisplay;
    });
}

void ContexteEdition::declareOptions()
{
    bindGroup(groupeOptions, [this](int n) {
        const std::array<ValueRef, 9> options{nbSalaries,     premierePage, dateDePaie,
                                              debutPeriode,   finPeriode,   avecCompteRendu,
                                              debutSelection, finSelection, traitement.avecPeriode};
        return n >= 1 && n <= std::ssize(options) ? options[n - 1] : ValueRef();
    });

    onValidate(champAvecPeriode, [this](FieldCall& call) {
        traitement.aReconstruire |= call.changed();
        return Answer::YesRedisplay;
    });
    onField(
        champSiPeriode,
        {.display =
             [this](FieldCall&) { return traitement.avecPeriode ? Answer::Yes : Answer::Disabled; },
         .validate =
             [this, finPoussee = std::make_shared<PushedEnd>()](FieldCall& call) {
                 const Answer answer = changesSelectionBound(call);
                 if (call.changed() && call.field.donnee == ValueRef(debutSelection))
                     finPoussee->follow(DayNumber(call.value.integer()), finSelection);
                 return answer;
             }});
    visibleIf(champUneSociete, [] { return !EstModeTraitementLot(); });
    visibleIf(champPlusieursSocietes, [] { return EstModeTraitementLot(); });
}

Answer ContexteEdition::changesSelectionBound(FieldCall& call)
{
    const auto day = DayNumber(call.value.integer());
    if (day == 0)
        return Answer::NoRedisplay;
    if (!call.changed())
        return Answer::Yes;
    selectionModifiee();
    if (call.field.donnee != ValueRef(debutSelection) && isBefore(day, debutSelection))
        debutSelection = day;
    return Answer::YesRedisplay;
}

// The fields of reports/selection.xml and reports/mois.xml.
void ContexteEdition::declareSelectionFields()
{
    bindGroup(groupeSelection, [this](int n) -> ValueRef {
        switch (n) {
        case Salaries:
            describeSelection();
            return selectionText_;
        case Mois:
            return monthText_ = nomDuMoisDePaie();
        case Bulletins:
            return situationText_ = describePayslips(situation());
        case Societes:
            return companiesText_ = describeCompanies();
        case ACalculer:
            return missingText_ =
                       EstModeTraitementLot() || situation().contains(EtatPaie::ACalculer)
                           ? programText(u"SITABS")
                           : QString();
        }
        return {};
    });
}

const std::map<int, int>& ContexteEdition::situation()
{
    if (!situation_)
        situation_ = salariesParEtat();
    return *situation_;
}

void ContexteEdition::describeSelection()
{
    if (traitement.unique) {
        selectionText_ = identiteSalarie(*salarie);
    } else if (pickedByHand_) {
        const int count = traitement.choisis->count();
        selectionText_ = programText(count > 1 ? u"SELPLU" : u"SELUN").arg(count);
    } else if (traitement.avecSelectionGA) {
        selectionText_ = programText(u"SELGEN").arg(traitement.nomSelectionGA);
    } else if (seulSalarie != 0 && readAt(salarie, seulSalarie)) {
        selectionText_ = identiteSalarie(*salarie);
    } else {
        selectionText_ = programText(restreint(traitement.criteres()) ? u"SELCRI" : u"SELTOU");
    }
}

void ContexteEdition::init()
{
    ContexteStandard::init();
    const bool choosable = !traitement.unique && !EstModeTraitementLot();
    MENU_RetireCommande(traitement.unique, Commande::ChoisirCriteres);
    MENU_RetireCommande(traitement.unique || !ChoisitSelectionGA, choisirSelectionGA);
    for (const int commande : {Commande::ChoisirSalaries, Commande::RevoirSalaries})
        MENU_RetireCommande(!choosable || !EcranSelectionManuelle, commande);
    if (lanceAussitot && !std::exchange(started_, true))
        FIN_STD_EnvoieCommande(ecran(), {Command::Screen, Commande::Lancer});
}

void ContexteEdition::setFiltre(SelectionManuelle::Acceptation filtre)
{
    filtre_ = std::move(filtre);
    traitement.tri.filtre = [this](const F_SAL& candidat) { return filtre_(candidat, false); };
}

// Over a period, the selection has an employee once for each place where he was paid.
LectureFiche ContexteEdition::lectureDesSalaries(bool unParPage)
{
    return [this, unParPage, done = std::set<int>()](DemandeFiche demande) mutable {
        if (demande == DemandeFiche::NouvellePage)
            return ReponseFiche::Prete;
        const bool first = demande == DemandeFiche::Premiere;
        if (first)
            done.clear();
        bool more = first ? PasseAuPremierSalarie(traitement) : PasseAuSalarieSuivant(traitement);
        while (more && !done.insert(salarie->SA_No_Salarie).second)
            more = PasseAuSalarieSuivant(traitement);
        if (!more)
            return ReponseFiche::Fin;
        return unParPage && !first ? ReponseFiche::SurNouvellePage : ReponseFiche::Prete;
    };
}

// --- The selection

bool ContexteEdition::buildSelection()
{
    if (traitement.unique) {
        nbSalaries = 1;
        return true;
    }
    const Sablier waiting;
    const ReadGuard reads;
    const SteadyReads steady;
    traitement.periode = {debutSelection, finSelection};
    if (!ChargeSelectionGAContexte(traitement, false))
        return false;
    traitement.garderSelectionGA = traitement.avecSelectionGA;
    if (!PrepareSelectionTraitement(traitement))
        return false;
    nbSalaries = traitement.trie ? traitement.tri.nombre() : SFINFO(salarie).used;
    return !reads.failed();
}

ScreenAnswer ContexteEdition::LibereSelectionEdition()
{
    traitement.tri.Libere();
    selectionModifiee();
    return ScreenAnswer::Close;
}

ScreenAnswer ContexteEdition::AfficheEvenementsEdition(SelectionManuelle::Mode mode)
{
    if (!buildSelection())
        return ScreenAnswer::Stay;
    if (choixVide && !pickedByHand_ && mode == SelectionManuelle::Mode::Choix) {
        SelectionManuelle(traitement.tri, mode, filtre_).toutDemarquer();
        pickedByHand_ = true;
    }
    const auto before = traitement.tri.marques().positions();
    EVT_AfficheListeEvenements(traitement.tri, mode, filtre_);
    pickedByHand_ |= traitement.tri.marques().positions() != before;
    if (pickedByHand_)
        traitement.choisis = traitement.tri.marques();
    return ScreenAnswer::Redisplay;
}

void ContexteEdition::forgetPicked()
{
    pickedByHand_ = false;
    traitement.choisis.reset();
}

// --- The run

ScreenAnswer ContexteEdition::ExecuteEcranEdition()
{
    if ((confirme && !confirme()) || !acceptsNonCalcules())
        return ScreenAnswer::Stay;
    // A disk that is full would otherwise stop the run at each employee.
    ErreurMoteur().FixeFiltre(true);
    const auto tellAll = qScopeGuard([] {
        ErreurMoteur().FixeFiltre(false);
        ErreurMoteur().Vide();
    });
    const ScreenAnswer answer = EstModeTraitementLot() ? runOnCompanies() : runOnCompany();
    sayWhoIsHidden();
    SUIVI_FixeMasque(0, toutesClassesSuivi);
    situation_.reset();
    // Unless the user made it by hand, the next run selects afresh: employees change meanwhile.
    if (answer == ScreenAnswer::Close || !pickedByHand_)
        LibereSelectionEdition();
    if (std::exchange(relance, false)) {
        FIN_STD_EnvoieCommande(ecran(), {Command::Screen, Commande::Lancer});
        return ScreenAnswer::Stay;
    }
    return lanceAussitot ? ScreenAnswer::Close : answer;
}

// Whoever has no payslip yet earns 0, and a selection of low pay takes everybody.
bool ContexteEdition::acceptsNonCalcules()
{
    if (EstModeTraitementLot() || pickedByHand_ || traitement.unique || !traitement.avecSelectionGA)
        return true;
    const auto selection = std::make_unique<SelectionGA>();
    const bool surLaPaie =
        !traitement.nomSelectionGA.isEmpty() && SELGA_Lit(traitement.nomSelectionGA, *selection) &&
        std::ranges::any_of(selection->conditions(), [](const ConditionGA& condition) {
            return litLeBulletin(condition.champ, condition.options);
        });
    const QString manquants = surLaPaie ? nonCalcules(traitement, 0, false) : QString();
    return manquants.isEmpty() ||
           MAIN_AfficheBoite(Boite::Question, programText(u"SELZER"), manquants,
                             programText(u"SELMOI")) == Reponse::Oui;
}

ScreenAnswer ContexteEdition::runOnCompanies()
{
    SortieCommune sortie(unSeulDocument);
    // They are in the buffer of a file, which is opened again in each company.
    const F_SEL criteres = traitement.criteres();
    const ScreenAnswer answer = pourChaqueSociete(
        traitement.fichiers,
        [this, &criteres] {
            traitement.criteres() = criteres;
            const ScreenAnswer own = runOnCompany();
            sayWhoIsHidden();
            LibereSelectionEdition();
            return own;
        },
        [&] { return sortie.annulee(); });
    traitement.criteres() = criteres;
    sortie.livre();
    return answer;
}

ScreenAnswer ContexteEdition::runOnCompany()
{
    const EntreeCommande entry = *FIN_STD_ChercheCommande(Commande::Lancer);
    CommandCall call{Commande::Lancer};
    if (!preparesRun(entry, call)) {
        AjouteLigneJournalEdition(LigneJournal::RienATraiter);
        return call.result;
    }
    traitement.aReconstruire |= !pickedByHand_;
    if (!buildSelection())
        return ScreenAnswer::Stay;
    if (nbSalaries == 0 && !lanceSansSalarie) {
        AjouteLigneJournalEdition(LigneJournal::RienATraiter);
        if (!EstModeTraitementLot() && (pickedByHand_ || traitement.tri.horsNiveau() == 0))
            MAIN_AfficheMessage(Boite::Information, messageAucunSalarie);
        return ScreenAnswer::Redisplay;
    }
    if (pourChaqueSalarie && !visitEmployees())
        return ScreenAnswer::Stay;

    premierePage = 1;
    const bool prints = !edition.masque.isEmpty() || avecCompteRendu;
    ResultatEdition printed = prints ? print() : ResultatEdition::Faite;
    if (printed == ResultatEdition::Faite) {
        PasseAuPremierSalarie(traitement);
        FixeSuiviEdition(ecran().NumeroEcran());
        if (entry.end)
            entry.end(call);
        if (compteRendu) {
            if (const QString hidden = horsNiveau(); !hidden.isEmpty())
                compteRendu.conclusion(hidden);
            printed = compteRendu.finish();
        }
    } else {
        AjouteLigneJournalEdition(LigneJournal::EditionInterrompue);
        call.result = ScreenAnswer::Stay;
    }
    if (prints && apresImpression)
        apresImpression(printed);
    return call.result;
}

// Whoever picked the employees by hand knows whom he left out.
QString ContexteEdition::horsNiveau()
{
    return pickedByHand_ ? QString() : ditHorsNiveau(traitement);
}

void ContexteEdition::sayWhoIsHidden()
{
    if (const QString hidden = horsNiveau(); !hidden.isEmpty())
        MAIN_AfficheBoite(Boite::Information, hidden);
}

bool ContexteEdition::visitEmployees()
{
    const ReadGuard reads;
    const SteadyReads steady;
    for (bool more = PasseAuPremierSalarie(traitement); more;
         more = PasseAuSalarieSuivant(traitement)) {
        if (pourChaqueSalarie() || reads.failed())
            return false;
    }
    return !traitement.interrompu;
}

ResultatEdition ContexteEdition::print()
{
    if (avecCompteRendu)
        return compteRendu.open(masque);

    edition.fenetre.suitImpression = [this](int) {
        return progression.suivi(ecranImpression, &*salarie, nbSalaries);
    };
    return edition.execute();
}

// --- Progress

void ContexteEdition::sousProgression(const std::function<void()>& travail, int ecran)
{
    progression.pendant(travail, ecran);
}

bool ContexteEdition::avance(const F_SAL& courant, int total)
{
    return progression.avance(courant, total);
}

bool ContexteEdition::parcourt(const std::function<bool()>& etape,
                               const std::function<void()>& avantQuestion)
{
    bool stopAsked = false;
    traitement.arretDemande = [&] {
        if (stopAsked && avantQuestion)
            avantQuestion();
        return stopAsked;
    };
    const auto forget = qScopeGuard([this] { traitement.arretDemande = nullptr; });
    for (bool more = PasseAuPremierSalarie(traitement); more;
         more = PasseAuSalarieSuivant(traitement)) {
        stopAsked = !avance(*salarie, nbSalaries);
        if (!etape())
            return false;
    }
    return !traitement.interrompu;
}

void LanceEcranEdition(int ecran, int fonction,
                       const std::function<std::shared_ptr<ContexteEdition>()>& cree)
{
    // A user plan has no employees: its runs are on the companies marked for it.
    const bool duPlan = modeExecution() == ModeExecution::PlanUtilisateur;
    const ModeTraitementScope mode(duPlan ? ModeTraitement::Lot : modeTraitement());
    if (EstModeTraitementLot() && ReprendSocietesMarquees)
        ReprendSocietesMarquees();
    if (EstModeTraitementLot() ? societesDuLot().empty() : !SocieteCourante) {
        MAIN_AfficheMessage(Boite::Information, messageAucuneSociete);
        return;
    }
    if (!requireRight(fonction))
        return;
    if (duPlan)
        suitLeMoisDesSocietes();
    const std::shared_ptr<ContexteEdition> contexte = cree();
    contexte->traitement.tri.fonction = fonction;
    OuvreEcran(ecran, contexte, {.alwaysModal = duPlan});
}

} // namespace ravo
