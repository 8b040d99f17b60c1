#include "features/payments/accounting/analytic_shares.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_HVAN.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/tables/breakdown_kinds.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/constants/constant_files.h"
#include "core/payroll/employees/criteria.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

constexpr int decimalesDesParts = 5;
constexpr int decimalesDeLaLigne = 3;

bool isClosed(const PaieDuBulletin& paie)
{
    return paie.bulletin.HA_Date != DateSansFin;
}

bool isNone(double montant)
{
    return ArrondiDecimales(6, montant) == 0;
}

} // namespace

double QuotePart::part(double taux)
{
    constexpr double tolerance = 0.0009;
    const int decimales = parametresPaie().PP_NbDecimales_Montant;
    taux = ArrondiDecimales(decimales_, taux);
    taux_ = ArrondiDecimales(decimales_, taux_ + taux);
    double share = ArrondiDecimales(decimales, montant_ * taux / 100);
    const double distributed = ArrondiDecimales(decimales, reparti_ + share);
    const bool complete = taux_ >= 100 || std::abs(taux_ - 100) < tolerance;
    if (complete || std::abs(distributed) > std::abs(ArrondiDecimales(decimales, montant_)))
        share = ArrondiDecimales(decimales, montant_ - reparti_);
    reparti_ = ArrondiDecimales(decimales, reparti_ + share);
    return share;
}

VentilationDeLaPaie::VentilationDeLaPaie()
{
    for (const F_AXE& axe : records(owner_.files().add<F_AXE>(), 1))
        axes_[axe.AXE_Code] = axe;
    for (const F_PLAN& plan : records(owner_.files().add<F_PLAN>(), 1))
        plans_[plan.PLAN_Code] = plan;
}

void VentilationDeLaPaie::salarie(const F_SAL& salarie)
{
    salarie_ = salarie;
    own_.clear();
}

const F_AXE* VentilationDeLaPaie::axis(int axe)
{
    const auto found = axes_.find(axe);
    return found == axes_.end() ? nullptr : &found->second;
}

const F_PLAN* VentilationDeLaPaie::plan(int code)
{
    const auto found = plans_.find(code);
    return found == plans_.end() ? nullptr : &found->second;
}

std::vector<std::pair<PartAnalytique, double>>
VentilationDeLaPaie::distribute(const LigneEcriture& ligne, const PaieDuBulletin& paie, int axe,
                                double montant)
{
    const bool own = axe == 0 && ligne.selection.SE_Ventilation == ModeVentilation::Fixe;
    std::vector<PartAnalytique> parts = partsOf(ligne, paie, axe);
    // A key that comes to nothing shares nothing out.
    const bool byKey = axe == 0 && ligne.selection.SE_Ventilation >= ModeVentilation::PremiereCle;
    if (!own && !byKey)
        noteParts(ligne, paie, axe, montant, !parts.empty());
    if (parts.empty() && !own && !byKey)
        parts.push_back({parametresPaie().PP_AnalytiqueAttente, 100});
    QuotePart quotePart(montant, own ? decimalesDeLaLigne : decimalesDesParts);
    std::vector<std::pair<PartAnalytique, double>> shares;
    for (const PartAnalytique& part : parts)
        shares.emplace_back(part, quotePart.part(part.taux));
    return shares;
}

// Of an axis, the first plan that has no share for him is the one to fill in.
void VentilationDeLaPaie::noteParts(const LigneEcriture& ligne, const PaieDuBulletin& paie, int axe,
                                    double montant, bool avecParts)
{
    const auto note = [&](int genre, int plan) {
        const QString code = codeOf(genre, paie);
        const bool some = !parts(genre, code, 0, plan, paie).empty();
        if (some)
            genresVentiles_.insert(genre);
        else if (!avecParts)
            enAttente_[{genre, code}][axe] += ligne.ecriture.EG_Sens ? -montant : montant;
        return some;
    };
    if (axe == 0) {
        note(ligne.selection.SE_Ventilation, 0);
        return;
    }
    const F_AXE* own = axis(axe);
    for (int rank = 0; own && rank < std::min<int>(own->AXE_NombreDePlans, own->AXE_Plans.size());
         ++rank) {
        const F_PLAN* each = plan(own->AXE_Plans[rank]);
        if (each && each->PLAN_Critere < CriterePlan::Affectation &&
            !note(genresDesCriteres[each->PLAN_Critere], each->PLAN_Code))
            return;
    }
}

QStringList VentilationDeLaPaie::sansParts()
{
    QStringList noms;
    const auto unites = owner_.files().add<F_ORG>();
    const auto site = owner_.files().add<F_ETA>();
    for (const auto& [groupe, montants] : enAttente_) {
        const auto& [genre, code] = groupe;
        const double montant =
            ArrondiDecimales(parametresPaie().PP_NbDecimales_Montant, montants.begin()->second);
        if (!genresVentiles_.contains(genre) || montant == 0)
            continue;
        QString nom = code.trimmed();
        if (nom.isEmpty()) // who has no department, or no other unit
            nom = programText(QString("CPTSN%1").arg(genre));
        else if (genre == GenreVentilation::Etablissement && ChercheEtablissement(site, code))
            nom += ' ' + site->ET_Intitule.text();
        else if (genre < GenreVentilation::Etablissement &&
                 UTILGA_ChercheTable(unites, genre - 1, code))
            nom += ' ' + unites->OR_Intitule.text();
        noms << QString("%1 (%2 €)").arg(nom.trimmed(), formatAmount(montant));
    }
    return noms;
}

std::vector<PartAnalytique> VentilationDeLaPaie::partsOf(const LigneEcriture& ligne,
                                                         const PaieDuBulletin& paie, int axe)
{
    const int mode = ligne.selection.SE_Ventilation;
    std::vector<PartAnalytique> shares;
    if (mode >= ModeVentilation::PremiereCle)
        shares = byKey(ligne, paie, axe);
    if (axe != 0) {
        if (const F_AXE* own = axis(axe); own && shares.empty()) {
            Montants montants;
            compose(*own, 0, 0, {}, 100, paie, false, montants);
            for (const auto& [compte, taux] : montants)
                shares.push_back({compte, taux});
        }
    } else if (mode == ModeVentilation::Fixe) {
        for (const F_ANA& part : ligne.analytiques)
            shares.push_back({part.CA_Compte, part.ZR_EA_TauxMontant, part.ZR_EA_NoOrdre});
    } else if (mode < ModeVentilation::PremiereCle) {
        for (const Part& part : parts(mode, codeOf(mode, paie), 0, 0, paie))
            shares.push_back(part.part);
    }
    return shares;
}

// --- The stored shares

const std::vector<VentilationDeLaPaie::Part>& VentilationDeLaPaie::read(Groupe groupe, bool closed)
{
    const int genre = groupe.first;
    auto& cache = genre == GenreVentilation::Salarie || genre >= GenreVentilation::RubriqueDuSalarie
                      ? own_
                      : shared_;
    const auto [place, isNew] = cache.try_emplace({groupe, closed});
    if (!isNew)
        return place->second;
    const auto load = [&]<typename R>(const File<R>& file) {
        SVIDER(file);
        file->VA_Ventilation = Byte(genre);
        file->VA_CptGeneraux = groupe.second;
        for (const R& each : recordsOf(file, 1, &R::VA_Ventilation)) {
            if (each.VA_CptGeneraux.text() != groupe.second)
                break;
            Part& part = place->second.emplace_back(
                Part{.part = {each.VA_CptAnalytique, each.VA_Pourcentage, each.VA_NoOrdre},
                     .plan = each.AXE_Code,
                     .element = each.RU_Rubrique,
                     .type = each.VA_TypeVentilation,
                     .valeur = each.VA_Valeur});
            if constexpr (std::same_as<R, F_HVAN>) {
                part.date = each.KE_DateEffet;
                part.typeBulletin = each.HV_TypeBulletin;
            }
        }
    };
    if (closed)
        load(owner_.files().add<F_HVAN>());
    else
        load(owner_.files().add<F_VAN>());
    return place->second;
}

std::vector<VentilationDeLaPaie::Part> VentilationDeLaPaie::parts(int genre, const QString& code,
                                                                  int element, int plan,
                                                                  const PaieDuBulletin& paie)
{
    // Those of everybody's items have no history.
    const bool closed =
        isClosed(paie) && genre != GenreVentilation::Rubrique && genre != GenreVentilation::Cumul;
    std::vector<Part> wanted;
    std::ranges::copy_if(
        read({genre, code}, closed), std::back_inserter(wanted), [&](const Part& part) {
            return part.element == element && part.plan == plan &&
                   (!closed || (part.date == paie.bulletin.HA_Date &&
                                part.typeBulletin == paie.bulletin.HA_TypeDuBulletin));
        });
    return wanted;
}

QString VentilationDeLaPaie::codeOf(int genre, const PaieDuBulletin& paie) const
{
    const F_HAFF& place = paie.bulletin;
    switch (genre) {
    case GenreCritere::Departement:
        return place.OR_Departement;
    case GenreCritere::Service:
        return place.OR_Service;
    case GenreCritere::Unite:
        return place.OR_Unite;
    case GenreCritere::Categorie:
        return place.OR_Categorie;
    case GenreCritere::Etablissement:
        return place.ET_Etablissement;
    default:
        return salarie_.SA_Matricule;
    }
}

// --- The plans of an axis

void VentilationDeLaPaie::compose(const F_AXE& axe, int rank, int position, const QString& compte,
                                  double montant, const PaieDuBulletin& paie, bool selonLeSalarie,
                                  Montants& montants)
{
    if (rank >= std::min<int>(axe.AXE_NombreDePlans, axe.AXE_Plans.size())) {
        if (rank > 0)
            montants[compte] += montant;
        return;
    }
    const F_PLAN* own = plan(axe.AXE_Plans[rank]);
    if (!own)
        return;
    const int length = own->PLAN_Format_.Longueur;
    if (position < compte.size() && compte[position] != u'?')
        return compose(axe, rank + 1, position + length, compte, montant, paie, selonLeSalarie,
                       montants);
    const int critere = own->PLAN_Critere;
    const int genre = critere < CriterePlan::Affectation ? genresDesCriteres[critere]
                      : selonLeSalarie && critere <= CriterePlan::Nature ? GenreVentilation::Salarie
                                                                         : 0;
    if (genre == 0)
        return;
    for (const Part& part : parts(genre, codeOf(genre, paie), 0, own->PLAN_Code, paie)) {
        QString next = compte.leftJustified(position);
        next.replace(position, length, part.part.compte.leftJustified(length));
        compose(axe, rank + 1, position + length, next, montant * part.part.taux / 100, paie,
                selonLeSalarie, montants);
    }
}

// --- The key of a line

double VentilationDeLaPaie::valueOf(const F_MOD& cle, const PaieDuBulletin& paie, int axe)
{
    const QString code = cle.MO_CodeElement.text().trimmed();
    if (cle.MO_TypeElement == ElementComptable::CleConstante) {
        const auto constantes = owner_.files().add<F_CST>();
        BSEL_D_PoseCleConstante(*constantes, code, 0);
        const auto cumul = found(SCHERCHER(constantes, 1))
                               ? paie.cumuls.find(constantes->CT_Operande1)
                               : paie.cumuls.end();
        return cumul == paie.cumuls.end() ? 0 : cumul->second;
    }
    const int numero = code.toInt();
    int kind = cle.MO_Ajout;
    for (const Part& part :
         parts(GenreVentilation::RubriqueDuSalarie, salarie_.SA_Matricule, numero, axe, paie)) {
        if (part.type != 0)
            kind = part.type;
    }
    constexpr std::array elements{Element::MontantSalarial, Element::Nombre, Element::Base,
                                  Element::MontantSalarial, Element::MontantPatronal};
    if (std::size_t(kind) >= elements.size())
        return 0;
    const auto [item, isNew] = items_.try_emplace(numero);
    if (isNew) {
        const auto rubriques = owner_.files().add<F_RUB>();
        PrepareCleRubrique(*rubriques, numero);
        if (found(SCHERCHER(rubriques, 2)))
            item->second = *rubriques;
    }
    return paie.rubriques.valeur(numero, int(elements[kind])) *
           (item->second.RU_gain == 1 ? 1 : -1);
}

std::vector<PartAnalytique> VentilationDeLaPaie::byKey(const LigneEcriture& ligne,
                                                       const PaieDuBulletin& paie, int axe)
{
    std::vector<std::pair<const F_MOD*, double>> values;
    double total = 0;
    for (const F_MOD& cle : ligne.cle()) {
        values.emplace_back(&cle, valueOf(cle, paie, axe));
        total += values.back().second;
    }
    if (isNone(total))
        return {};
    Montants montants;
    for (const auto& [cle, valeur] : values)
        shareElement(*cle, valeur, ligne, paie, axe, montants);
    std::vector<PartAnalytique> shares;
    for (const auto& [compte, montant] : montants) {
        if (!isNone(montant))
            shares.push_back({compte, montant / total * 100});
    }
    return shares;
}

// First the employee's own shares of that item or cumul; then the rest goes by the plans of the
// axis or, on the main one, by everybody's shares and at last by his place. What nothing shares out
// goes to the waiting account.
void VentilationDeLaPaie::shareElement(const F_MOD& cle, double valeur, const LigneEcriture& ligne,
                                       const PaieDuBulletin& paie, int axe, Montants& montants)
{
    const bool constante = cle.MO_TypeElement == ElementComptable::CleConstante;
    int element = cle.MO_CodeElement.text().toInt();
    if (constante) {
        const auto constantes = owner_.files().add<F_CST>();
        BSEL_D_PoseCleConstante(*constantes, cle.MO_CodeElement.text(), 0);
        element = found(SCHERCHER(constantes, 1)) ? constantes->CT_Operande1.get() : 0;
    }
    const F_AXE* own = axis(axe);
    const double sign = valeur < 0 ? -1 : 1;
    double rest = valeur;
    const auto place = [&](const QString& compte, double montant) {
        Montants composed;
        if (axe == 0)
            composed[compte] = montant;
        else if (own)
            compose(*own, 0, 0, compte, montant, paie, true, composed);
        if (composed.empty())
            composed[parametresPaie().PP_AnalytiqueAttente] = montant;
        for (const auto& [section, part] : composed)
            montants[section] += part;
    };
    const auto take = [&](const std::vector<Part>& shares) {
        const double whole = rest;
        for (const Part& part : shares) {
            const double share = part.type != 0 ? part.valeur * sign : whole * part.part.taux / 100;
            rest -= share;
            place(part.part.compte, share);
        }
    };
    take(parts(constante ? GenreVentilation::CumulDuSalarie : GenreVentilation::RubriqueDuSalarie,
               salarie_.SA_Matricule, element, axe, paie));
    // Shares in hours may come to more than he worked: the others then get nothing, not less.
    if (isNone(rest) || rest * valeur < 0)
        return;
    if (axe != 0)
        return place({}, rest);
    take(parts(constante ? GenreVentilation::Cumul : GenreVentilation::Rubrique, {}, element, 0,
               paie));
    const int genre = ligne.selection.SE_Ventilation - GenreVentilation::Salarie;
    if (!isNone(rest))
        take(parts(genre, codeOf(genre, paie), 0, 0, paie));
    if (!isNone(rest) && rest * valeur > 0)
        montants[parametresPaie().PP_AnalytiqueAttente] += rest;
}

} // namespace ravo
