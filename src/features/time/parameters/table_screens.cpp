// The list and the records of the tables of working time.
#include "features/time/parameters/planning_changes.h"
#include "features/time/parameters/table_fields.h"
#include "features/time/parameters/tables.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "features/time/parameters/groups.h"
#include "features/time/parameters/time_fields.h"
#include "features/time/parameters/year_weeks.h"
#include "toolkit/common/breakdowns.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/command_states.h"

namespace ravo {

namespace {

using namespace TableTemps;

constexpr int tableTitres = 155;
constexpr int libelleSecondeSerie = 557;
constexpr int commandeSerie = 200;
constexpr int commandeVentilation = 212;
constexpr int groupeTextes = 200;
constexpr int reservationTables = 2252;
constexpr int reservationSuppression = 2212;
constexpr int reservationVentilation = 2025;
enum Traitement { DesGroupes = 158, DesAffectations = 225, DesPlannings = 359, Impression = 367 };
// clang-format off
enum Ecran { Liste = 575, FicheAffectation, Edition, FicheGroupe = 660, ListePlannings = 774,
             FichePlanning = 1017, Intervalle = 1032, ChoixSemaine, EditionDuMois, EditionPlannings = 1135 };
// clang-format on
enum Champ { AutreAffectation = 10 };

int traitementDe(int genre)
{
    return genre == Groupes     ? DesGroupes
           : genre == Plannings ? DesPlannings
                                : DesAffectations + genre % SecondeSerie;
}

int ecranDeListe(int genre)
{
    return genre == Plannings ? ListePlannings : Liste;
}

int ecranDeFiche(int genre)
{
    return genre == Groupes ? FicheGroupe : genre == Plannings ? FichePlanning : FicheAffectation;
}

class FicheTable : public FicheCodee<F_GHRTAB> {
public:
    FicheTable(int genre, const OptionsFiche& options, const QString& code = {})
        : FicheCodee(
              options, [](F_GHRTAB& entree) { return ValueRef(entree.GT_Code); }, code),
          genre_(genre)
    {
        markStubsIn(fiche.ZR_GT_FlagInfosGenerales);
        reserveForWriting([] { return ReserveTraitementListe(reservationTables); });
        if (genre == Plannings)
            declarePlanning();
        else
            declareAssignment();
    }

private:
    void declareAssignment()
    {
        const auto firstSeries = [this] { return genre_ < NombreAffectations; };
        bindTexts(*this, groupeTextes, [](int numero) { return titreAffectation(numero - 1); });
        visibleIf(fiche.GT_SaisieNumero, firstSeries);
        onField(AutreAffectation, [=, this](FieldCall& call) {
            const int rang = call.field.CodeChamp > 0 && call.field.CodeFile == groupeTextes
                                 ? call.field.CodeChamp - 1
                                 : call.field.Valeur;
            const bool shown = firstSeries() && rang != genre_ && !titreAffectation(rang).isEmpty();
            return shown || !call.displaying() ? Answer::Yes : Answer::Hidden;
        });
    }

    void declarePlanning()
    {
        semaines_.emplace(*this);
        bindTexts(*this, groupeTextes, [this](int numero) {
            return numero == 1
                       ? titreDuGroupe(TypeFiche::ModeleHebdomadaire, fiche.GT_ModeleHebdoDefaut)
                       : titreDuGroupe(TypeFiche::HeuresSupplementaires, fiche.GT_ParametreHS);
        });
        onValidate(fiche.GT_ModeleHebdoDefaut, [this](FieldCall& call) {
            const Answer answer = saisieGroupe(call, TypeFiche::ModeleHebdomadaire);
            if (answer == Answer::YesRedisplay)
                semaines_->changeModeleParDefaut(int(call.value.integer()),
                                                 !creating() && desMoisSontPayes());
            return answer;
        });
        onValidate(fiche.GT_ParametreHS, [](FieldCall& call) {
            return saisieGroupe(call, TypeFiche::HeuresSupplementaires);
        });
        whileSaving([this] {
            autresSemaines_ =
                !creating() && (semaines_->modifiees() || fiche.GT_ModeleHebdoDefaut != modele_);
            return semaines_->save(planning(fiche.GT_Code));
        });
        afterClosing([this](const CommandCall& call) {
            if (call.outcome != Outcome::Done || !std::exchange(autresSemaines_, false))
                return;
            if (const auto& payees = semaines_->payees())
                MAIN_AfficheBoite(Boite::Information,
                                  programText(u"RAP973").arg(FormateDate(payees->debut),
                                                             FormateDate(payees->fin)));
            annoncePlanningsGeneres();
        });
    }

    PlanningAnnuel planning(const QString& code) const
    {
        return {.modeleHebdomadaire = fiche.GT_ModeleHebdoDefaut, .code = code};
    }

    void newRecord() override
    {
        source_ = fiche.GT_Code;
        FicheCodee::newRecord();
        fiche.GT_TypeAffectation = Byte(genre_);
        fiche.ZR_GT_FlagInfosGenerales = 0;
    }

    void recordLoaded() override
    {
        const bool isAllocation = genre_ % SecondeSerie < NombreAffectations;
        setSubtitle(fiche.GT_Intitule);
        if (isAllocation && isOpen() && !fiche.GT_Intitule.isBlank())
            ecran().setTitle(titreTableTemps(genre_) + " - " + fiche.GT_Intitule);
        modele_ = fiche.GT_ModeleHebdoDefaut;
        if (semaines_)
            semaines_->load(planning(creating() ? source_ : fiche.GT_Code.text()), creating());
    }

    void written() override
    {
        if (semaines_)
            semaines_->enregistrees();
    }

    bool otherChanges() override { return semaines_ && semaines_->modifiees(); }

    Neighbour filter() override
    {
        return fichier->GT_TypeAffectation == genre_ ? Neighbour::Take : Neighbour::Stop;
    }

    Answer saisieDuCode(FieldCall& call) override
    {
        if (call.validating() && creating() && !codeReserved()) {
            const std::optional<QString> code = codeDeTableTemps(genre_, call.value.text());
            // Planning 0 stands for "none" in the calendars.
            if (!code || (genre_ == Plannings && !code->isEmpty() && code->toInt() == 0))
                return refuseAvec(call, programText(u"TPSCOD"));
            call.value.setText(*code);
        }
        return FicheCodee::saisieDuCode(call);
    }

    const int genre_;
    QString source_; // of a copy
    int modele_ = 0; // the weekly model that the planning had
    std::optional<SemainesDeLAnnee> semaines_;
    bool autresSemaines_ = false; // the save changes the weeks of whoever follows this planning
};

class ListeTables : public ContexteListe {
public:
    const File<F_GHRTAB> entree = files().add<F_GHRTAB>();

    ListeTables(int genre, ModeListe mode, const QString& code = {}) : genre_(genre)
    {
        PrepareCleTableEvenement(*entree, genre, code);
        FSS_L_InitContexteListe({.fichier = entree, .mode = mode});
        FSS_L_DeclareRecherche(entree->GT_Code, entree->GT_Intitule);
        bind("modele", modele_);
        bind("heuresSup", heuresSup_);
        onListCommand({Commande::Creer, Commande::Modifier, Commande::Dupliquer},
                      [this](const OptionsFiche& options) {
                          openFiche<FicheTable>(ecranDeFiche(genre_), genre_, options);
                      });
        onListCommand(Commande::Imprimer, [this] { GHRTAB_M_LanceEdition(genre_); });
        onListCommand(Commande::Supprimer, [this] { remove(); });
        onListCommand(commandeVentilation, [this] {
            if (const Reservation reservation = ReserveFiche(*this, reservationVentilation))
                ANA_VentilationEntite(GenreVentilation::Affectation, entree->GT_Code, genre_);
        });
        needRightOf(Commande::Modifier, {commandeVentilation});
        FIN_STD_DeclareCommande(commandeSerie, [this] { return GHRTAB_M_BasculeSerie(); });
    }

    void init() override
    {
        ContexteListe::init();
        const bool isAssignment = genre_ % SecondeSerie < NombreAffectations;
        for (const int commande : {commandeSerie, commandeVentilation})
            MENU_RetireCommande(!isAssignment, commande);
        showKind();
    }

private:
    void showKind()
    {
        FIN_STD_FixeTitre(ecran(), titreTableTemps(genre_));
        MENU_CocheCommande(genre_ >= SecondeSerie, commandeSerie);
    }

    ScreenAnswer GHRTAB_M_BasculeSerie()
    {
        genre_ += genre_ >= SecondeSerie ? -SecondeSerie : SecondeSerie;
        prepareCle(Bord::Debut);
        FSS_L_GardePosition();
        FSS_L_PositionneListe();
        showKind();
        return ScreenAnswer::Redisplay;
    }

    RowAnswer acceptLigne() override
    {
        if (entree->GT_TypeAffectation != genre_)
            return RowAnswer::Stop;
        return acceptIf(!isStub(entree->ZR_GT_FlagInfosGenerales));
    }

    bool prepareCle(Bord bord) override
    {
        PrepareCleTableEvenement(*entree, bord == Bord::Debut ? genre_ : genre_ + 1, {});
        return true;
    }

    void loadLigne() override
    {
        if (genre_ != Plannings)
            return;
        modele_ = titreDuGroupe(TypeFiche::ModeleHebdomadaire, entree->GT_ModeleHebdoDefaut);
        heuresSup_ = titreDuGroupe(TypeFiche::HeuresSupplementaires, entree->GT_ParametreHS);
    }

    void remove()
    {
        const Reservation tables = ReserveTraitementListe(reservationTables);
        if (!tables)
            return;
        const F_GHRTAB supprimee = *entree;
        FSS_S_OuvreFiche(
            *this, entree,
            {.test = [&] { return GHRTAB_M_TestSuppression(supprimee); },
             .after = [&] { return GHRTAB_M_SupprimeLiens(supprimee); },
             .reserve = [] { return ReserveTraitement(reservationSuppression); },
             .designation = supprimee.GT_Code.text().trimmed() + ' ' + supprimee.GT_Intitule.text(),
             .testFirst = true});
    }

    int genre_;
    QString modele_;
    QString heuresSup_;
};

void manageTable(int genre)
{
    EXECUTE2_OuvreListe<ListeTables>(traitementDe(genre), ecranDeListe(genre), genre,
                                     ModeListe::Gestion);
}

void create(QString& code, int genre)
{
    manageFiche<FicheTable>(ecranDeFiche(genre), code, genre,
                            OptionsFiche{.mode = ModeFiche::Creation}, code);
}

// The code may have been typed without the zeros or the blanks that complete it.
bool findCode(const DemandeCode& demande)
{
    const auto tables = demande.owner.files().add<F_GHRTAB>();
    const QString code = codeDeTableTemps(demande.type, demande.code.text()).value_or(QString());
    PrepareCleTableEvenement(*tables, demande.type, code);
    return found(SCHERCHER(tables, 1)) && takeSpelling(demande, tables->GT_Code);
}

QString libelleDAffectation(int rang)
{
    const QString titre = SocieteCourante ? titreAffectation(rang) : QString();
    return programText(u"TPSAFF").arg(rang + 1) + (titre.isEmpty() ? titre : " : " + titre);
}

void declareSamples()
{
    const auto creates = [](int genre) {
        return [genre] {
            QString code;
            create(code, genre);
        };
    };
    declareScreenSample(Liste, [] { manageTable(0); });
    declareScreenSample(ListePlannings, [] { manageTable(Plannings); });
    declareScreenSample(FicheAffectation, creates(0));
    declareScreenSample(FicheGroupe, creates(Groupes));
    declareScreenSample(FichePlanning, creates(Plannings));
    declareScreenSample(Edition, [] { GHRTAB_M_LanceEdition(0); });
    declareScreenSample(EditionPlannings, [] { GHRTAB_M_LanceEdition(Plannings); });
    declareScreenSample(EditionDuMois, GHRTAB_M_ImprimePlanningsModeles);
    declareScreenSample(Intervalle, [] {
        FicheTable planning(Plannings, {.mode = ModeFiche::Creation});
        WINSTD_OuvreEcranStandard(planning, Intervalle);
    });
    declareScreenSample(ChoixSemaine, [] { ChoisitSemaine(0); });
}

} // namespace

QString titreTableTemps(int genre)
{
    const int base = genre % SecondeSerie;
    const QString own = base < NombreAffectations ? titreAffectation(base) : QString();
    return (own.isEmpty() ? LibelleCodeTable(tableTitres, base + 1) : own) +
           (genre != base ? " - " + LibelleCodeC(libelleSecondeSerie) : QString());
}

bool GHRTAB_M_ChoisitTable(int genre, QString& code)
{
    const auto liste = chooseInList<ListeTables>(traitementDe(genre), ecranDeListe(genre), genre,
                                                 ModeListe::Choix, code);
    if (liste)
        code = liste->entree->GT_Code;
    return bool(liste);
}

void registerTimeTables()
{
    registerCommand({.numero = traitementDe(Groupes), .run = [] { manageTable(Groupes); }});
    registerCommand({.numero = traitementDe(Plannings), .travaux = {Travail::Planning}, .run = [] {
                         manageTable(Plannings);
                     }});
    for (int rang = 0; rang < NombreAffectations; ++rang) {
        registerCommand({.numero = traitementDe(rang),
                         .run = [=] { manageTable(rang); },
                         .libelle = [=] { return libelleDAffectation(rang); }});
    }
    registerCommand({.numero = Impression,
                     .travaux = {Travail::Planning},
                     .run = GHRTAB_M_ImprimePlanningsModeles,
                     .droit = 100 * Impression});
    registerChooser(NatureCode::TableEvenements,
                    {.cherche = findCode,
                     .choisit = onTextCode([](QString& code, int genre) {
                         return GHRTAB_M_ChoisitTable(genre, code);
                     }),
                     .cree = onTextCode(create),
                     .droitCreation = [](int genre) { return 100 * traitementDe(genre) + 1; }});
    declareSamples();
}

} // namespace ravo
