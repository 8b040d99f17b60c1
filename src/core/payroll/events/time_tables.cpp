#include "core/payroll/events/time_tables.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/events/event_values.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_PARFOR_GHR_PGRI.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/records/F_PARFOR_GHR_PRC.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_TABGRH.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/forms/input_masks.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/day_table.h"
#include "core/runtime/dates.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr int TableStatutsAbsence = 22; // TG_TypeTable
constexpr int NiOperation = 1;          // of a cumul that is neither added to nor subtracted from

// Calls `change`, which answers whether it succeeded, on every record.
template <typename R, typename Change>
bool changeAll(const File<R>& file, Change change)
{
    if (!file)
        return false;
    for (R& record : records(file, 0)) {
        if (!change(record))
            return false;
    }
    return file.status() != Status::Failed;
}

std::array<File<F_GHRSAL>, 2> eventsAndPlanning()
{
    return {openFile<F_GHRSAL>(), openFile<F_EVTPOS>().as<F_GHRSAL>()};
}

// A file that cannot be read counts as having one.
bool anyEvent(const std::function<bool(F_GHRSAL&)>& test)
{
    return std::ranges::any_of(eventsAndPlanning(), [&](const File<F_GHRSAL>& file) {
        return !changeAll(file, [&](F_GHRSAL& evenement) { return !test(evenement); });
    });
}

// Calls `change` on the breakdowns of one code; `axe` narrows those of an assignment.
template <typename Change>
bool changeBreakdowns(int genre, const QString& code, std::optional<int> axe, Change change)
{
    const auto parts = openFile<F_VAN>();
    PrepareCleVentilation(*parts, genre, code, 0, 0, {});
    const auto belongs = [&](const F_VAN& part) {
        return part.VA_Ventilation == genre && part.VA_CptGeneraux == code;
    };
    return parts && changeGroup(parts, 1, belongs, [&](const F_VAN& part) {
               return (axe && part.RU_Rubrique != *axe) || change(parts);
           });
}

bool deleteBreakdowns(int genre, const QString& code, std::optional<int> axe = {})
{
    return changeBreakdowns(genre, code, axe,
                            [](const File<F_VAN>& parts) { return written(SDETRUIRE(parts)); });
}

bool deleteTargets(const File<F_ACUMULERGHR>& cibles, const ShortString<4>& nature)
{
    PrepareCleNatureACumuler(*cibles, nature, 0, 0, 0);
    return cibles &&
           deleteGroup(cibles, 1, [&](const F_ACUMULERGHR& c) { return c.ACG_Nature == nature; });
}

bool namedBySheet(const ShortString<4>& code)
{
    return parametresTemps().NatureHTrav == code || parametresTemps().NaturePause == code ||
           anyRecord<F_PARFOR_GHR_PHS>([&](const F_PARFOR_GHR_PHS& fiche) {
               return std::ranges::any_of(fiche.GH_.GHR_ParametresHS_.Seuils_,
                                          [&](auto& s) { return s.NatureEvenement == code; });
           }) ||
           anyRecord<F_PARFOR_GHR_PRC>([&](const F_PARFOR_GHR_PRC& fiche) {
               const auto& repos = fiche.GR_.RC_;
               return repos.HReposAcquis == code || repos.JReposAcquis == code ||
                      repos.NatureEvenement == code;
           }) ||
           anyRecord<F_PARFOR_GHR_PGRI>([&](const F_PARFOR_GHR_PGRI& fiche) {
               const auto& grille = fiche.GG_.Gril_;
               return grille.NatureEvenement == code ||
                      std::ranges::count(grille.Lig_.TabNatures, code) != 0;
           });
}

bool planningIsFollowed(const QString& code)
{
    return anyRecord<F_RENSSAL>([&](const F_RENSSAL& f) { return f.FP_GHR_CodePAM == code; });
}

bool weeklyModelInUse(int numero)
{
    const QString own = codeDuPlanning(numero);
    return anyRecord<F_GHRCAL>([&](const F_GHRCAL& jour) {
               return jour.CL_TypeParametre & DonneLeModele &&
                      jour.CL_Critere_.ModJournalier == numero;
           }) ||
           anyRecord<F_GHRTAB>([&](const F_GHRTAB& planning) {
               return planning.GT_TypeAffectation == TableTemps::Plannings &&
                      planning.GT_ModeleHebdoDefaut == numero && planning.GT_Code != own;
           }) ||
           planningIsFollowed(own);
}

bool recodeTable(int rang, const MasqueSaisie& masque)
{
    const auto tables = openFile<F_GHRTAB>();
    std::vector<F_GHRTAB> entrees;
    const bool read = changeAll(tables, [&](const F_GHRTAB& entree) {
        if (entree.GT_TypeAffectation == rang)
            entrees.push_back(entree);
        return true;
    });
    return read && std::ranges::all_of(entrees, [&](const F_GHRTAB& entree) {
               const QString code =
                   masque.complete(entree.GT_Code.text().trimmed(), false, entree.GT_Code.capacity);
               if (entree.GT_Code == code)
                   return true;
               const auto homonyme = readTableTemps(rang, code);
               *tables = entree;
               if (homonyme && homonyme->NoEnreg != entree.NoEnreg)
                   return written(SDETRUIRE(tables)) &&
                          deleteBreakdowns(GenreVentilation::Affectation, entree.GT_Code, rang);
               tables->GT_Code = code;
               const auto parts = openFile<F_VAN>();
               return written(SMODIFIER(tables)) && changeAll(parts, [&](F_VAN& part) {
                          if (part.VA_Ventilation != GenreVentilation::Affectation ||
                              part.RU_Rubrique != rang || part.VA_CptGeneraux != entree.GT_Code)
                              return true;
                          part.VA_CptGeneraux = code;
                          return written(SMODIFIER(parts));
                      });
           });
}

void fillSlot(const TMasqueCode& masque)
{
    const auto filler = [](char character) { return QLatin1Char(character ? character : ' '); };
    MASQUE_Definit(masqueDesCodes, masque.Forme, filler(masque._Alphanum),
                   filler(masque._Numerique), filler(masque._Alphabetique), masque.Justification);
}

} // namespace

bool hasVentilations(int genre, const QString& code, std::optional<int> axe)
{
    return !changeBreakdowns(genre, code, axe, [](const File<F_VAN>&) { return false; });
}

CumulsDeNature GHR_M_LitCumuls(const ShortString<4>& nature)
{
    CumulsDeNature lignes;
    const auto cibles = openFile<F_ACUMULERGHR>();
    PrepareCleNatureACumuler(*cibles, nature, 0, 0, 0);
    for (const F_ACUMULERGHR& cible : recordsOf(cibles, 1, &F_ACUMULERGHR::ACG_Nature)) {
        if (cible.ACG_Type == VersCumul)
            lignes.cumuls.push_back(cible);
        else if (lignes.rubrique.ACG_Rubrique == 0)
            lignes.rubrique = cible;
    }
    return lignes;
}

bool GHR_M_EcritCumuls(const ShortString<4>& nature, const CumulsDeNature& lignes)
{
    const auto cibles = openFile<F_ACUMULERGHR>();
    const auto create = [&](const F_ACUMULERGHR& ligne, CibleEvenement type) {
        *cibles = ligne;
        cibles->ACG_Nature = nature;
        cibles->ACG_Type = type;
        return written(SCREER(cibles));
    };
    const auto createCumul = [&](const F_ACUMULERGHR& ligne) {
        const bool empty = ligne.ACG_Operation == NiOperation && !ligne.ACG_NombreParJour &&
                           !ligne.ACG_Nombre.isCode() && ligne.ACG_Nombre.value() == 0;
        return empty || create(ligne, VersCumul);
    };
    return deleteTargets(cibles, nature) && std::ranges::all_of(lignes.cumuls, createCumul) &&
           (lignes.rubrique.ACG_Rubrique == 0 || create(lignes.rubrique, VersRubrique));
}

bool GHR_M_CopieVentilations(const ShortString<4>& source, const ShortString<4>& copie)
{
    const auto copies = openFile<F_VAN>();
    return changeBreakdowns(GenreVentilation::Nature, source, {}, [&](const File<F_VAN>& parts) {
        *copies = *parts;
        copies->VA_CptGeneraux = copie;
        copies->ZR_VA_FlagInfosGenerales = 0;
        return written(SCREER(copies));
    });
}

bool natureDansLesTablesRH(const ShortString<4>& nature)
{
    return anyRecord<F_TABGRH>([&](const F_TABGRH& entree) {
        return entree.TG_TypeTable == TableStatutsAbsence &&
               (entree.TG_.NatureAbsenceSociete == nature ||
                entree.TG_.NatureHorsTempsTravail == nature);
    });
}

bool GHR_M_TestSuppression(const F_GHR& nature)
{
    const ShortString<4> code = nature.NE_Code;
    return !(nature.ZR_NE_FlagInfosGenerales & MarqueConstante::Protegee) && !namedBySheet(code) &&
           !anyRecord<F_GHR>([&](const F_GHR& other) { return other.NE_CodeSuivante == code; }) &&
           !anyRecord<F_CST>([&](const F_CST& constante) {
               return constante.CT_TypeCst == ConstanteEvenements &&
                      natureDeLaConstante(constante) == code;
           }) &&
           !natureDansLesTablesRH(code) &&
           !anyEvent([&](const F_GHRSAL& e) { return e.NE_CodeNature == code && !isCancelled(e); });
}

bool GHR_M_SupprimeLiens(const ShortString<4>& nature)
{
    const auto evenements = openFile<F_GHRSAL>();
    const auto valeurs = openFile<F_VALEURSGHRSAL>();
    return changeAll(evenements,
                     [&](const F_GHRSAL& e) {
                         return e.NE_CodeNature != nature ||
                                SupprimeEvenementArret(evenements, valeurs);
                     }) &&
           deleteBreakdowns(GenreVentilation::Nature, nature) &&
           deleteTargets(openFile<F_ACUMULERGHR>(), nature);
}

ShortString<13>& affectationDe(F_GHRSAL& e, int rang)
{
    return *std::array{&e.GT_Affectation1, &e.GT_Affectation2, &e.GT_Affectation3,
                       &e.GT_Affection4}[rang];
}

Int32& numeroDAffectation(F_GHRSAL& e, int rang)
{
    return *std::array{&e.EV_NoAffectation1, &e.EV_NoAffectation2, &e.EV_NoAffectation3,
                       &e.EV_NoAffectation4}[rang];
}

std::optional<F_GHRTAB> readTableTemps(int genre, const QString& code)
{
    if (code.trimmed().isEmpty())
        return std::nullopt;
    const auto tables = openFile<F_GHRTAB>();
    PrepareCleTableEvenement(*tables, genre, code);
    return tables && found(SCHERCHER(tables, 1)) ? std::optional(*tables) : std::nullopt;
}

bool affectationsCompletes(F_GHRSAL evenement)
{
    for (int rang = 0; rang < TableTemps::NombreAffectations; ++rang) {
        const auto entree = readTableTemps(rang, affectationDe(evenement, rang));
        if (!entree)
            continue;
        if (entree->GT_SaisieNumero && numeroDAffectation(evenement, rang) == 0)
            return false;
        for (int other = 0; other < TableTemps::NombreAffectations; ++other) {
            if (entree->GT_Sequence >> other & 1 && affectationDe(evenement, other).isBlank())
                return false;
        }
    }
    return true;
}

void definitMasqueTableTemps(int genre)
{
    const int rang = genre % TableTemps::SecondeSerie;
    if (rang >= TableTemps::NombreAffectations)
        return DefinitMasqueCodeNature();
    TMasqueCode masque = parametresTemps().Affectations[rang];
    if (genre != rang)
        masque._Numerique = masque._Alphanum = masque._Alphabetique = '_';
    fillSlot(masque);
}

bool GHRTAB_M_TestSuppression(const F_GHRTAB& entree)
{
    const QString code = entree.GT_Code;
    const int rang = entree.GT_TypeAffectation % TableTemps::SecondeSerie;
    if (entree.ZR_GT_FlagInfosGenerales & MarqueConstante::Protegee)
        return false;
    if (rang == TableTemps::Groupes)
        return !anyRecord<F_GHR>([&](const F_GHR& n) { return n.GT_CodeRegroupement == code; });
    if (rang >= TableTemps::NombreAffectations)
        return !planningIsFollowed(code);
    return !anyEvent([&](F_GHRSAL& e) { return affectationDe(e, rang) == code; });
}

bool GHRTAB_M_SupprimeLiens(const F_GHRTAB& entree)
{
    if (!deleteBreakdowns(GenreVentilation::Affectation, entree.GT_Code, entree.GT_TypeAffectation))
        return false;
    if (entree.GT_TypeAffectation != TableTemps::Plannings)
        return true;
    const int numero = entree.GT_Code.text().toInt();
    const auto calendriers = openFile<F_GHRCAL>();
    PrepareCleCalendrier(*calendriers, TypeCalendrier::PlanningModele, numero, 0, 0);
    return calendriers && deleteGroup(calendriers, 1, [&](const F_GHRCAL& semaine) {
               return semaine.CL_TypeCalendrier == TypeCalendrier::PlanningModele &&
                      semaine.SA_No_Salarie == numero;
           });
}

bool affectationADesCodes(int rang)
{
    return anyRecord<F_GHRTAB>([=](const F_GHRTAB& e) { return e.GT_TypeAffectation == rang; });
}

bool elargitLaForme(const QString& ancienne, const QString& forme)
{
    bool widens = forme.size() >= ancienne.size();
    for (int place = 0; widens && place < ancienne.size(); ++place)
        widens = forme[place] == ancienne[place] || forme[place] == u'A';
    return widens;
}

bool recodeAffectation(int rang, const TMasqueCode& nouveau)
{
    fillSlot(nouveau);
    const MasqueSaisie masque = MASQUE_Lit(masqueDesCodes);
    const auto recodeEvents = [&](const File<F_GHRSAL>& file) {
        return changeAll(file, [&](F_GHRSAL& evenement) {
            ShortString<13>& code = affectationDe(evenement, rang);
            const QString recoded = masque.complete(code.text().trimmed(), false, code.capacity);
            if (code.isBlank() || code == recoded)
                return true;
            code = recoded;
            return written(SMODIFIER(file));
        });
    };
    return recodeTable(rang, masque) && std::ranges::all_of(eventsAndPlanning(), recodeEvents);
}

bool desMoisSontPayes()
{
    return anyRecord<F_RENSSAL>(
        [](const F_RENSSAL& fiche) { return fiche.FP_Salaire_.DateDeCloture != 0; });
}

void changeModeleParDefaut(std::span<SemaineCalendrier> semaines, int modele, bool gardeLePasse)
{
    const double heures = heuresDuModele(modele);
    const DayNumber debutMois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    for (SemaineCalendrier& semaine : semaines) {
        if (semaine.saisie)
            continue;
        if (gardeLePasse && isBefore(semaine.fin, debutMois)) {
            semaine.saisie = true;
        } else {
            semaine.modele = modele;
            semaine.heures = heures;
        }
    }
}

std::array<double, DaysInAWeek> heuresDesJours(const F_PARFOR_GHR_PSEM& modele)
{
    std::array<double, DaysInAWeek> heures{};
    std::ranges::transform(modele.GS_.P_.Jours_, heures.begin(),
                           [](const THeuresJour& jour) { return jour.HTrav.get(); });
    return heures;
}

THeuresJour heuresDesHoraires(const THorairesJour& horaires)
{
    const double amplitude = DureeEnHeures(horaires.DebutTrav, horaires.FinTrav);
    const double pause =
        aUnePause(horaires) ? DureeEnHeures(horaires.DebutDej, horaires.FinDej) : 0;
    return {amplitude, pause, std::max(amplitude - pause, 0.0)};
}

bool accordePlanningDuModele(const F_PARFOR_GHR_PSEM& modele, bool creer)
{
    const QString code = codeDuPlanning(modele.GS_IndiceFiche);
    const auto plannings = openFile<F_GHRTAB>();
    const auto stored = readTableTemps(TableTemps::Plannings, code);
    // One that was made by hand under that code, for another model, keeps its title.
    if (stored ? stored->GT_ModeleHebdoDefaut != modele.GS_IndiceFiche : !creer)
        return true;
    if (stored)
        *plannings = *stored;
    else
        PrepareCleTableEvenement(*plannings, TableTemps::Plannings, code);
    plannings->GT_ModeleHebdoDefaut = modele.GS_IndiceFiche;
    plannings->GT_Intitule = modele.GS_.P_.Libelle;
    return written(stored ? SMODIFIER(plannings) : SCREER(plannings));
}

bool groupeUtilise(int type, int numero)
{
    switch (type) {
    case TypeFiche::HeuresSupplementaires:
        return numero == 0 || anyRecord<F_GHRTAB>([=](const F_GHRTAB& planning) {
                   return planning.GT_TypeAffectation == TableTemps::Plannings &&
                          planning.GT_ParametreHS == numero;
               });
    case TypeFiche::ModeleHebdomadaire:
        return numero == 0 || weeklyModelInUse(numero);
    case TypeFiche::Ponderation:
        return anyRecord<F_CST>([=](const F_CST& constante) {
            return constante.CT_TypeCst == ConstanteDate &&
                   lowByte<FonctionDate>(constante.CT_Operande1) == FonctionDate::HeuresPonderees &&
                   lowByte(constante.CT_Operande2) == numero;
        });
    default:
        return false;
    }
}

bool deleteCompagnonDuGroupe(int type, int numero)
{
    if (type == TypeFiche::HeuresSupplementaires) {
        const auto repos = openFile<F_PARFOR_GHR_PRC>();
        PARFOR_PrepareCleGHRPRC(*repos, numero);
        return repos && (!found(SCHERCHER(repos, 1)) || written(SDETRUIRE(repos)));
    }
    const auto planning = readTableTemps(TableTemps::Plannings, codeDuPlanning(numero));
    if (type != TypeFiche::ModeleHebdomadaire || !planning ||
        planning->GT_ModeleHebdoDefaut != numero)
        return true;
    const auto plannings = openFile<F_GHRTAB>();
    *plannings = *planning;
    return GHRTAB_M_SupprimeLiens(*planning) && written(SDETRUIRE(plannings));
}

} // namespace ravo
