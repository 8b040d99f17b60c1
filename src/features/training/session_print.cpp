#include "features/training/session_print.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/letter_head.h"
#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/training/declaration_2483.h"
#include "core/payroll/training/session_costs.h"
#include "core/payroll/training/session_selection.h"
#include "core/printing/output/printers.h"
#include "core/printing/print_job.h"
#include "core/report-objects/counted_payslips.h"
#include "core/report-objects/report.h"
#include "core/report-objects/report_period.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "features/company/tables/hr_tables.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"
#include "toolkit/common/code_range.h"
#include "toolkit/launcher/progress.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

using namespace TypeTableGRH;

enum Ecran { EditionSessions = 803, Declaration = 1275 };
enum Champ {
    ChampDates = 17,
    PremiereEtape = 21,
    ChampForme = 61,
    ChampComplement = 63,
    ChampSections = 100
};
enum Commandes {
    ToutesLesSections = 50,
    AucuneSection,
    ExclureCadres = 231,
    ExclureFinancements,
    Consulter2483 = 237,
    Calculer2483 = 239
};

constexpr int CoutsNonDeclares = 7207;

} // namespace

EditionDesSessions::EditionDesSessions(const QString& statut)
{
    selection_.exercice = exercice_ = ExerciceFormationCourant();
    declareEtapes(statut);
    declareOptions();
    declareLignes();
}

void EditionDesSessions::declareEtapes(const QString& statut)
{
    constexpr int nombreDEtapes = 7;
    for (int i = 0; i < nombreDEtapes; ++i) {
        F_PARFOR_ETA etape;
        Get_PARFOR(i, etape);
        const QString rang = QString::number(i + 1);
        etapes_[i] = etape.FE_.FORM_.CodeEtape;
        libelles_[i] = etape.FE_.FORM_.IntituleEtape;
        choisies_[i] = !etapes_[i].isEmpty() && (statut.isEmpty() || statut == etapes_[i]);
        bind("etape" + rang, choisies_[i]);
        bind("libelleEtape" + rang, libelles_[i]);
        // One of them at least stays ticked.
        onField(PremiereEtape + i, {.display =
                                        [=, this](FieldCall&) {
                                            return etapes_[i].isEmpty() ? Answer::Hidden
                                                                        : Answer::Yes;
                                        },
                                    .validate =
                                        [=, this](FieldCall& call) {
                                            return yesIf(call.value.integer() != 0 ||
                                                         std::ranges::count(choisies_, true) > 1);
                                        }});
    }
}

void EditionDesSessions::declareOptions()
{
    bind("modele", modele_);
    bind("modePeriode", periode_);
    bind("exercice", exercice_);
    bind("du", du_);
    bind("au", au_);
    bind("inscrits", selection_.inscrits);
    bind("parPage", parPage_);
    bind("participants", participants_);
    bind("detail", detail_);
    bind("avecEtape", avecEtape_);
    bind("avecCadre", avecCadre_);
    bind("sections", sections_);
    bind("internes", selection_.internes);
    bind("externes", selection_.externes);
    bind("export", export_);
    onValidate(FieldKey::value(modele_), [this](FieldCall& call) {
        if (call.changed())
            parPage_ = participants_ = call.value.integer() == AvecParticipants;
        return Answer::YesRedisplay;
    });
    const auto option = [this](const FieldKey& champ, bool (EditionDesSessions::*offerte)() const) {
        onField(champ, {.display =
                            [=, this](FieldCall&) {
                                return (this->*offerte)() ? Answer::Yes : Answer::Disabled;
                            },
                        .validate = [](FieldCall&) { return Answer::YesRedisplay; }});
    };
    option(ChampForme, &EditionDesSessions::chooseItsForm);
    option(detail_, &EditionDesSessions::showInscrits);
    option(ChampComplement, &EditionDesSessions::chooseItsForm);
    onField(ChampSections, {.display =
                                [this](FieldCall&) {
                                    for (const int commande : {ToutesLesSections, AucuneSection})
                                        SUNT_ActiveBouton(export_, commande);
                                    return export_ ? Answer::Yes : Answer::Disabled;
                                },
                            .validate = [](FieldCall&) { return Answer::YesRedisplay; }});
    onValidate(export_, [](FieldCall&) { return Answer::YesRedisplay; });
    onValidate(periode_, [this](FieldCall& call) {
        const auto periode = ModePeriode(call.value.integer());
        if (periode < ModePeriode::Dates) {
            const Periode courante = *EDIPER_BornesPeriodeEdition(periode, true);
            du_ = courante.debut;
            au_ = courante.fin;
        }
        return Answer::YesRedisplay;
    });
    visibleIf(FieldKey::value(exercice_), [this] { return !parDates(); });
    onField(ChampDates, [this](FieldCall&) {
        return !parDates()                      ? Answer::Hidden
               : periode_ == ModePeriode::Dates ? Answer::Yes
                                                : Answer::Disabled;
    });
    const auto autre = [this](bool& choix, bool& opposee) {
        onValidate(choix, [&opposee](FieldCall& call) {
            opposee |= call.value.integer() == 0;
            return Answer::YesRedisplay;
        });
    };
    autre(selection_.internes, selection_.externes);
    autre(selection_.externes, selection_.internes);
    using enum NatureCode;
    declareIntervalle("sessions", selection_.sessions, SessionFormation);
    declareIntervalle("stages", selection_.stages, Stage);
    declareIntervalle("organismes", selection_.organismes, OrganismeFormation);
}

void EditionDesSessions::declareIntervalle(const QString& nom, IntervalleCodes& intervalle,
                                           NatureCode nature)
{
    declareBornes(
        *this, nom, intervalle,
        [=, this](FieldCall& call) {
            const QString etape = seuleEtape();
            if (nature != NatureCode::SessionFormation || !call.zoom() || etape.isEmpty())
                return checkCodeDeFormation(call, nature);
            QString code = call.value.text();
            const bool choisie = FORM_L_ChoisitSession(code, etape);
            call.value.setText(code);
            return choisie ? Answer::YesRedisplay : Answer::No;
        },
        [=](const QString& code) { return libelleDeFormation(nature, code); });
}

// The step, when the print takes no other.
QString EditionDesSessions::seuleEtape() const
{
    const auto choisie = std::ranges::find(choisies_, true);
    return std::ranges::count(choisies_, true) == 1 ? etapes_[choisie - choisies_.begin()]
                                                    : QString();
}

void EditionDesSessions::declareLignes()
{
    bindRecord(ligne_.session);
    bindRecord(ligne_.date);
    for (const auto& [nom, valeur] : std::initializer_list<std::pair<const char*, ValueRef>>{
             {"stage", ligne_.stage},
             {"organisme", ligne_.organisme},
             {"formateur", ligne_.formateur},
             {"cadre", ligne_.cadre},
             {"etape", ligne_.etape},
             {"domaine", ligne_.domaine},
             {"theme", ligne_.theme},
             {"objectif", ligne_.objectif},
             {"action", ligne_.action},
             {"classification", ligne_.classification},
             {"convention", ligne_.convention},
             {"periode", ligne_.periode},
             {"dossierPresent", ligne_.dossier},
             {"categories", ligne_.categories},
             {"lieu", ligne_.lieu},
             {"avis", ligne_.avis},
             {"heuresAuTravail", ligne_.heuresAuTravail},
             {"heuresHorsTravail", ligne_.heuresHorsTravail},
             {"joursHorsTravail", ligne_.joursHorsTravail},
             {"entreprise", entreprise_},
             {"rue", rue_},
             {"ville", ville_},
             {"lieuEtDate", lieuEtDate_},
             {"prevus", ligne_.prevus},
             {"inscritsDeLaSession", ligne_.inscrits},
             {"heures", ligne_.heures},
             {"jours", ligne_.jours},
             {"choix", choix_},
             {"titreEtape", titreEtape_},
             {"titreCadre", titreCadre_},
             {"titreComplement", titreComplement_},
             {"complement", ligne_.complement},
             {"genre", ligne_.genre},
             {"code", ligne_.code},
             {"intitule", ligne_.intitule},
             {"financement", ligne_.financement},
             {"nombre", ligne_.nombre},
             {"budget", ligne_.couts[Cout::Budget]},
             {"budgetDeductible", ligne_.couts[Cout::BudgetDeductible]},
             {"reel", ligne_.couts[Cout::Reel]},
             {"deductible", ligne_.couts[Cout::ReelDeductible]},
             {"reelIndividuel", ligne_.couts[Cout::ReelIndividuel]},
             {"deductibleIndividuel", ligne_.couts[Cout::ReelIndividuelDeductible]}})
        bind(nom, valeur);
}

bool EditionDesSessions::EvenementCommande(int commande)
{
    switch (commande) {
    case ExclureCadres:
        TABGRH_L_MarqueCodes(CadreFonctionnement, selection_.cadresExclus);
        return true;
    case ExclureFinancements:
        TABGRH_L_MarqueCodes(TypeFinancement, selection_.financementsExclus);
        return true;
    case ToutesLesSections:
    case AucuneSection:
        sections_ = commande == AucuneSection ? Byte(0) : toutesSections;
        return true;
    case Consulter2483:
        if (requireRight(CommandeFormation::Declaration * 100))
            consulteDeclaration();
        return true;
    case Calculer2483:
        if (requireRight(CommandeFormation::Declaration * 100) && takeSelection(true))
            computeDeclaration();
        return true;
    }
    return false;
}

void EditionDesSessions::consulteDeclaration()
{
    TForm2483 forme;
    if (forme.Consulte())
        openDeclaration2483(forme, true);
    else
        refuseFormation(MessageStandard::RienAImprimer);
}

void EditionDesSessions::computeDeclaration()
{
    const Periode periode = selection_.dates;
    TForm2483 forme;
    bool calculee = false;
    if (!actualise())
        return;
    progression_.pendant([&] {
        const int total = SFINFO(openFile<F_SAL>()).used;
        int faits = 0;
        calculee = forme.Calcule(
            periode, [this](const F_FORMATION& session) { return selection_.keep(session); },
            [&] { return progression_.avance(++faits, total); });
    });
    if (!calculee)
        return;
    reportNonDeclares(forme.nonDeclares);
    QStringList manque;
    if (EstDansMoisDePaie(periode.debut, periode.fin))
        manque << nonCalcules();
    if (forme.sansBulletin != 0)
        manque << programText(u"PRV007").arg(forme.sansBulletin);
    manque.removeAll(QString());
    openDeclaration2483(forme, false, manque.join(" - "));
}

// The participants may have been paid since their session was last saved.
bool EditionDesSessions::actualise() const
{
    return actualiseCoutsDesSessions(
               [this](const F_FORMATION& session) { return selection_.keep(session); }) ||
           refuseFormation(MessageStandard::EcritureRefusee);
}

void EditionDesSessions::reportNonDeclares(const std::vector<TForm2483::CoutNonDeclare>& couts)
{
    constexpr int nommes = 4;
    constexpr QStringView raisons[] = {u"FOR002", u"FOR003", u"FOR004"};
    QStringList lignes;
    for (const TForm2483::CoutNonDeclare& cout : couts | std::views::take(nommes))
        lignes << programText(raisons[int(cout.raison)])
                      .arg(cout.session.text().trimmed(), formatAmount(cout.montant));
    if (std::ssize(couts) > nommes)
        lignes << programText(u"FOR005").arg(std::ssize(couts) - nommes);
    if (!lignes.isEmpty())
        MAIN_AfficheMessage(Boite::Information, CoutsNonDeclares, lignes.join('\n'));
}

// The declaration covers a period with two ends.
bool EditionDesSessions::takeSelection(bool declaration)
{
    // A session is declared with its first day, whatever exercise it was planned in.
    const bool annee = declaration && !parDates();
    selection_.exercice = parDates() || declaration ? 0 : exercice_;
    selection_.dates = annee ? anneeDeFormation(exercice_) : Periode{du_, au_};
    selection_.etapes.clear();
    for (std::size_t i = 0; i < etapes_.size(); ++i) {
        if (choisies_[i])
            selection_.etapes.insert(etapes_[i]);
    }
    const bool ouverte = du_ == 0 || au_ == 0;
    const bool inverse = parDates() && (ouverte ? declaration : isBefore(au_, du_));
    return !inverse || refuseFormation(MessageStandard::IntervalleInverse);
}

bool EditionDesSessions::composeRangs()
{
    lignes_.clear();
    if (!composeLignes())
        return false;
    for (const Ligne& ligne : lignes_)
        addRang(
            ligne.bloc, [this, &ligne] { ligne_ = ligne; }, ligne.page);
    return true;
}

void ImprimeSessionsFormation(const QString& statut)
{
    OuvreEcran(EditionSessions, std::make_shared<EditionDesSessions>(statut));
}

void registerTrainingPrints()
{
    for (const int commande :
         {int(CommandeFormation::ImprimerSessions), int(CommandeFormation::Declaration)})
        registerCommand({.numero = commande,
                         .prealables = {Prealable::Societe},
                         .run = [] { ImprimeSessionsFormation(); },
                         .droit = commande * 100});
    declareScreenSample(EditionSessions, [] { ImprimeSessionsFormation(); });
    declareScreenSample(Declaration, [] {
        TForm2483 forme;
        if (forme.Calcule(
                anneeDeFormation(ExerciceFormationCourant()),
                [](const F_FORMATION&) { return true; }, [] { return true; }))
            openDeclaration2483(forme, true);
    });
}

} // namespace ravo
