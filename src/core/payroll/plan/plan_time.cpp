// The working time of a plan: its natures of events and its parameter sheets.
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_PARFOR_GHR_CCTRL.h"
#include "core/datamodel/records/F_PARFOR_GHR_TCOEF.h"
#include "core/datamodel/records/F_PARFOR_GHR_TST.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/plan/plan_writer.h"

#include <QTime>

namespace ravo {

namespace {

constexpr int LastType = 10;
constexpr int LastSheet = 255;
constexpr int LongestWait = 31;
constexpr int LastControlCumul = 30;

void addTarget(PlanWriter& writer, const PlanEntry& entry, const PlanClause& clause)
{
    F_ACUMULERGHR cible;
    cible.ACG_Nature = entry.code;
    if (clause.keyword == "cumul") {
        clause.expectWords(1, 2);
        cible.ACG_Constante = clause.integer(0, 1, LargestCode);
        if (clause.words.size() > 1)
            cible.ACG_Nombre = writer.value(clause, 1);
    } else {
        cible.ACG_Type = VersRubrique;
        cible.ACG_Rubrique = writer.item(clause, 0);
        cible.ACG_Element = int(elementAt(clause, 1));
        cible.ACG_Operation = AjouteALaRubrique;
    }
    writer.create(entry, cible);
}

void readOptions(const PlanClause& clause, F_GHR& nature)
{
    using namespace OptionNature;
    constexpr std::array options{BaseHeuresSup, BaseRepos, Contingent, ValeurConservee,
                                 AbsenceDeFormation};
    for (int index = 0; index < clause.words.size(); ++index) {
        nature.NE_BaseDeCalcul.set(
            options[clause.choice(index, {"base-heures-sup", "base-repos", "contingent",
                                          "valeur-conservee", "formation"})]);
    }
}

void putInTheGrid(const PlanClause& clause, F_GHR& nature)
{
    using namespace OptionNature;
    auto& options = nature.NE_BaseDeCalcul;
    options.set(AbsenceReelle, false);
    options.set(DansLaGrille);
    options.set(GenereeAuReel);
    options.set(GenereeAuPrevu, !clause.words.isEmpty() && clause.choice(0, {"planning"}) == 0);
}

void readNatureClause(PlanWriter& writer, const PlanClause& clause, F_GHR& nature)
{
    if (clause.keyword == "conge") {
        nature.NE_ImprimableBulletin = 1;
    } else if (clause.keyword == "caisse-conges") {
        nature.NE_UniteCaisseCP = Byte(1 + clause.choice(0, {"heures", "jours"}));
    } else if (clause.keyword == "arret") {
        nature.NE_ArretsDeTravail = 1;
        nature.NE_JoursDeCarence = clause.integer(0, 0, LongestWait);
        if (clause.words.size() > 1)
            nature.NE_RubriqueIJSSEstimees = writer.item(clause, 1);
    } else if (clause.keyword == "type") {
        nature.NE_TypeNombre = Byte(clause.integer(0, 1, LastType));
        nature.NE_SousType = Byte(clause.integer(1, 1, LastType));
    } else if (clause.keyword == "nombre") {
        nature.NE_NombreDefaut = writer.value(clause, 0);
    } else if (clause.keyword == "soldes") {
        nature.NE_NatureActiveFluxConges = 1;
        nature.NE_SoldePrecedent = writer.value(clause, 0);
        nature.NE_SoldeEnCours = writer.value(clause, 1);
    } else if (clause.keyword == "grille") {
        putInTheGrid(clause, nature);
    } else if (clause.keyword == "options") {
        readOptions(clause, nature);
    } else if (clause.keyword == "motif") {
        clause.expectWords(1, 2);
        nature.TA_MotifArret = codeDeTableComplet(TypeTable::MotifAbsence, clause.word(0));
        if (clause.words.size() > 1 && clause.choice(1, {"saisi"}) == 0)
            nature.NE_SaisieMotifArret = MotifSaisi;
    } else if (clause.keyword == "retire-du-travail") {
        nature.NE_TravailASoustraire.set(0);
    } else if (clause.keyword == "controle") {
        nature.NE_CtrlAAjouter.set(clause.integer(0, 0, LastControlCumul));
    } else {
        clause.refuseKeyword();
    }
}

// Gives `change` the sheet that has this key, or the key itself, and stores the result.
template <typename R, typename Change>
void changeSheet(PlanWriter& writer, const PlanEntry& entry, void (*setKey)(R&, int), int numero,
                 const Change& change)
{
    const File<R> file = writer.file<R>();
    R key;
    setKey(key, numero);
    *file = key;
    if (!found(SCHERCHER(file, 1)))
        *file = key;
    change(*file);
    if (!written(file.recordNumber() != 0 ? SMODIFIER(file) : SCREER(file)))
        entry.refuse("la fiche ne peut être écrite");
}

// The clause "numero", which comes first; the others are left to the caller.
int numberOf(const PlanEntry& entry, int lowest, int highest)
{
    if (entry.clauses.empty() || entry.clauses.front().keyword != "numero")
        entry.refuse("la première clause doit être : numero");
    return entry.clauses.front().integer(0, lowest, highest);
}

auto afterNumber(const PlanEntry& entry)
{
    return std::span(entry.clauses).subspan(1);
}

void writeGeneral(PlanWriter& writer, const PlanEntry& entry)
{
    changeSheet(writer, entry, PARFOR_PrepareCleGHRPGEN, 0, [&](F_PARFOR_GHR_PGEN& fiche) {
        for (const PlanClause& clause : entry.clauses) {
            if (clause.keyword != "heures-travaillees")
                clause.refuseKeyword();
            fiche.PG_.GHR_ParametresGeneraux.NatureHTrav = clause.word(0);
        }
    });
}

// "#rrggbb" as it is stored, which is blue first.
int colourAt(const PlanClause& clause, int index)
{
    bool valid = false;
    const int rgb = clause.word(index).mid(1).toInt(&valid, 16);
    if (!valid)
        clause.refuse("une couleur #rrggbb est attendue");
    return inverseRougeEtBleu(rgb);
}

void writeType(PlanWriter& writer, const PlanEntry& entry)
{
    const int numero = numberOf(entry, 1, LastType);
    changeSheet(writer, entry, PARFOR_PrepareCleGHRTST, numero, [&](F_PARFOR_GHR_TST& fiche) {
        auto& type = fiche.TT_.SousType;
        type.Libelle = entry.titleWithin(type.Libelle.capacity);
        auto sousType = type.SousTypes.begin();
        for (const PlanClause& clause : afterNumber(entry)) {
            if (clause.keyword != "sous-type" || sousType == type.SousTypes.end())
                clause.refuseKeyword();
            sousType->Affiche = {colourAt(clause, 1), clause.word(0).front().toLatin1()};
            sousType->Libelle = clause.words.mid(2).join(' ');
            sousType->IncompatibleFerie = sousType->IncompatibleFerme = 0;
            ++sousType;
        }
    });
}

THorairesJour readTimes(const PlanClause& clause)
{
    clause.expectWords(4, 4);
    const auto minutes = [&](int index) {
        const QTime time = QTime::fromString(clause.word(index), "H:mm");
        if (!time.isValid())
            clause.refuse("une heure est attendue : " + clause.word(index));
        return std::int16_t(60 * time.hour() + time.minute());
    };
    return {minutes(0), minutes(0), minutes(1), minutes(2), minutes(3), minutes(3)};
}

void writeWeek(PlanWriter& writer, const PlanEntry& entry)
{
    const int numero = numberOf(entry, 0, LastSheet);
    const auto clauses = afterNumber(entry);
    if (clauses.size() != 2 || clauses[0].keyword != "jours" || clauses[1].keyword != "horaires")
        entry.refuse("deux clauses sont attendues : jours et horaires");
    changeSheet(writer, entry, PARFOR_PrepareCleGHRPSEM, numero, [&](F_PARFOR_GHR_PSEM& fiche) {
        auto& semaine = fiche.GS_.P_ = {};
        semaine.Libelle = entry.titleWithin(semaine.Libelle.capacity);
        semaine.Jour_Ferie = semaine.Jour_Ferme = 1;
        for (int index = 0; index < clauses[0].words.size(); ++index) {
            const int jour = clauses[0].choice(
                index, {"samedi", "dimanche", "lundi", "mardi", "mercredi", "jeudi", "vendredi"});
            semaine.JoursH_[jour] = readTimes(clauses[1]);
            semaine.Jours_[jour] = heuresDesHoraires(semaine.JoursH_[jour]);
        }
        if (!accordePlanningDuModele(fiche, true))
            entry.refuse("son planning ne peut être écrit");
    });
}

void writeOvertime(PlanWriter& writer, const PlanEntry& entry)
{
    changeSheet(writer, entry, PARFOR_PrepareCleGHRPHS, 0, [&](F_PARFOR_GHR_PHS& fiche) {
        auto& heures = fiche.GH_.GHR_ParametresHS_;
        heures.IntituleHS = entry.titleWithin(heures.IntituleHS.capacity);
        auto seuil = heures.Seuils_.begin();
        for (const PlanClause& clause : entry.clauses) {
            if (clause.keyword != "seuil" || seuil == heures.Seuils_.end())
                clause.refuseKeyword();
            *seuil++ = {clause.word(0), writer.value(clause, 1), writer.value(clause, 2),
                        writer.value(clause, 3)};
        }
    });
}

void writeRest(PlanWriter& writer, const PlanEntry& entry)
{
    changeSheet(writer, entry, PARFOR_PrepareCleGHRPRC, 0, [&](F_PARFOR_GHR_PRC& fiche) {
        auto& repos = fiche.GR_.RC_;
        for (const PlanClause& clause : entry.clauses) {
            if (clause.keyword == "natures") {
                repos.HReposAcquis = clause.word(0);
                repos.JReposAcquis = clause.word(1);
            } else if (clause.keyword == "journee") {
                repos.Journee = writer.value(clause, 0);
            } else if (clause.keyword == "contingent") {
                repos.Contingent_AnnuelHS = writer.value(clause, 0);
            } else if (clause.keyword == "seuils") {
                repos.SeuilHS_DansContingent = writer.value(clause, 0);
                repos.SeuilHS_HorsContingent = writer.value(clause, 1);
            } else if (clause.keyword == "taux") {
                repos.TauxHS_DansContingent = writer.value(clause, 0);
                repos.TauxHS_HorsContingent = writer.value(clause, 1);
            } else {
                clause.refuseKeyword();
            }
        }
    });
}

// "heures": what an hour of each half of any working day counts for. "jours": any hour of work on
// those days. "nuit": one of any night. The others count for nothing.
void readWeights(PlanWriter& writer, const PlanClause& clause,
                 decltype(F_PARFOR_GHR_TCOEF::GP_.Coef_.Jours_TH_)& jours)
{
    if (clause.keyword == "jours") {
        const Operand poids = writer.value(clause, 0);
        for (int index = 1; index < clause.words.size(); ++index) {
            TPonderationJour& p =
                jours[clause.choice(index, {"samedi", "dimanche", "lundi", "mardi", "mercredi",
                                            "jeudi", "vendredi", "ferie", "ferme"})];
            p.DJ_DT = p.DT_DD = p.FD_FT = p.FT_FJ = p.FJ_DJ = poids;
        }
        return;
    }
    for (TPonderationJour& jour : jours) {
        if (clause.keyword == "heures") {
            jour.DT_DD = writer.value(clause, 0);
            jour.FD_FT = writer.value(clause, 1);
        } else if (clause.keyword == "nuit") {
            jour.FJ_DJ = writer.value(clause, 0);
        } else {
            clause.refuseKeyword();
        }
    }
}

void writeWeights(PlanWriter& writer, const PlanEntry& entry)
{
    changeSheet(writer, entry, PARFOR_PrepareCleGHRTCOEF, numberOf(entry, 0, LastSheet),
                [&](F_PARFOR_GHR_TCOEF& fiche) {
                    fiche.GP_.Coef_.Libelle = entry.titleWithin(fiche.GP_.Coef_.Libelle.capacity);
                    for (const PlanClause& clause : afterNumber(entry))
                        readWeights(writer, clause, fiche.GP_.Coef_.Jours_TH_);
                });
}

void writeControl(PlanWriter& writer, const PlanEntry& entry)
{
    const int numero = numberOf(entry, 0, LastControlCumul);
    for (const PlanClause& clause : afterNumber(entry)) {
        const int portee = int(QStringList{"jour", "semaine"}.indexOf(clause.keyword)) + 1;
        if (portee == 0)
            clause.refuseKeyword();
        changeSheet(writer, entry, PARFOR_PrepareCleGHRCCTRL, portee,
                    [&](F_PARFOR_GHR_CCTRL& fiche) {
                        fiche.GC_.CumulControle_.Cumul[numero].Actif = 1;
                        fiche.GC_.CumulControle_.Seuil[numero] = writer.value(clause, 0);
                    });
    }
}

} // namespace

void writeNature(PlanWriter& writer, const PlanEntry& entry)
{
    F_GHR nature;
    nature.NE_Code = entry.codeWithin(nature.NE_Code.capacity);
    nature.NE_Intitule = entry.titleWithin(nature.NE_Intitule.capacity);
    nature.NE_ImpactDirect = 1;
    nature.NE_BaseDeCalcul.set(OptionNature::AbsenceReelle);
    for (const PlanClause& clause : entry.clauses) {
        if (clause.keyword == "cumul" || clause.keyword == "rubrique")
            addTarget(writer, entry, clause);
        else
            readNatureClause(writer, clause, nature);
    }
    writer.create(entry, nature);
}

void writeTimeSheet(PlanWriter& writer, const PlanEntry& entry)
{
    static const std::map<QString, void (*)(PlanWriter&, const PlanEntry&)> sheets{
        {"general", writeGeneral},     {"type", writeType},  {"semaine", writeWeek},
        {"heures-sup", writeOvertime}, {"repos", writeRest}, {"controle", writeControl},
        {"ponderation", writeWeights}};
    if (!sheets.contains(entry.code))
        entry.refuse("fiche inconnue");
    sheets.at(entry.code)(writer, entry);
}

} // namespace ravo
