#include "features/import/rules/kinds/records/breakdown_import.h"

#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_AXE.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_PLAN.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/accounting_entries.h"
#include "core/datamodel/tables/breakdown_kinds.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/events/time_tables.h"
#include "core/platform/switches.h"
#include "core/runtime/amounts.h"
#include "core/runtime/texts.h"
#include "features/import/rules/kinds/records/lookups.h"
#include "features/import/rules/kinds/records/record_kinds.h"

namespace ravo {

using namespace ErreurImportation;

namespace {

// VA_TypeVentilation: the others share a value out.
constexpr int enPourcentage = 0;
constexpr int dernierType = 5;

constexpr int cumulDesHeures = 120;
constexpr int decimalesDesParts = 3;

// Its code in the form of its plan; empty when there is none.
QString sectionDuPlan(TBaseF& files, int plan, const QString& texte)
{
    const auto sections = files.add<F_CPA>();
    const QString code = codeDeSection(plan)(texte.trimmed());
    PrepareCleCompteAnalytique(sections, plan, code);
    return !code.isEmpty() && found(SCHERCHER(sections, 1)) ? sections->CA_Compte.text()
                                                            : QString();
}

// The other kinds have an axis there, or nothing.
bool aUnPlan(const F_VAN& part)
{
    return part.VA_Ventilation <= GenreVentilation::Salarie ||
           part.VA_Ventilation == GenreVentilation::Affectation ||
           part.VA_Ventilation == GenreVentilation::Nature;
}

// The file counts the assignments from 1. Their codes that stand for several are in a series apart.
int prendAffectation(FileOwner& owner, F_VAN& part)
{
    const int rang = part.RU_Rubrique - 1;
    if (rang < 0 || rang >= TableTemps::NombreAffectations)
        return HorsDesBornes;
    for (const int table : {rang, rang + TableTemps::SecondeSerie}) {
        const Recherche recherche{
            &F_GHRTAB::table(), "GT_Code", 1, {{"GT_TypeAffectation", table}}, codeDeTemps(table)};
        part.RU_Rubrique = table;
        if (findRecord(owner, recherche, part.VA_CptGeneraux))
            return 0;
    }
    return Affectation;
}

// His payslip must have that item.
int checkRubriqueDuSalarie(FileOwner& owner, const F_VAN& part)
{
    TBaseF& files = owner.files();
    const auto salaries = files.add<F_SAL>();
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubrique(rubriques, part.RU_Rubrique);
    if (!found(SCHERCHER(rubriques, 2)) ||
        !found(ChercheSalarie(salaries, part.VA_CptGeneraux.text())) ||
        !LIRE_SAL(files, salaries->SA_No_Salarie, LireSal::Bulletin))
        return RubriqueInconnue;
    const LigneBulletin ligne(Get_PBulletinSalarie(files), rubriques);
    return !ligne ? RubriqueInconnue : ligne.estActive() ? 0 : int(RubriqueInactive);
}

// The account of an axis is made of one from each of its plans.
QString compteDeLAxe(TBaseF& files, int axe, const QString& texte)
{
    const auto axes = files.add<F_AXE>();
    const auto plans = files.add<F_PLAN>();
    PrepareCleAxe(axes, axe);
    if (!found(SCHERCHER(axes, 1)))
        return {};
    QString compte;
    int place = 0;
    const int nombre = std::min<int>(axes->AXE_NombreDePlans, int(axes->AXE_Plans.size()));
    for (int rang = 0; rang < nombre; ++rang) {
        PrepareClePlan(plans, axes->AXE_Plans[rang]);
        if (!found(SCHERCHER(plans, 1)))
            return {};
        const int longueur = plans->PLAN_Format_.Longueur;
        const QString partie = sectionDuPlan(files, plans->PLAN_Code, texte.mid(place, longueur));
        if (partie.isEmpty())
            return {};
        compte += partie;
        place += longueur;
    }
    return compte;
}

bool isOfSameSet(const F_VAN& a, const F_VAN& b)
{
    return a.VA_Ventilation == b.VA_Ventilation && a.VA_CptGeneraux == b.VA_CptGeneraux &&
           a.RU_Rubrique == b.RU_Rubrique && a.AXE_Code == b.AXE_Code;
}

std::vector<F_VAN> partsStockees(const F_VAN& premiere)
{
    const auto parts = openFile<F_VAN>();
    PrepareCleVentilation(parts, premiere.VA_Ventilation, premiere.VA_CptGeneraux, 0, 0, {});
    std::vector<F_VAN> stockees;
    for (const F_VAN& part : recordsOf(parts, 1, &F_VAN::VA_Ventilation, &F_VAN::VA_CptGeneraux)) {
        if (isOfSameSet(part, premiere) && !vientDesEvenements(part))
            stockees.push_back(part);
    }
    return stockees;
}

double total(const std::vector<F_VAN>& parts, Real F_VAN::*champ)
{
    double somme = 0;
    for (const F_VAN& part : parts)
        somme += part.*champ;
    return somme;
}

// An item or a cumul has a number there, which its title tells.
QString titreDe(const F_VAN& part)
{
    DonneesDePaie donnees;
    const int genre = part.VA_Ventilation, numero = part.RU_Rubrique;
    QStringList parts(part.VA_CptGeneraux.text().trimmed());
    if (genre == GenreVentilation::Rubrique || genre == GenreVentilation::RubriqueDuSalarie) {
        const F_RUB* rubrique = donnees.rubrique(numero);
        parts << (rubrique ? rubrique->RU_Intitule.text() : QString::number(numero));
    } else if (genre == GenreVentilation::Cumul || genre == GenreVentilation::CumulDuSalarie) {
        const F_CST* cumul = donnees.constanteDuCumul(numero);
        parts << (cumul ? cumul->CT_Intitule.text() : QString::number(numero));
    }
    parts.removeAll(QString());
    return parts.join(", ");
}

// Values give the percentages; the last section takes what rounding leaves.
void computePourcentages(std::vector<F_VAN>& parts)
{
    constexpr double tout = 100;
    const double valeurs = total(parts, &F_VAN::VA_Valeur);
    for (F_VAN& part : parts)
        part.VA_Pourcentage =
            valeurs == 0 ? 0 : ArrondiDecimales(decimalesDesParts, part.VA_Valeur * tout / valeurs);
    if (valeurs != 0)
        parts.back().VA_Pourcentage +=
            ArrondiDecimales(decimalesDesParts, tout - total(parts, &F_VAN::VA_Pourcentage));
}

// His record says how his time is shared out, and a cumul of each axis how much there is.
bool carryToSalarie(FileOwner& owner, std::vector<F_VAN>& parts)
{
    TBaseF& files = owner.files();
    const auto salaries = files.add<F_SAL>();
    const auto fiches = files.add<F_RENSSAL>();
    const F_VAN& premiere = parts.front();
    const int type = premiere.VA_TypeVentilation;
    if (!found(ChercheSalarie(salaries, premiere.VA_CptGeneraux.text())) ||
        !LIRE_SAL(files, salaries->SA_No_Salarie, LireSal::Fiche | LireSal::Cumuls))
        return false;
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(files);
    const double heures = total(parts, &F_VAN::VA_Valeur);
    double reparti = 0;
    if (premiere.AXE_Code == 0) {
        fiches->FP_TypeDeVentilation = Byte(type);
        F_CUMSAL* cumul = CSAL_X_Free_Cum_sal(cumuls, cumulDesHeures);
        if (!cumul)
            return false;
        if (type != enPourcentage) {
            cumul->VB_.ElementCum = Operand::ofValue(heures);
            cumul->VB_.ElementCum.flags = 0;
        }
        reparti = cumul->VB_.ElementCum.value();
        if (!CSAL_X_Ecr_Cum_Sal(cumuls, *cumul))
            return false;
    } else {
        auto* cumul = CSAL_X_Free_Cum2_Sal<F_CUMPLANANALYTIQUESAL>(
            cumuls, NumeroCumul::PremierPlan + premiere.AXE_Code);
        if (!cumul)
            return false;
        if (type != enPourcentage)
            cumul->PL_Cumul_.TotalDesHeures = heures;
        cumul->PL_Cumul_.TypeDeRepartition = Byte(type);
        reparti = cumul->PL_Cumul_.TotalDesHeures;
        if (!CSAL_X_Ecr_Cum2_Sal(cumuls, *cumul))
            return false;
    }
    if (type == enPourcentage) {
        for (F_VAN& part : parts)
            part.VA_Valeur = ArrondiDecimales(2, part.VA_Pourcentage * reparti / 100);
    }
    return bool(saveSalarie(files, LireSal::Fiche | LireSal::Cumuls));
}

bool estDUnSalarie(int genre)
{
    using namespace GenreVentilation;
    return genre == Salarie || genre == RubriqueDuSalarie || genre == CumulDuSalarie;
}

} // namespace

int VentilationsLues::part(const FicheLue& ligne)
{
    F_VAN& part = ligne.lue<F_VAN>();
    const bool parPlans =
        part.AXE_Code != 0 && (part.VA_Ventilation == GenreVentilation::RubriqueDuSalarie ||
                               part.VA_Ventilation == GenreVentilation::CumulDuSalarie);
    TBaseF& files = ligne.owner.files();
    if (part.VA_Ventilation == GenreVentilation::Affectation) {
        if (const int refus = prendAffectation(ligne.owner, part))
            return refus;
    }
    if (part.AXE_Code != 0 && aUnPlan(part)) {
        const auto plans = files.add<F_PLAN>();
        if (!CherchePlan(plans, part.AXE_Code))
            return PlanInconnu;
        if (!planConvient(plans, part.VA_Ventilation, part.RU_Rubrique))
            return PlanDAutreChose;
    }
    part.VA_CptAnalytique = parPlans ? compteDeLAxe(files, part.AXE_Code, part.VA_CptAnalytique)
                                     : sectionDuPlan(files, part.AXE_Code, part.VA_CptAnalytique);
    if (part.VA_CptAnalytique.isBlank())
        return SectionInconnue;
    if (part.VA_Ventilation == GenreVentilation::Compte) {
        const auto comptes = files.add<F_CPG>();
        PrepareCleCompte(comptes, part.VA_CptGeneraux);
        if (!found(SCHERCHER(comptes, 1)) || !(comptes->ZR_CG_Caracteristique & CompteAAnalytique))
            return SansVentilation;
    }
    if (part.VA_Ventilation == GenreVentilation::RubriqueDuSalarie) {
        if (const int refus = checkRubriqueDuSalarie(ligne.owner, part))
            return refus;
    }
    const int type = part.VA_TypeVentilation;
    if (type > dernierType)
        return TypeDeVentilation;
    if ((type == enPourcentage ? part.VA_Pourcentage : part.VA_Valeur) <= 0)
        return PartNulle;
    (type == enPourcentage ? part.VA_Valeur : part.VA_Pourcentage) = 0;

    Parts& entite = entites_[{part.VA_Ventilation, part.VA_CptGeneraux.text(), part.RU_Rubrique,
                              part.AXE_Code}];
    if (entite.parts.empty()) {
        const std::vector<F_VAN> stockees = partsStockees(part);
        if (!ligne.options.remplaceVentilations && !stockees.empty() &&
            stockees.front().VA_TypeVentilation != type)
            return TypeDeVentilation;
    } else if (entite.parts.front().VA_TypeVentilation != type) {
        return TypeDeVentilation;
    }
    entite.lignes.push_back(ligne.rang);
    entite.parts.push_back(part);
    return 0;
}

void VentilationsLues::noteRefus(const F_VAN& part, bool genreConnu)
{
    refusees_.emplace_back(part, genreConnu);
}

// When nobody has a breakdown under the code of a refused part, that code is what was mistyped: the
// part may be missing from any of its kind.
void VentilationsLues::marqueRefusees()
{
    for (const auto& refus : refusees_) {
        const F_VAN& refusee = refus.first;
        const auto sameKind = [&](const F_VAN& part) {
            return !refus.second || part.VA_Ventilation == refusee.VA_Ventilation;
        };
        const auto sameOwner = [&](const F_VAN& part) {
            return sameKind(part) && part.VA_CptGeneraux == refusee.VA_CptGeneraux &&
                   part.RU_Rubrique == refusee.RU_Rubrique;
        };
        bool known = false;
        for (const auto& [cle, entite] : entites_)
            known = known || sameOwner(entite.parts.front());
        for (const F_VAN& part : records(openFile<F_VAN>(), 1))
            known = known || sameOwner(part);
        for (auto& [cle, entite] : entites_)
            entite.refusee |=
                known ? sameOwner(entite.parts.front()) : sameKind(entite.parts.front());
    }
}

bool VentilationsLues::write(FileOwner& owner, JournalImportation& journal, bool remplace)
{
    constexpr double tout = 100;
    constexpr double tolerance = 0.005;
    const bool ordonne = ParametrePresent(u"/ORDREANA", Qt::CaseInsensitive);
    const auto fichier = owner.files().add<F_VAN>();
    std::erase_if(entites_, [](const auto& each) { return each.second.parts.empty(); });
    if (remplace)
        marqueRefusees();
    for (auto& [cle, entite] : entites_) {
        const std::vector<F_VAN> stockees = partsStockees(entite.parts.front());
        const int genre = std::get<0>(cle);
        journal.cle = {std::get<1>(cle).trimmed(), estDUnSalarie(genre)};
        if (remplace && entite.refusee && !stockees.empty()) {
            for (const int ligne : entite.lignes) {
                journal.ligne = ligne;
                journal.refuse(texteErreur(PartsConservees));
                --journal.crees;
            }
            continue;
        }
        std::vector<F_VAN> parts = remplace ? std::vector<F_VAN>() : stockees;
        for (std::size_t i = 0; i < entite.parts.size(); ++i) {
            const F_VAN& lue = entite.parts[i];
            const auto connue = std::ranges::find(parts, lue.VA_CptAnalytique, //
                                                  &F_VAN::VA_CptAnalytique);
            if (connue == parts.end()) {
                parts.push_back(lue);
                continue;
            }
            if (connue->NoEnreg != 0 && lue.VA_Valeur != 0) {
                journal.ligne = entite.lignes[i];
                journal.note(LigneImportation::Avertissement, texteErreur(HeuresAjoutees));
            }
            connue->VA_Pourcentage = lue.VA_Pourcentage;
            connue->VA_Valeur += lue.VA_Valeur;
        }
        if (parts.front().VA_TypeVentilation != enPourcentage)
            computePourcentages(parts);
        if (genre == GenreVentilation::Salarie && !carryToSalarie(owner, parts))
            return false;

        for (const F_VAN& ancienne : stockees) {
            *fichier = ancienne;
            if (!written(SDETRUIRE(fichier)))
                return false;
        }
        int ordre = 0;
        for (const F_VAN& part : parts) {
            *fichier = part;
            fichier->NoEnreg = 0;
            fichier->VA_NoOrdre = ordonne ? ++ordre : int(part.VA_NoOrdre);
            if (!written(SCREER(fichier)))
                return false;
        }
        const double somme = total(parts, &F_VAN::VA_Pourcentage);
        if (std::abs(somme - tout) > tolerance) {
            journal.ligne = entite.lignes.front();
            journal.note(LigneImportation::Avertissement,
                         texteErreur(PartsIncompletes).arg(titreDe(parts.front())).arg(somme));
        }
    }
    return true;
}

} // namespace ravo
