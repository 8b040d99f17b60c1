#include "features/exchange/screens/exchange_screens.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_ArretDeTravail.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/forms/pushed_end.h"
#include "core/online/deposit_folder.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/parameters/declared_amounts.h"
#include "core/platform/paths.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/reservations.h"
#include "core/session/rights.h"
#include "features/exchange/rules/certificates.h"
#include "features/exchange/rules/exchange_sending.h"
#include "features/exchange/rules/stoppages.h"
#include "features/stoppages/stoppages.h"
#include "toolkit/common/chosen_employees.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/launcher/launcher.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_screen.h"

#include <QFile>
#include <QFileInfo>

#include <set>

namespace ravo {
namespace {

enum class Origine {
    Societe = 0,     // main command 515: what was paid in a few months
    Salaries = 1,    // the employee list, for their stoppages
    Arrets = 2,      // the list of stoppages, with those ticked there
    Periode = 3,     // main command 531: the periodic declaration
    Depart = 4,      // the assistant of a departure, with its employee
    Attestations = 5 // the employee list, for those who leave
};

enum Ecran {
    DonneesDeLaSociete = 1362,
    ArretsDeTravail = 1378,
    Options = 1379,
    PeriodeDePaie = 1402,
    OptionsDeLaPeriode = 1403,
    AttestationsDEmployeur = 1405,
};
constexpr int ecrans[] = {DonneesDeLaSociete, ArretsDeTravail,        ArretsDeTravail,
                          PeriodeDePaie,      AttestationsDEmployeur, AttestationsDEmployeur};
constexpr int droitPeriode = 43900;
constexpr int droitSociete = 51500;
constexpr int droitMaladie = 11753;
constexpr int droitChomage = 11752;
constexpr int droitArrets = 52902;
// By origin. It also says whose data may leave with the file.
constexpr int droits[] = {droitSociete, droitMaladie, droitArrets,
                          droitPeriode, droitChomage, droitChomage};
constexpr int fonctionPeriode = 2261;

constexpr int droitNouveauMontant = 50200;

enum Boites { BoiteDeConfirmation = 1359 };
enum Message {
    MontantsCrees = 25,
    DejaTransmis = 42,
    AucunArret = 8210,
    SansIdentifiant = 8211,
    SansApplication = 8212,
    HorsDeLaPaie = 8213,
    PeriodeVide = 8214,
};

// What each screen may send, in the order of its choices. "Sans" only opens the program.
enum ModePeriode { PeriodeEntiere, SansPeriode, ContenuChoisi };
enum ModeArrets { TousLesArrets, ArretsCoches, SansArret, ParOptions };
enum ModeAttestations { NonTransmises, SalariesChoisis, DepartsDeLaPeriode, SansAttestation };

struct Choix {
    Origine origine = Origine::Societe;
    EnsembleMarques arrets = {};
    EnsembleMarques salaries = {};
};

GenreEchange genreDe(Origine origine)
{
    switch (origine) {
    case Origine::Salaries:
    case Origine::Arrets:
        return GenreEchange::Arrets;
    case Origine::Depart:
    case Origine::Attestations:
        return GenreEchange::Attestations;
    case Origine::Societe:
    case Origine::Periode:
        break;
    }
    return GenreEchange::Periode;
}

void Exter_OuvreApplicationExterne()
{
    if (!TCallMutualisation::openApplication())
        MAIN_AfficheMessage(Boite::Information, SansApplication, TCallMutualisation::dossier());
}

class EcranEchange : public ContexteEdition {
public:
    EcranEchange(const Choix& choix, Reservation&& reservation);

    void openOptions()
    {
        WINSTD_OuvreEcranStandard(*this, isPeriode() ? OptionsDeLaPeriode : Options);
    }

private:
    enum Champ {
        Fin = 62,
        Boutons = 64,
        Contenu = 66,
        FinEntiere = 70,
        Depart,
    };

    void declareSections();
    void declareDates();
    void declareCommands();

    bool isPeriode() const { return choix_.origine == Origine::Periode; }
    bool estEntiere() const { return isPeriode() && mode_ == PeriodeEntiere; }
    bool avecOptions() const;
    bool openSeulement() const;

    bool openConnexion();
    static DayNumber debutADeclarer();
    void resumeAfterLast();
    void chooseArrets();
    bool isConcerned(const F_SAL& candidat);
    ravo::Periode departs() const
    {
        return {debutDepart_, finDepart_ != 0 ? finDepart_.get() : DernierJour};
    }
    Check prepare(CommandCall& call);
    void runExport(CommandCall& call);

    const Choix choix_;
    const Reservation reservation_;
    const GenreEchange genre_ = genreDe(choix_.origine);
    const File<F_RENSSAL> fiches_ = openFile<F_RENSSAL>();
    const File<F_HAFF> affectations_ = openFile<F_HAFF>();

    bool avecCoches_ = choix_.origine == Origine::Arrets;
    Byte mode_ = 0;
    SectionsEchange sections_;
    bool tout_ = true; // of the sections, for the box that ticks them all
    bool enCours_ = genre_ == GenreEchange::Attestations;
    Day debut_;
    Day fin_;
    PushedEnd poussee_;
    Day finDePaie_; // the last day whose pay is complete
    Day debutDepart_;
    Day finDepart_;

    std::optional<DayNumber> derniereDeclaration_; // once the connection is open
    EnsembleMarques arrets_;
    std::map<int, ravo::Periode> references_;
};

EcranEchange::EcranEchange(const Choix& choix, Reservation&& reservation)
    : choix_(choix), reservation_(std::move(reservation))
{
    SocieteCourante->DonnePSC().Charge();
    const ravo::Periode mois = traitement.moisDePaie;
    finDePaie_ = parametresPaie().PP_Mois_Ouvert ? mois.debut - 1 : mois.fin;
    debut_ = isPeriode() ? debutADeclarer() : fromQDate(toQDate(mois.debut).addMonths(-1));
    fin_ = isPeriode() ? DayNumber(finDePaie_) : mois.fin;
    debutDepart_ = mois.debut;
    finDepart_ = mois.fin;
    if (genre_ == GenreEchange::Attestations)
        mode_ = choix_.origine == Origine::Attestations && choix_.salaries.count() == 1
                    ? DepartsDeLaPeriode
                    : SalariesChoisis;
    else if (!choix_.arrets.isEmpty())
        mode_ = ArretsCoches;
    lanceAussitot = choix_.origine == Origine::Depart;

    declareSections();
    declareDates();
    declareCommands();
    chooseArrets();
    setFiltre([this](const F_SAL& candidat, bool unSeul) {
        if (unSeul && candidat.SA_Etat_Paie == EtatPaie::HorsPaie)
            MAIN_AfficheMessage(Boite::Information, HorsDeLaPaie);
        return isConcerned(candidat);
    });
}

// Until the summer the year before may still have something to declare.
DayNumber EcranEchange::debutADeclarer()
{
    constexpr int juillet = 7, decembre = 12;
    const DayNumber annee = SocieteCourante->DonnePAI().DonneDatesPeriode().debut;
    const F_PAI& paie = parametresPaie();
    const bool avecLAnneeDAvant = paie.PP_MoisEnCours < juillet || paie.PP_DebutAnnee == decembre;
    return avecLAnneeDAvant ? fromQDate(toQDate(annee).addYears(-1)) : annee;
}

void EcranEchange::declareSections()
{
    bind("mode", mode_);
    bind("tout", tout_);
    bind("enCours", enCours_);
    bind("avecCoches", avecCoches_);
    SectionsEchange& s = sections_;
    for (const auto& [nom, section] : {std::pair<const char*, bool*>("caisses", &s.caisses),
                                       {"infosEtablissement", &s.infosEtablissement},
                                       {"organismes", &s.organismes},
                                       {"infosSalarie", &s.infosSalarie},
                                       {"evenements", &s.evenements},
                                       {"historique", &s.historique},
                                       {"prevoyance", &s.prevoyance},
                                       {"rubriques", &s.rubriques},
                                       {"constantes", &s.constantes},
                                       {"montants", &s.montants},
                                       {"etablissements", &s.etablissements},
                                       {"salaries", &s.salaries},
                                       {"bulletins", &s.bulletins}})
        bind(nom, *section);

    onValidate(mode_, [this](FieldCall& call) {
        mode_ = Byte(call.value.integer());
        chooseArrets();
        selectionModifiee();
        return Answer::YesRedisplay;
    });
    visibleIf(enCours_, [] { return parametresPaie().PP_Mois_Ouvert != 0; });
    onValidate(tout_, [this](FieldCall& call) {
        if (!call.changed())
            return Answer::Yes;
        for (bool* section : {&sections_.caisses, &sections_.organismes, &sections_.montants,
                              &sections_.etablissements, &sections_.salaries, &sections_.bulletins})
            *section = call.value.integer() != 0;
        return Answer::YesRedisplay;
    });
    // The box for all stays ticked only with all of them. Payslips need their employees.
    const auto section = [this](const FieldKey& champ, const std::function<void(bool)>& suite) {
        onValidate(champ, [this, suite](FieldCall& call) {
            const bool cochee = call.value.integer() != 0;
            tout_ &= cochee;
            suite(cochee);
            return Answer::YesRedisplay;
        });
    };
    section(Contenu, [](bool) {});
    section(s.bulletins, [this](bool cochee) { sections_.salaries |= cochee; });
    section(s.salaries, [this](bool cochee) { sections_.bulletins &= cochee; });
}

void EcranEchange::declareDates()
{
    bind("debut", debut_);
    bind("fin", fin_);
    bind("debutDepart", debutDepart_);
    bind("finDepart", finDepart_);
    const auto date = [this](const FieldKey& champ, const std::function<bool(DayNumber)>& accepte,
                             const std::function<bool()>& shown = {}) {
        onField(champ, [this, accepte, shown](FieldCall& call) {
            if (!call.validating())
                return !shown || shown() ? Answer::Yes : Answer::Hidden;
            if (!call.changed())
                return Answer::Yes;
            if (!accepte(DayNumber(call.value.integer())))
                return Answer::No;
            selectionModifiee();
            return Answer::YesRedisplay;
        });
    };
    date(debut_, [this](DayNumber jour) {
        poussee_.follow(jour, fin_);
        return jour != 0;
    });
    date(Fin, [this](DayNumber jour) { return jour >= debut_; });
    date(
        FinEntiere, [this](DayNumber jour) { return jour >= debut_ && jour <= finDePaie_; },
        [this] { return estEntiere(); });
    // Either date of the departures draws the other to the same month.
    date(
        Depart,
        [this](DayNumber jour) {
            const QDate mois = toQDate(jour);
            if (jour != 0 && jour < debutDepart_)
                debutDepart_ = fromQDate(mois.addDays(1 - mois.day()));
            if (jour != 0 && finDepart_ != 0 && jour > finDepart_)
                finDepart_ = fromQDate(mois.addDays(mois.daysInMonth() - mois.day()));
            return true;
        },
        [this] { return mode_ == DepartsDeLaPeriode; });
}

void EcranEchange::declareCommands()
{
    // The second button reads where the last declaration ended, or creates the amounts to declare.
    enum { LesOptions = 241, Preparer = 242 };
    visibleIf(Boutons, [this] { return avecOptions(); });
    FIN_STD_DeclareCommande(LesOptions, [this] {
        openOptions();
        return ScreenAnswer::Redisplay;
    });
    FIN_STD_DeclareCommande(Preparer, [this] {
        if (isPeriode()) {
            resumeAfterLast();
            return ScreenAnswer::Redisplay;
        }
        if (!requireRight(droitNouveauMontant))
            return ScreenAnswer::Stay;
        const Sablier waiting;
        const QString echec = TCreationDesVariables();
        if (echec.isEmpty())
            MAIN_AfficheMessage(Boite::Fiche, MontantsCrees);
        else
            MAIN_AfficheBoite(Boite::Information, echec);
        return ScreenAnswer::Stay;
    });
    FIN_STD_DeclareTestCommande(Commande::Lancer,
                                [this](CommandCall& call) { return prepare(call); });
    FIN_STD_DeclareFinCommande(Commande::Lancer, [this](CommandCall& call) { runExport(call); });
}

bool EcranEchange::avecOptions() const
{
    return genre_ == GenreEchange::Arrets ? mode_ == ParOptions
                                          : !isPeriode() || mode_ == ContenuChoisi;
}

bool EcranEchange::openSeulement() const
{
    return (isPeriode() && mode_ == SansPeriode) ||
           (genre_ == GenreEchange::Arrets && mode_ == SansArret) ||
           (genre_ == GenreEchange::Attestations && mode_ == SansAttestation);
}

bool EcranEchange::openConnexion()
{
    if (!derniereDeclaration_)
        derniereDeclaration_ = Exter_OuvreConnexion(genre_);
    if (!derniereDeclaration_)
        MAIN_AfficheMessage(Boite::Information, SansIdentifiant);
    return derniereDeclaration_.has_value();
}

void EcranEchange::resumeAfterLast()
{
    if (!openConnexion() || *derniereDeclaration_ == 0)
        return;
    debut_ = *derniereDeclaration_ + 1;
    // The next declaration would start after a day that has no pay yet, and miss what it brings.
    if (!estEntiere())
        fin_ = std::max(DayNumber(fin_), DayNumber(debut_));
    selectionModifiee();
}

// --- What is sent, and for whom

void EcranEchange::chooseArrets()
{
    if (genre_ != GenreEchange::Arrets)
        return;
    arrets_ = mode_ == TousLesArrets  ? arretsATransmettre()
              : mode_ == ArretsCoches ? choix_.arrets
                                      : EnsembleMarques();
    references_ = periodesDeReference(arrets_);
}

bool EcranEchange::isConcerned(const F_SAL& candidat)
{
    const int numero = candidat.SA_No_Salarie;
    if (candidat.SA_Etat_Paie == EtatPaie::HorsPaie)
        return false;
    if (genre_ == GenreEchange::Arrets)
        return mode_ == ParOptions || references_.contains(numero);
    if (genre_ == GenreEchange::Attestations && mode_ == SalariesChoisis)
        return choix_.salaries.contains(candidat.NoEnreg);

    PrepareCleFichePersonnel(fiches_, numero);
    if (!found(SCHERCHER(fiches_, 1)))
        return false;
    if (genre_ == GenreEchange::Attestations)
        return mode_ == NonTransmises
                   ? !fiches_->FP_AEDTransmise && sejourQuitte(*fiches_).FP_Societe_.DateDepart != 0
                   : !sejoursAttestes(*fiches_, departs()).empty();
    const DayNumber depart = fiches_->FP_Societe_.DateDepart;
    if (depart == 0 || depart >= debut_)
        return true;
    PrepareCleHistoAffectation(affectations_, numero, debut_, 0); // paid after he left
    return hasRecord(SCHERCHER(affectations_, 1)) && affectations_->SA_No_Salarie == numero &&
           affectations_->HA_Date <= fin_;
}

Check EcranEchange::prepare(CommandCall& call)
{
    if (openSeulement()) {
        if (openConnexion())
            Exter_OuvreApplicationExterne();
        return call.stay();
    }
    if (genre_ == GenreEchange::Arrets) {
        chooseArrets(); // some may have been sent meanwhile
        if (mode_ == TousLesArrets && arrets_.isEmpty()) {
            MAIN_AfficheMessage(Boite::Information, AucunArret);
            Exter_OuvreApplicationExterne();
            return call.stay();
        }
        const auto arrets = openFile<F_ArretDeTravail>();
        const bool nouveaux = std::ranges::all_of(arrets_.positions(), [&](PositionMarque numero) {
            return found(readRecord(arrets, numero)) && arretATransmettre(arrets);
        });
        if (!nouveaux && MAIN_AfficheMessage(BoiteDeConfirmation, DejaTransmis) != Reponse::Oui)
            return call.stay();
    }
    if (!openConnexion())
        return call.stay();
    if (estEntiere()) {
        sections_ = {};
        resumeAfterLast();
    }
    if (genre_ == GenreEchange::Periode && fin_ < debut_) {
        MAIN_AfficheMessage(Boite::Information, PeriodeVide);
        return call.stay();
    }
    return Check::GoOn;
}

void EcranEchange::runExport(CommandCall& call)
{
    call.result = ScreenAnswer::Stay;
    std::set<int> retenus;
    for (bool more = PasseAuPremierSalarie(traitement); more;
         more = PasseAuSalarieSuivant(traitement))
        retenus.insert(salarie->SA_No_Salarie);
    // A stoppage goes with the pay of its employee, or waits.
    EnsembleMarques arrets;
    const auto fichier = openFile<F_ArretDeTravail>();
    for (const PositionMarque numero : arrets_.positions()) {
        if (found(readRecord(fichier, numero)) && retenus.contains(fichier->SA_NumeroSal))
            arrets.add(numero);
    }

    bool complet = true;
    const DemandeEchange demande{.genre = genre_,
                                 .periode = {debut_, fin_},
                                 .sections = sections_,
                                 .parLignes = isPeriode() || genre_ == GenreEchange::Attestations,
                                 .bulletinEnCours = enCours_,
                                 .derniereDeclaration = *derniereDeclaration_,
                                 .arrets = &arrets,
                                 // The writer may need no more employees: only the user stops it.
                                 .parcourt =
                                     [&](const DemandeEchange::Visite& visite) {
                                         if (!complet)
                                             return;
                                         parcourt([&] { return visite(*salarie); });
                                         complet = !traitement.interrompu;
                                     },
                                 .departs = genre_ == GenreEchange::Attestations &&
                                                    mode_ == DepartsDeLaPeriode
                                                ? std::optional(departs())
                                                : std::nullopt};
    const QString chemin = Exter_CheminDuFichier();
    EchangeEcrit ecrit;
    sousProgression([&] { ecrit = writeEchange(demande, chemin); });
    if (!ecrit) {
        MAIN_AfficheBoite(Boite::Information, programText(u"EXTNON"), ecrit.echec);
        return;
    }
    if (!complet) { // the user has stopped it
        QFile::remove(chemin);
        return;
    }
    const EnvoiEchange envoi = Exter_EnvoieFichier(demande, ecrit, chemin);
    if (envoi.depot.isEmpty()) {
        MAIN_AfficheBoite(Boite::Information, programText(u"EXTNON"), envoi.raison,
                          programText(u"EXTRES").arg(chemin));
        return;
    }
    QFile::remove(chemin);
    MAIN_AfficheBoite(Boite::Information, programText(u"EXTDEP").arg(QFileInfo(envoi.depot).path()),
                      programText(u"EXTRIE"),
                      envoi.raison.isEmpty() && ecrit.sansMontant ? programText(u"EXTSAN")
                                                                  : envoi.raison);
    if (!ecrit.sansDernierBulletin.isEmpty())
        MAIN_AfficheBoite(Boite::Information, programText(u"EXTNCL"),
                          listeAbregee(ecrit.sansDernierBulletin));
    call.result = ScreenAnswer::Close;
}

void Exter_LanceEchange(const Choix& choix)
{
    const bool periode = choix.origine == Origine::Periode;
    Reservation reservation = periode ? ReserveFonction(fonctionPeriode) : Reservation::granted();
    if (reservation)
        LanceEcranEdition<EcranEchange>(ecrans[int(choix.origine)], droits[int(choix.origine)],
                                        choix, std::move(reservation));
}

void declareSamples()
{
    for (const Origine origine :
         {Origine::Societe, Origine::Arrets, Origine::Periode, Origine::Attestations})
        declareScreenSample(ecrans[int(origine)],
                            [=] { Exter_LanceEchange({.origine = origine}); });
    for (const auto& [ecran, origine] :
         {std::pair(Options, Origine::Societe), {OptionsDeLaPeriode, Origine::Periode}})
        declareScreenSample(ecran, [origine] {
            std::make_shared<EcranEchange>(Choix{.origine = origine}, Reservation())->openOptions();
        });
}

} // namespace

void registerExchange()
{
    registerCommand({.numero = 515,
                     .prealables = {Prealable::Societe},
                     .run = [] { Exter_LanceEchange({.origine = Origine::Societe}); },
                     .droit = droitSociete});
    registerCommand({.numero = 531,
                     .prealables = {Prealable::Societe},
                     .run = [] { Exter_LanceEchange({.origine = Origine::Periode}); },
                     .droit = droitPeriode});
    for (const auto& [action, origine] :
         {std::pair(ActionSalarie::TransmettreAttestation, Origine::Attestations),
          {ActionSalarie::TransmettreArrets, Origine::Salaries},
          {ActionSalarie::AttestationDuDepart, Origine::Depart}})
        registerEmployeeAction(action, [origine](const DemandeSalarie& demande) {
            Exter_LanceEchange({.origine = origine, .salaries = salariesDe(demande)});
        });
    for (const int action : {ActionSalarie::OuvrirDeclaratif, ActionSalarie::SuivreDeclarations})
        registerEmployeeAction(action,
                               [](const DemandeSalarie&) { Exter_OuvreApplicationExterne(); });
    TransmetArrets = [](const EnsembleMarques& arrets) {
        Exter_LanceEchange({.origine = Origine::Arrets, .arrets = arrets});
    };
    declareSamples();
}

} // namespace ravo
