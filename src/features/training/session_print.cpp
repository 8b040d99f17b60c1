// The print of the sessions, and the yearly declaration of the training expenses over those that it
// selects. What is printed is read first, then shown line by line.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/links/training_totals.h"
#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/training/declaration_2483.h"
#include "core/payroll/training/session_selection.h"
#include "core/printing/output/printers.h"
#include "core/printing/print_job.h"
#include "core/report-objects/report_period.h"
#include "core/runtime/code_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/text.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "features/company/tables/hr_tables.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"
#include "toolkit/common/code_range.h"
#include "toolkit/launcher/print_context.h"
#include "toolkit/launcher/progress.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

using namespace TypeTableGRH;

enum Ecran { EditionSessions = 803, Declaration = 1275 };
constexpr int tableDesMasques = 58;
enum Masque { DesSessions, AvecParticipants, DesCouts, De2483, Exporte = 13 };
enum Message { FermerSansEnregistrer = 7204, DeclarationIncomplete = 449, EnregistrerDAbord = 73 };
enum Commandes {
    ExclureCadres = 231,
    ExclureFinancements,
    Consulter2483 = 237,
    Calculer2483 = 239,
    Enregistrer2483
};

bool refuse(int message)
{
    MAIN_AfficheMessage(Boite::Information, message);
    return false;
}

// --- The declaration

class EcranDeclaration : public ContexteImpression {
public:
    explicit EcranDeclaration(TForm2483 forme, bool enregistree)
        : forme_(std::move(forme)), enregistree_(enregistree)
    {
        bindRecord(forme_.fiche);
        declareValeurs();
        for (const auto& [champ, conventions] : {std::pair(50, false), {51, true}})
            onValidate(champ, [conventions = conventions, this](FieldCall& call) {
                if (!call.changed())
                    return Answer::Yes;
                if (!call.field.donnee.setNumber(call.value.number()))
                    return Answer::No;
                forme_.CalculeTotaux();
                forme_.CalculeMontants(conventions);
                enregistree_ = false;
                return Answer::YesRedisplay;
            });
        onValidate(52, [this](FieldCall& call) {
            enregistree_ &= !call.changed();
            return Answer::Yes;
        });
        FIN_STD_DeclareCommande(Enregistrer2483, [this] {
            return complete() && enregistre() ? ScreenAnswer::Redisplay : ScreenAnswer::Stay;
        });
        FIN_STD_FixeMessageConfirmation(FermerSansEnregistrer);
        FIN_STD_DeclareTestCommande(Commande::Fermer, [this](CommandCall&) {
            return enregistree_ ? Check::GoOn : Check::Confirm;
        });
        InitEdition({.groupe = tableDesMasques, .numeroMasque = De2483});
        onLevel(
            0,
            [this](DemandeFiche demande) -> int {
                if (demande == DemandeFiche::Premiere)
                    page_ = 1;
                else if (demande == DemandeFiche::Suivante && page_++ == 1)
                    return ReponseFiche::SurNouvellePage;
                return page_ > 2 ? ReponseFiche::Fin : ReponseFiche::Prete;
            },
            [this] { return Blocs{std::min(page_, 2)}; });
        FIN_STD_DeclareTestCommande(Commande::Valider, [this](CommandCall& call) {
            if (!complete())
                return call.stay();
            if (!enregistree_ &&
                MAIN_AfficheMessage(Boite::Question, EnregistrerDAbord) == Reponse::Oui &&
                !enregistre())
                return call.stay();
            return Check::GoOn;
        });
    }

private:
    void declareValeurs()
    {
        auto& d = forme_.derivees;
        const std::pair<const char*, ValueRef> valeurs[] = {
            {"hommes", d.hommes},
            {"femmes", d.femmes},
            {"hommesFormes", d.hommesFormes},
            {"femmesFormees", d.femmesFormees},
            {"heures", d.heures},
            {"salariesDIF", d.salariesDIF},
            {"heuresDIF", d.heuresDIF},
            {"heuresOuvertesDIF", d.heuresOuvertesDIF},
            {"cifDu", d.cifDu},
            {"soldeCIF", d.soldeCIF},
            {"profDu", d.profDu},
            {"soldeProf", d.soldeProf},
            {"participationDue", d.participationDue},
            {"versementsOrganismes", d.versementsOrganismes},
            {"depenses", d.depenses},
            {"excedent", d.excedent},
            {"insuffisance", d.insuffisance},
            {"report2", d.report2},
            {"report3", d.report3},
            {"reports", d.reports},
            {"insuffisanceApresReport", d.insuffisanceApresReport},
            {"cddDu", d.cddDu},
            {"soldeCDD", d.soldeCDD},
            {"majoration", d.majoration},
            {"sousTotalTresor", d.sousTotalTresor},
            {"totalTresor", d.totalTresor}};
        for (const auto& [nom, valeur] : valeurs)
            bind(nom, valeur);
        const QString annee = QString::number(forme_.fiche.CER_Annee);
        const QString titres[] = {LibelleCodeC(871) + annee,
                                  LibelleCodeC(872) + annee,
                                  LibelleCodeC(873) + annee,
                                  LibelleCodeC(874) + LibelleCodeC(875) + annee,
                                  LibelleCodeC(876) + LibelleCodeC(877) + annee,
                                  LibelleCodeC(878) + LibelleCodeC(879) + annee};
        for (std::size_t i = 0; i < titres_.size(); ++i)
            bind("titre" + QString::number(i + 1), titres_[i] = titres[i].simplified());
    }

    bool complete() const
    {
        return forme_.EstComplete() ||
               MAIN_AfficheMessage(Boite::Question, DeclarationIncomplete) == Reponse::Oui;
    }

    bool enregistre()
    {
        enregistree_ = forme_.Enregistre();
        return enregistree_ || refuse(MessageStandard::EcritureRefusee);
    }

    TForm2483 forme_;
    bool enregistree_;
    std::array<QString, 6> titres_;
    int page_ = 1;
};

void ouvreDeclaration(const TForm2483& forme, bool enregistree)
{
    OuvreEcran(Declaration, std::make_shared<EcranDeclaration>(forme, enregistree));
}

// --- The print

class EditionDesSessions : public ContexteImpression {
public:
    explicit EditionDesSessions(const QString& statut)
    {
        selection_.exercice = exercice_ = ExerciceFormationCourant();
        declareEtapes(statut);
        declareOptions();
        declareLignes();
        InitEdition({.groupe = tableDesMasques});
        onLevel(0, lecture(), [this] { return Blocs{ligne_.bloc}; });
        FIN_STD_DeclareTestCommande(Commande::Valider, [this](CommandCall& call) {
            return prepare() ? Check::GoOn : call.stay();
        });
        declareCommandes();
    }

private:
    // The blocks of the masks.
    enum Bloc {
        PageDeSession = 9,
        Participant = 15,
        Session = 33,
        Categorie = 35,
        Date = 50,
        Cout_ = 53,
        TotalDesCouts,
        Total = 60
    };

    struct Ligne {
        int bloc = Session;
        bool page = false; // starts one
        F_FORMATION session;
        QString stage, organisme, formateur, cadre, etape, domaine, theme;
        int prevus = 0;
        int inscrits = 0;
        double heures = 0;
        double jours = 0;
        MontantsDeCout couts{}; // of the session, a nature or a participant
        // Of what the session has.
        QString code, intitule, financement;
        F_FORMDATESSESSIONS date;
        int nombre = 0;
    };

    void declareEtapes(const QString& statut)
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
            onField(21 + i, {.display =
                                 [=, this](FieldCall&) {
                                     return etapes_[i].isEmpty() ? Answer::Hidden : Answer::Yes;
                                 },
                             .validate =
                                 [=, this](FieldCall& call) {
                                     return yesIf(call.value.integer() != 0 ||
                                                  std::ranges::count(choisies_, true) > 1);
                                 }});
        }
    }

    void declareOptions()
    {
        bind("modele", modele_);
        bind("modePeriode", periode_);
        bind("exercice", exercice_);
        bind("du", du_);
        bind("au", au_);
        bind("inscrits", selection_.inscrits);
        bind("internes", selection_.internes);
        bind("externes", selection_.externes);
        bind("export", export_);
        onValidate(18, [this](FieldCall& call) {
            const auto periode = ModePeriode(call.value.integer());
            if (periode < ModePeriode::Dates) {
                const Periode courante = *EDIPER_BornesPeriodeEdition(periode, true);
                du_ = courante.debut;
                au_ = courante.fin;
            }
            return Answer::YesRedisplay;
        });
        visibleIf(16, [this] { return !parDates(); });
        onField(17, [this](FieldCall&) {
            return !parDates()                      ? Answer::Hidden
                   : periode_ == ModePeriode::Dates ? Answer::Yes
                                                    : Answer::Disabled;
        });
        const auto autre = [this](int champ, bool& opposee) {
            onValidate(champ, [&opposee](FieldCall& call) {
                opposee |= call.value.integer() == 0;
                return Answer::YesRedisplay;
            });
        };
        autre(53, selection_.internes);
        autre(54, selection_.externes);
        using enum NatureCode;
        declareIntervalle(1, "sessions", selection_.sessions, SessionFormation);
        declareIntervalle(11, "stages", selection_.stages, Stage);
        declareIntervalle(13, "organismes", selection_.organismes, OrganismeFormation);
    }

    void declareIntervalle(int champ, const QString& nom, IntervalleCodes& intervalle,
                           NatureCode nature)
    {
        declareBornes(*this, nom, champ, intervalle,
                      [=](FieldCall& call) { return controleCodeDeFormation(call, nature); });
    }

    void declareLignes()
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
                 {"prevus", ligne_.prevus},
                 {"inscritsDeLaSession", ligne_.inscrits},
                 {"heures", ligne_.heures},
                 {"jours", ligne_.jours},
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

    void declareCommandes()
    {
        for (const auto& [commande, type, marques] :
             {std::tuple(ExclureCadres, int(CadreFonctionnement), &selection_.cadresExclus),
              {ExclureFinancements, int(TypeFinancement), &selection_.financementsExclus}})
            FIN_STD_DeclareCommande(commande, [type = type, marques = marques] {
                TABGRH_L_MarqueCodes(type, *marques);
                return ScreenAnswer::Stay;
            });
        FIN_STD_DeclareCommande(Consulter2483, [] {
            if (!requireRight(CommandeFormation::Declaration * 100))
                return ScreenAnswer::Stay;
            TForm2483 forme;
            if (forme.Consulte())
                ouvreDeclaration(forme, true);
            else
                refuse(MessageStandard::RienAImprimer);
            return ScreenAnswer::Stay;
        });
        FIN_STD_DeclareCommande(Calculer2483, [this] {
            if (requireRight(CommandeFormation::Declaration * 100) && prendSelection(true))
                calculeDeclaration();
            return ScreenAnswer::Stay;
        });
    }

    void calculeDeclaration()
    {
        const Periode periode = parDates() ? selection_.dates : anneeDeFormation(exercice_);
        TForm2483 forme;
        bool calculee = false;
        progression_.pendant([&] {
            const int total = SFINFO(openFile<F_SAL>()).used;
            int faits = 0;
            calculee = forme.Calcule(
                periode, [this](const F_FORMATION& session) { return selection_.garde(session); },
                [&] { return progression_.avance(++faits, total); });
        });
        if (calculee)
            ouvreDeclaration(forme, false);
    }

    bool parDates() const { return periode_ != ModePeriode::Exercice; }

    // The declaration covers a period with two ends.
    bool prendSelection(bool declaration)
    {
        selection_.exercice = parDates() ? 0 : exercice_;
        selection_.dates = {du_, au_};
        selection_.etapes.clear();
        for (std::size_t i = 0; i < etapes_.size(); ++i) {
            if (choisies_[i])
                selection_.etapes.insert(etapes_[i]);
        }
        const bool ouverte = du_ == 0 || au_ == 0;
        const bool inverse = parDates() && (ouverte ? declaration : isBefore(au_, du_));
        return !inverse || refuse(MessageStandard::IntervalleInverse);
    }

    bool prepare()
    {
        if (!prendSelection(false))
            return false;
        FixeNumeroMasqueEdition(export_ ? int(Exporte) : modele_);
        if (export_)
            IMPRESS_FixeDestination(destination_code::Export);
        lignes_.clear();
        Ligne total{.bloc = Total};
        for (const F_FORMATION& session : selection_.choisies()) {
            const Ligne ligne = lit(session);
            lignes_.push_back(ligne);
            total.inscrits += ligne.inscrits;
            total.heures += ligne.heures;
            ++total.nombre;
            for (std::size_t i = 0; i < total.couts.size(); ++i)
                total.couts[i] += ligne.couts[i];
            ajouteDetails(ligne);
        }
        if (lignes_.empty())
            return refuse(MessageStandard::RienAImprimer);
        lignes_.push_back(total);
        return true;
    }

    Ligne lit(const F_FORMATION& f) const
    {
        const SessionDeFormation session = litSession(f);
        LignesDeCout couts = selection_.couts(f);
        totaliseLignes(couts, {.effectif = session.effectif()});
        Ligne ligne{.session = f,
                    .stage = libelleDeFormation(NatureCode::Stage, f.ST_Stage),
                    .organisme = libelleDeFormation(NatureCode::OrganismeFormation, f.OF_Organisme),
                    .formateur = f.FO_StageInterne
                                     ? libelleDeFormation(NatureCode::Salarie, f.SA_Matricule)
                                     : f.FO_NomIntervenant.text(),
                    .cadre = intituleGRH(CadreFonctionnement, f.FO_CadreFonctionnement),
                    .domaine = intituleGRH(Domaine, f.GT_Domaine),
                    .theme = intituleGRH(Theme, f.GT_Theme),
                    .prevus = session.effectif(),
                    .inscrits = TActualisationCout::CompteParticipants(f.FO_Code),
                    .heures = TotalHeuresConvention(f),
                    .jours = TotalJoursConvention(f),
                    .couts = totalDe(couts)};
        const auto etape = std::ranges::find(etapes_, f.FO_Statut.text());
        if (etape != etapes_.end())
            ligne.etape = libelles_[etape - etapes_.begin()];
        if (!export_ && modele_ == AvecParticipants) {
            ligne.bloc = PageDeSession;
            ligne.page = true;
        }
        return ligne;
    }

    void ajouteDetails(const Ligne& session)
    {
        const auto ajoute = [&](int bloc) -> Ligne& {
            Ligne& ligne = lignes_.emplace_back(session);
            ligne.bloc = bloc;
            ligne.page = false;
            ligne.couts = {};
            return ligne;
        };
        const bool participants = export_ || modele_ == AvecParticipants;
        const bool couts = export_ || modele_ == DesCouts;
        if (participants) {
            const SessionDeFormation complete = litSession(session.session);
            for (const F_FORMDATESSESSIONS& date : complete.dates)
                ajoute(Date).date = date;
            for (const EffectifPrevu& effectif : complete.effectifs) {
                if (effectif.effectif == 0 && effectif.participants == 0)
                    continue;
                Ligne& ligne = ajoute(Categorie);
                ligne.code = effectif.categorie;
                ligne.intitule = effectif.intitule;
                ligne.prevus = effectif.effectif;
                ligne.inscrits = effectif.participants;
            }
            for (const F_PARTICIPANT& inscrit : participantsDe(session.session.FO_Code)) {
                const Participation participation = litParticipation(inscrit);
                Ligne& ligne = ajoute(Participant);
                ligne.code = inscrit.SA_Matricule;
                ligne.intitule = libelleDeFormation(NatureCode::Salarie, inscrit.SA_Matricule);
                ligne.heures = participation.heures();
                ligne.jours = participation.jours();
                const MontantsDeCout siens = totalDe(participation.couts);
                ligne.couts[Cout::Reel] = siens[Cout::ReelIndividuel];
                ligne.couts[Cout::ReelDeductible] = siens[Cout::ReelIndividuelDeductible];
            }
        }
        if (!couts)
            return;
        LignesDeCout lignes = selection_.couts(session.session);
        totaliseLignes(lignes, {.effectif = session.prevus});
        for (const LigneDeCout& cout : lignes) {
            Ligne& ligne = ajoute(Cout_);
            ligne.code = cout.nature;
            ligne.intitule = intituleGRH(NatureCout, cout.nature);
            ligne.financement = intituleGRH(OrganismeFinancement, cout.organisme);
            ligne.couts = cout.montants;
        }
        if (!export_)
            ajoute(TotalDesCouts).couts = session.couts;
    }

    LectureFiche lecture()
    {
        return [this, next = std::size_t(0)](DemandeFiche demande) mutable -> int {
            if (demande == DemandeFiche::NouvellePage)
                return ReponseFiche::Prete;
            if (demande == DemandeFiche::Premiere)
                next = 0;
            if (next >= lignes_.size())
                return ReponseFiche::Fin;
            ligne_ = lignes_[next++];
            return ligne_.page && next > 1 ? ReponseFiche::SurNouvellePage : ReponseFiche::Prete;
        };
    }

    SelectionSessions selection_;
    int modele_ = DesSessions;
    ModePeriode periode_ = ModePeriode::Exercice;
    int exercice_ = 0;
    Day du_, au_;
    bool export_ = false;
    std::array<QString, 7> etapes_;
    std::array<QString, 7> libelles_;
    std::array<bool, 7> choisies_{};
    std::vector<Ligne> lignes_;
    Ligne ligne_;
    Progression progression_{*this};
};

} // namespace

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
            ouvreDeclaration(forme, true);
    });
}

} // namespace ravo
