// The creation of a report and the course of a run.
#include "core/report-objects/report_run.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/forms/handler_tables.h"
#include "core/platform/paths.h"
#include "core/platform/staged_file.h"
#include "core/printing/file_dialogs.h"
#include "core/printing/output/output_files.h"
#include "core/printing/output/printers.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"

namespace ravo {

namespace {

constexpr int messageFichierImpossible = 127;
constexpr int messagePeriodeIncomplete = 5400;
constexpr int messagePeriodeInverse = 5401;

} // namespace

TObjetEditionGA::TObjetEditionGA()
{
    traitement.tri.filtre = [this](const F_SAL& candidat) {
        return ValideEvenement(candidat, false);
    };
    declareOptionFields();
    declarePrintFields();
}

TObjetEditionGA::~TObjetEditionGA() = default;

void TObjetEditionGA::prepare()
{
    const HandlerScope own(handlers());
    Initialise();
    ecranDeSuivi = ecranPreparation;
    CreeEnvironnement();
    EnregistreGestionnaires();
}

void TObjetEditionGA::CreeEnvironnement()
{
    CalculePeriodeParDefaut();
}

void TObjetEditionGA::setPeriode(Periode jours)
{
    if (jours.debut != debut || jours.fin != fin)
        selectionModifiee();
    debut = jours.debut;
    fin = jours.fin;
}

void TObjetEditionGA::CalculePeriodeParDefaut()
{
    if (const auto jours = EDIPER_BornesPeriodeEdition(modePeriode, traits.anticipe))
        setPeriode(*jours);
}

Lancement TObjetEditionGA::LanceImpression()
{
    SocieteCourante->DonnePAI().Charge();
    const bool ownYear = traits.exerciceParDossier && EstModeTraitementLot();
    if (modePeriode != ModePeriode::Dates || ownYear) {
        CalculePeriodeParDefaut();
    } else if (debut == 0 || fin == 0) {
        tell(messagePeriodeIncomplete);
        return Lancement::Arret;
    } else if (isBefore(fin, debut)) {
        tell(messagePeriodeInverse);
        return Lancement::Arret;
    }
    MemoriseChoix();
    return Lancement::Continue;
}

ResultatEdition TObjetEditionGA::execute()
{
    const HandlerScope own(handlers());
    do {
        resultat = runOnce();
        output = {};
        SupprimeFichiersTravail();
        reponse = ScreenAnswer::Stay;
        TesteSelection(reponse);
    } while (std::exchange(relance, false) && resultat == ResultatEdition::Faite);
    return resultat;
}

ResultatEdition TObjetEditionGA::runOnce()
{
    run_ = std::make_unique<Run>();
    const auto endRun = qScopeGuard([this] { run_.reset(); });
    const auto notStarted = [this] {
        return mustStop() ? ResultatEdition::Arretee : ResultatEdition::NonLancee;
    };
    abandon_ = false;
    if (LanceImpression() == Lancement::Arret)
        return notStarted();
    // Unless the user made it by hand, it is made afresh: employees change between two runs.
    traitement.aReconstruire |= !selectionManuelle;
    if (!ConstruitSelection() || mustStop())
        return ResultatEdition::Arretee;

    LIRE_SAL(files(), 0, LireSal::Tout);
    SVIDER(etablissement);
    etat = Etat::Initial;
    phase = Phase::Salaries;
    PrepareSelection();
    if (mustStop())
        return ResultatEdition::Arretee;
    if (lignes.empty() && surSelection && !traits.sansSalarie) {
        tell(MessageStandard::RienAImprimer);
        return ResultatEdition::NonLancee;
    }
    if (!lignes.empty())
        standOn(lignes.front());
    if (!checksOutput())
        return notStarted();
    AvantTri();
    orderRows();
    oublieRangs();
    if (!composeRangs() || mustStop())
        return notStarted();
    if (enRangs) {
        if (sansRang()) {
            tell(MessageStandard::RienAImprimer);
            return notStarted();
        }
        lignes.clear(); // the employees are in the rows
    }
    return avecImpression ? print() : process();
}

bool TObjetEditionGA::ValideEvenement(const F_SAL& candidat, bool force)
{
    return force || seulSalarie == 0 || int(candidat.NoEnreg) == seulSalarie;
}

bool TObjetEditionGA::mustStop() const
{
    return abandon_ || run_->reads.failed();
}

bool TObjetEditionGA::checksOutput()
{
    if (controleSortie == 0)
        return true;
    const bool allowed = SelectionAutorisee();
    controleSortie = 0;
    return allowed;
}

ResultatEdition TObjetEditionGA::print()
{
    if (output.sujet.isEmpty() && fin != 0)
        output.sujet = moisDuFichier(periode());
    onLevel(
        0,
        [this](DemandeFiche demande) {
            const int answer = enRangs ? readRang(demande) : readPass(demande);
            // A job that is left suspended delivers nothing.
            return mustStop() ? ReponseFiche::Fin + ReponseFiche::Suspend : answer;
        },
        [this] { return enRangs ? blocDuRang() : blocksOfState(); });
    return printRows();
}

ResultatEdition TObjetEditionGA::process()
{
    const auto work = [this] {
        colonnesParPasse = 1;
        reachAcceptedRow();
        while (takeColumns() && !mustStop()) {
            DescripteurChamp champ;
            FieldCall call{FieldEvent::Enter, champ, {}};
            if (phase != Phase::Totaux &&
                ownHandlers().callField(champTravail, call) == Answer::CloseScreen)
                abandonne();
        }
    };
    if (fenetre.sousProgression)
        fenetre.sousProgression(work, ecranDeSuivi);
    else
        work();
    return mustStop() ? ResultatEdition::Arretee : ResultatEdition::Faite;
}

void TObjetEditionGA::SupprimeFichiersTravail()
{
    oublieRangs();
    lignes.clear();
    colonnes.clear();
    totaux.clear();
}

bool TObjetEditionGA::chooseFichier(QString& nom)
{
    while (DemandeNomFichier(ModeFichier::Enregistrer, nom)) {
        if (StagedFile(productPath(nom)).error() == 0) {
            output = {.code = destination_code::Export, .fileName = nom, .nameGiven = true};
            return true;
        }
        MAIN_AfficheMessage(Boite::Information, messageFichierImpossible, nom);
    }
    return false;
}

ValueRef TObjetEditionGA::resolve(const DescripteurChamp& champ)
{
    if (champ.CodeFile == GroupeEdition::Colonne || champ.NomDonnee.startsWith(u"colonne.") ||
        champ.NomDonnee == u"periodeColonne") {
        const Colonne* shown = colonneDe(champ);
        shownEmployee_ = shown ? shown->ligne.salarie : F_SAL();
        shownPeriod_ = shown ? shown->ligne.libellePeriode : QString();
    }
    ValueRef own;
    switch (champ.CodeFile) {
    case GroupeEdition::Colonne:
        return SAL_ResoutChamp(shownEmployee_, champ.CodeChamp);
    case GroupeEdition::Commun:
        own = commonValue(champ);
        break;
    case GroupeEdition::Options:
        own = AdresseChamps242(champ);
        break;
    }
    return own ? own : TObjetEdition::resolve(champ);
}

int DeuxChiffresEnNombre(const QString& code)
{
    return code.toInt();
}

} // namespace ravo
