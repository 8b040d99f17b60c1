#include "features/reports/hr/training/participation_reports.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/letter_head.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_HST_AFFECTATION.h"
#include "core/datamodel/records/F_LANGUE_SALARIE.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/decimals.h"
#include "core/payroll/staff/skill_lines.h"
#include "core/payroll/training/planned_sessions.h"
#include "core/payroll/training/session_costs.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/start_up.h"
#include "features/reports/hr/training/report_kinds.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/launcher/report_screen.h"

namespace ravo {
namespace {

using namespace TypeTableGRH;
using namespace EditionFormation;

enum Bloc { Salarie = 1, Suivie, TotalSalarie, TotalGeneral, ResteAPrendre };
constexpr int tableDesCivilites = 22;
constexpr int tableDesAppels = 2;

bool auTitreDuDIF(const ShortString<10>& cadre)
{
    return codeGRH(CadreFonctionnement, cadre).TG_.CodeCerfa.text().trimmed() == u"DIF";
}

} // namespace

// --- Session by session

void TObjetEditionParticipants::CreeEnvironnement()
{
    TObjetEditionCalculee::CreeEnvironnement();
    exerciceFormation_ = ExerciceFormationCourant();
    etapes_.read();
}

void TObjetEditionParticipants::EnregistreGestionnaires()
{
    bind("exerciceFormation", exerciceFormation_);
    onField(FieldKey::value(exerciceFormation_),
            {.display =
                 [this](FieldCall&) {
                     return modePeriode == ModePeriode::Exercice ? Answer::Yes : Answer::Hidden;
                 },
             .validate =
                 [this](FieldCall& call) {
                     if (call.changed())
                         selectionModifiee();
                     return Answer::Yes;
                 }});
    etapes_.declare(*this);
    bind("export", export_);
    bindComputed("periode", [this] {
        return modePeriode == ModePeriode::Exercice
                   ? QString("%1 %2").arg(LibelleCodeC(37)).arg(exerciceFormation_)
                   : libelleDePeriode(periode());
    });

    bind("identite", entete_.identite);
    bindComputed("suite",
                 [this] { return pageDuGroupe_ > 1 ? entete_.identite + " (suite)" : QString(); });
    bind("lieuEtDate", entete_.lieuEtDate);
    bind("civilite", entete_.civilite);
    bindRecord(ligne_.inscription.session);
    bind("stage", ligne_.stage);
    bind("etape", ligne_.etape);
    bind("nombre", ligne_.nombre);
    bind("heures", ligne_.heures);
    bind("horsTravail", ligne_.horsTravail);
    bind("reel", ligne_.reel);
    bind("deductible", ligne_.deductible);
    bind("reste", ligne_.reste);
}

Lancement TObjetEditionParticipants::LanceImpression()
{
    if (TObjetEditionCalculee::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    const bool avecCouts = genre == Participants || genre == Formations;
    if (avecCouts &&
        !actualiseCoutsDesSessions([this](const F_FORMATION& session) { return keep(session); })) {
        tell(MessageStandard::EcritureRefusee);
        return Lancement::Arret;
    }
    return Lancement::Continue;
}

bool TObjetEditionParticipants::keep(const F_FORMATION& session) const
{
    if (modePeriode == ModePeriode::Exercice
            ? session.FO_Exercice != exerciceFormation_
            : session.FO_DateDebut < debut || session.FO_DateDebut > fin)
        return false;
    return genre == Convocations || etapes_.keep(session);
}

std::vector<Inscription> TObjetEditionParticipants::inscriptionsDe(const F_SAL& candidat) const
{
    std::vector<Inscription> suivies = ravo::inscriptionsDe(
        candidat.SA_Matricule, [this](const F_FORMATION& session) { return keep(session); });
    if (genre == Convocations)
        std::erase_if(suivies, [](const Inscription& inscription) {
            return std::ranges::none_of(readParticipation(inscription.fiche).dates,
                                        [](const DateDeParticipation& jour) {
                                            return (jour.date.PDS_NbHeures != 0 ||
                                                    jour.date.PDS_NbHeuresHorsTravail != 0) &&
                                                   auTitreDuDIF(jour.date.PDS_CadreFonctionnement);
                                        });
        });
    return suivies;
}

bool TObjetEditionParticipants::ValideEvenement(const F_SAL& candidat, bool)
{
    return !inscriptionsDe(candidat).empty();
}

EnTeteSalarie TObjetEditionParticipants::litEnTete(const F_SAL& candidat)
{
    *salarie = candidat;
    readSalarie(LireSal::Fiche);
    readEtablissement(candidat.ET_Etablissement);
    const int civilite = candidat.SA_Civilite + 1;
    return {.identite = QString("%1 %2 %3")
                            .arg(LibelleCodeTable(tableDesCivilites, civilite),
                                 candidat.SA_Nom.text(), candidat.SA_Prenom.text()),
            .lieuEtDate = lieuEtDate(etablissement->ET_Adr.Commune, DonneDateDuJour()),
            .civilite = LibelleCodeTable(tableDesAppels, civilite) + u','};
}

TObjetEditionParticipants::Ligne
TObjetEditionParticipants::ligneDe(const Inscription& inscription) const
{
    const auto participation = readParticipation(inscription.fiche);
    Ligne ligne{.inscription = inscription,
                .stage = stageDe(inscription.session.ST_Stage).ST_Intitule,
                .etape = etapes_.libelleDe(inscription.session),
                .nombre = 1};
    if (genre == Convocations) {
        for (const DateDeParticipation& jour : participation.dates) {
            if (!auTitreDuDIF(jour.date.PDS_CadreFonctionnement))
                continue;
            ligne.heures += jour.date.PDS_NbHeures;
            ligne.horsTravail += jour.date.PDS_NbHeuresHorsTravail;
        }
        return ligne;
    }
    ligne.heures = participation.heures();
    ligne.reel = TActualisationCout::CoutParticipant(inscription.fiche, false);
    ligne.deductible = TActualisationCout::CoutParticipant(inscription.fiche, true);
    return ligne;
}

void TObjetEditionParticipants::addTotal(int bloc, Ligne total)
{
    for (double* montant : {&total.heures, &total.horsTravail, &total.reel, &total.deductible})
        *montant = sansBruit(*montant);
    addRang(bloc, [this, total] { ligne_ = total; });
}

bool TObjetEditionParticipants::composeRangs()
{
    const auto cumule = [](Ligne& total, const Ligne& ligne) {
        total.nombre += ligne.nombre;
        total.heures += ligne.heures;
        total.horsTravail += ligne.horsTravail;
        total.reel += ligne.reel;
        total.deductible += ligne.deductible;
    };
    Ligne general;
    const bool finie = parcourt([&](const LigneSelection& choisi) {
        const std::vector<Inscription> suivies = inscriptionsDe(choisi.salarie);
        if (suivies.empty())
            return;
        const EnTeteSalarie entete = litEnTete(choisi.salarie);
        Ligne total{.reste = fiche->FP_DIF_.DIFResteAPrendre};
        addRang(
            Salarie, [=, this] { montreEnTete(entete); }, genre == Convocations);
        for (const Inscription& inscription : suivies) {
            const Ligne ligne = ligneDe(inscription);
            cumule(total, ligne);
            addRang(Suivie, [=, this] { ligne_ = ligne; });
        }
        addTotal(TotalSalarie, total);
        // Nobody fills it any more for those who have come since.
        if (genre == Convocations && total.reste != 0)
            addTotal(ResteAPrendre, total);
        cumule(general, total);
    });
    if (finie && !sansRang() && genre != Convocations)
        addTotal(TotalGeneral, general);
    return finie;
}

// --- By age and category

void TObjetFormation::EnregistreGestionnaires()
{
    TObjetEditionParticipants::EnregistreGestionnaires();
    bind("mesure", mesure_);
    bind("categorie", categorie_);
    bind("titreMesure", titreMesure_);
    for (std::size_t i = 0; i < ligne_.size(); ++i)
        bind("valeur" + QString::number(i + 1), ligne_[i]);
}

double TObjetFormation::mesureDe(const std::vector<Inscription>& suivies, std::size_t rang) const
{
    const F_PARTICIPANT& fiche = suivies[rang].fiche;
    switch (mesure_) {
    case Heures: {
        double heures = 0;
        for (const F_PARTICCONVENTIONS& convention : readParticipation(fiche).conventions)
            heures += convention.PTC_NbHeures;
        return heures;
    }
    case Couts:
        return TActualisationCout::CoutParticipant(fiche, false);
    default: // once, under his latest session
        return rang + 1 == suivies.size() ? 1 : 0;
    }
}

bool TObjetFormation::composeRangs()
{
    constexpr int tableDesMesures = 7211;
    constexpr int tableDesCategories = 7207;
    titreMesure_ = LibelleCodeTable(tableDesMesures, mesure_ + 1).trimmed();
    std::map<int, Ligne> categories;
    Ligne total{};
    const CalendarDate mois = DateDepuisJour(SocieteCourante->DonnePAI().DonneMoisDePaie().debut);
    const bool finie = parcourt([&](const LigneSelection& choisi) {
        const std::vector<Inscription> suivies = inscriptionsDe(choisi.salarie);
        if (suivies.empty())
            return;
        litEnTete(choisi.salarie);
        const DayNumber naissance = fiche->FP_Naissance_.Date;
        int age = 0;
        if (naissance != 0) {
            const CalendarDate date = DateDepuisJour(naissance);
            age = mois.annee - date.annee - (mois.mois < date.mois ? 1 : 0);
        }
        const int tranche = age >= 1 && age < 25    ? 0
                            : age >= 25 && age < 35 ? 1
                            : age >= 35 && age < 45 ? 2
                                                    : 3;
        const int femme = choisi.salarie.SA_Civilite != 0 ? 1 : 0;
        for (std::size_t i = 0; i < suivies.size(); ++i) {
            const double valeur =
                ArrondiSelonDecimales(GenreDecimales::Montants, mesureDe(suivies, i));
            if (valeur == 0)
                continue;
            for (Ligne* ligne : {&categories[suivies[i].fiche.PA_CategorieDeclaration], &total}) {
                for (const int colonne :
                     {femme * tranches + tranche, 2 * tranches + femme, 2 * tranches + 2})
                    (*ligne)[colonne] = sansBruit((*ligne)[colonne] + valeur);
            }
        }
    });
    // Employees are whole numbers, which the mask prints apart.
    const int entiers = mesure_ == Salaries ? 10 : 0;
    for (const auto& [categorie, ligne] : categories)
        addRang(Suivie + entiers, [=, this] {
            categorie_ = LibelleCodeTable(tableDesCategories, categorie + 1).trimmed();
            ligne_ = ligne;
        });
    if (!categories.empty())
        addRang(TotalGeneral + entiers, [=, this] { ligne_ = total; });
    return finie;
}

// --- The passport

namespace {

enum BlocDuPasseport { Identite = 1, Rubrique, ElementSuivi };
// The lines of code table 7212.
enum RubriqueDuPasseport {
    Diplomes,
    EmploiActuel,
    EmploisOccupes,
    FormationsSuivies,
    Competences,
    Langues,
    Permis
};

// The records of an employee in one of the files of his personnel record.
template <typename R>
std::vector<R> fichesDe(const ShortString<10>& matricule)
{
    std::vector<R> siennes;
    const auto file = openFile<R>();
    SVIDER(file);
    file->SA_Matricule = matricule;
    for (const R& each : recordsOf(file, 1, &R::SA_Matricule))
        siennes.push_back(each);
    return siennes;
}

// Languages, diplomas and licences have sections of their own.
bool isSimpleCompetence(const ShortString<10>& code)
{
    const auto codes = openFile<F_TABGCC>();
    PrepareCleTableCompetences(*codes, 0, code);
    return found(SCHERCHER(codes, 1)) && codes->TCC_TypeCompetence == GenreDeCompetence::Simple;
}

QString competence(const ShortString<10>& code)
{
    return libelleCode(NatureCode::Competence, code);
}

} // namespace

void TObjetEditionPasseportFormation::CreeEnvironnement()
{
    TObjetEditionParticipants::CreeEnvironnement();
    seulSalarie = sousGenre;
}

void TObjetEditionPasseportFormation::EnregistreGestionnaires()
{
    TObjetEditionParticipants::EnregistreGestionnaires();
    bind("pageDuSalarie", pageDuGroupe_);
    bind("rubrique", rubrique_);
    bind("titreDu", titreDu_);
    bind("titreAu", titreAu_);
    bind("intitule", ligne_.intitule);
    bind("precision", ligne_.precision);
    bind("mention", ligne_.mention);
    bind("du", ligne_.debut);
    bind("au", ligne_.fin);
}

bool TObjetEditionPasseportFormation::composeRangs()
{
    return parcourt([this](const LigneSelection& choisi) { compose(choisi.salarie); });
}

void TObjetEditionPasseportFormation::addRubrique(int rubrique, const Lignes& lignes)
{
    constexpr int tableDesRubriques = 7212, premieresDates = 7220, secondesDates = 7221;
    if (lignes.empty())
        return;
    const auto titre = [=](int table) { return LibelleCodeTable(table, rubrique + 1).trimmed(); };
    const bool commence = std::ranges::any_of(lignes, [](const Ligne& l) { return l.debut != 0; });
    const bool finit = std::ranges::any_of(lignes, [](const Ligne& l) { return l.fin != 0; });
    addRang(Rubrique, [=, this] {
        rubrique_ = titre(tableDesRubriques);
        titreDu_ = commence ? titre(premieresDates) : QString();
        titreAu_ = finit ? titre(secondesDates) : QString();
    });
    for (const Ligne& ligne : lignes)
        addRang(ElementSuivi, [=, this] { ligne_ = ligne; });
}

void TObjetEditionPasseportFormation::compose(const F_SAL& candidat)
{
    const EnTeteSalarie entete = litEnTete(candidat);
    const ShortString<10>& matricule = candidat.SA_Matricule;
    const DayNumber aujourdhui = DonneDateDuJour();
    addRang(
        Identite, [=, this] { montreEnTete(entete); }, true);

    Lignes lignes;
    for (const F_DIP& diplome : fichesDe<F_DIP>(matricule))
        lignes.push_back({.intitule = diplome.DI_Intitule,
                          .precision = diplome.DI_Ecole,
                          .debut = diplome.DI_DateObtention});
    addRubrique(Diplomes, lignes);

    lignes.clear();
    constexpr int histoire = 5;
    const ShortString<30> emploi = fiche->FP_Affectation_.EmploiOccupe;
    Day depuis = fiche->FP_Societe_.DateDEmbauche;
    for (const F_HST_AFFECTATION& poste : fichesDe<F_HST_AFFECTATION>(matricule)) {
        if (poste.ZR_AO_Entite == histoire && poste.AO_Date <= aujourdhui &&
            !poste.AO_affectation_.EmploiOccupe.isBlank()) {
            lignes.push_back({.intitule = poste.AO_affectation_.EmploiOccupe,
                              .debut = poste.AO_DateDeDebut,
                              .fin = poste.AO_Date});
            if (poste.AO_affectation_.EmploiOccupe != emploi)
                depuis = std::max<DayNumber>(depuis, addDays(poste.AO_Date, 1));
        }
    }
    addRubrique(EmploiActuel, {{.intitule = emploi, .debut = depuis}});
    std::ranges::reverse(lignes); // the latest first
    addRubrique(EmploisOccupes, lignes);

    lignes.clear();
    constexpr int tableDesResultats = 63;
    for (const F_PARTICIPANT& suivie : fichesDe<F_PARTICIPANT>(matricule)) {
        const F_FORMATION session = formationDe(suivie.FO_Formation);
        if (session.FO_Code.isBlank() || session.FO_DateFin >= aujourdhui)
            continue;
        Ligne ligne{.intitule = stageDe(session.ST_Stage).ST_Intitule,
                    .precision = intituleGRH(CadreFonctionnement, session.FO_CadreFonctionnement),
                    .debut = session.FO_DateDebut,
                    .fin = session.FO_DateFin};
        if (session.FO_Sanction != 0) {
            ligne.mention =
                LibelleCodeTable(tableDesResultats, suivie.PA_ObtentionDiplome + 1).trimmed();
            if (suivie.PA_ObtentionDiplome != 0 && suivie.PA_DateObtention != 0)
                ligne.mention += ' ' + FormateDate(suivie.PA_DateObtention);
        }
        lignes.push_back(ligne);
    }
    addRubrique(FormationsSuivies, lignes);

    lignes.clear();
    constexpr int tableDesNiveaux = 339;
    for (const F_DESCOMP& ligne : competencesEnregistrees({.code = matricule.text()})) {
        if (!isSimpleCompetence(ligne.CCC_Code))
            continue;
        lignes.push_back(
            {.intitule = competence(ligne.CCC_Code),
             .precision = ligne.CCC_Commentaire,
             .mention = LibelleCodeTable(tableDesNiveaux, ligne.CCC_Niveau + 1).trimmed(),
             .debut = ligne.CCC_Date});
    }
    addRubrique(Competences, lignes);

    lignes.clear();
    for (const F_LANGUE_SALARIE& langue : fichesDe<F_LANGUE_SALARIE>(matricule)) {
        QStringList pratique;
        for (const auto& [bit, mot] : {std::pair(1, "lu"), {2, "écrit"}, {4, "parlé"}}) {
            if (langue.LA_Pratique & bit)
                pratique << mot;
        }
        lignes.push_back(
            {.intitule = competence(langue.TCC_CodeCompetence), .precision = pratique.join(", ")});
    }
    addRubrique(Langues, lignes);

    lignes.clear();
    for (const F_PER& permis : fichesDe<F_PER>(matricule))
        lignes.push_back({.intitule = permis.PE_Categorie,
                          .precision = permis.PE_No_Permis,
                          .debut = permis.PE_DateDObtention,
                          .fin = permis.PE_DateDExpiration});
    addRubrique(Permis, lignes);
}

const AtStartUp atStartUp([] {
    const TraitsEdition planned{.anticipe = true, .exerciceAPart = true, .horsPaie = true};
    registerReport(269, {EditionFormation::Participants, 7269, 0, "FORMSUIVIES",
                         fabriqueDe<TObjetEditionParticipants>, planned});
    registerReport(274, {EditionFormation::Convocations,
                         7274,
                         0,
                         "FORMDIF",
                         fabriqueDe<TObjetEditionParticipants>,
                         {.anticipe = true, .horsPaie = true}});
    registerReport(271, {EditionFormation::Formations, 7271, 0, "FORMANALYSE",
                         fabriqueDe<TObjetFormation>, planned});
    registerReport(273, {EditionFormation::Passeport, 7273, 0, "FORMPASSEPORT",
                         fabriqueDe<TObjetEditionPasseportFormation>});
    registerEmployeeAction(ActionSalarie::PasseportFormation, [](const DemandeSalarie& demande) {
        LanceEditionParNumero(EditionFormation::Passeport, int(demande.salarie->NoEnreg));
    });
});

} // namespace ravo
