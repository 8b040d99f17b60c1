#include "core/payroll/calculation/salary_arrears.h"

#include "core/payroll/calculation/days_taken_back.h"
#include "core/payroll/calculation/monthly_items_back.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/events/changed_contract.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

CalculDuRappel& calculDuRappel()
{
    static CalculDuRappel calcul;
    return calcul;
}

PartsDuRappel& PartsDuRappel::add(const PartsDuRappel& autres, int sign)
{
    for (std::size_t rang = 0; rang < valeurs.size(); ++rang)
        valeurs[rang] += sign * autres.valeurs[rang];
    return *this;
}

namespace {

bool isAsked = false;

} // namespace

SansRappel::SansRappel() : asked_(isAsked, true) {}

std::optional<RappelDeSalaire> rappelDuContratRevu(ContexteEvaluation& contexte)
{
    const DayNumber depuis = contexte.fiche->FP_SalaireRevuDepuis;
    if (depuis == 0 || isAsked || !calculDuRappel())
        return std::nullopt;
    const bool aLHeure = contratDuJour(contexte, depuis).salaire == 0;
    return calculDuRappel()(*contexte.salarie, depuis, aLHeure, {});
}

namespace {

// The price of his leave follows it. Answers what was there.
std::map<int, Operand> reprendLeContratPaye(ContexteEvaluation& contexte)
{
    const ContratDuJour paye = contratPaye(contexte, contexte.fiche->FP_Societe_.DateDepart);
    std::map<int, Operand> connu;
    for (const auto& [numero, valeur] : {std::pair(int(Cumul::SalaireMensuel), paye.salaire),
                                         {int(Cumul::SalaireHoraire), paye.tauxHoraire},
                                         {int(Cumul::HoraireContrat), paye.heures}}) {
        F_CUMSAL* cumul = cumulAModifier(contexte, numero);
        if (!cumul || cumul->VB_.ElementCum.isCode() || cumul->VB_.ElementCum.value() == 0 ||
            valeur == 0)
            continue;
        connu[numero] = cumul->VB_.ElementCum;
        cumul->VB_.ElementCum.setValue(valeur);
        CSAL_X_Ecr_Cum_Sal(*contexte.cumuls, *cumul);
    }
    return connu;
}

// Those of earlier payslips since his departure that had arrears, and none of these lines of their
// own: the arrears hold what these have of them.
double rappelsSans(ContexteEvaluation& contexte, std::initializer_list<int> lignes)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie,
                     {addDays(depart, 1), addDays(DonneDebutDeMois(contexte.finPeriode), -1)});
    const auto paidBy = [](const BulletinPaye& bulletin, int code) {
        const LignePayee* ligne = bulletin.ligne(code);
        return ligne ? ligne->valeurs[std::size_t(Element::MontantSalarial)] : 0;
    };
    double rappels = 0;
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        if (bulletin.affectation.HA_DebutPaiement > depart &&
            std::ranges::all_of(lignes, [&](int code) { return paidBy(bulletin, code) == 0; }))
            rappels += paidBy(bulletin, Rubrique::RappelDeSalaire);
    }
    return rappels;
}

// His leave keeps the price that it was paid for, or each further payslip would pay the raise
// again.
bool aEuSonRappel(ContexteEvaluation& contexte)
{
    return rappelsSans(contexte, {Rubrique::ComplementDesConges}) != 0;
}

bool estRevu(const ContexteEvaluation& contexte)
{
    return contexte.fiche->FP_SalaireRevuDepuis != 0;
}

} // namespace

std::optional<RappelEcarte> ecarteLeRappelDUnParti(ContexteEvaluation& contexte)
{
    constexpr double nearly = 0.05; // without theirs they would be a tenth less
    const F_RUB* rubrique = contexte.donnees->rubrique(Rubrique::RappelDeSalaire);
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    const Operand saisi = ligne.operande(Element::MontantSalarial);
    if (estRevu(contexte) && saisi.value() != 0) {
        const std::optional<RappelDeSalaire> rappel = rappelDuContratRevu(contexte);
        if (!rappel || std::abs(rappel->brut - saisi.value()) > nearly * std::abs(rappel->brut))
            return std::nullopt;
        ligne.operande(Element::MontantSalarial) = Operand::ofValue(0, saisi.flags);
        ligne.store();
    }
    return RappelEcarte{saisi, reprendLeContratPaye(contexte)};
}

void remetLeRappelDUnParti(ContexteEvaluation& contexte, const RappelEcarte& ecarte)
{
    for (const auto& [numero, valeur] : ecarte.contrat) {
        F_CUMSAL* cumul = cumulAModifier(contexte, numero);
        cumul->VB_.ElementCum = valeur;
        CSAL_X_Ecr_Cum_Sal(*contexte.cumuls, *cumul);
    }
    for (const int code : {Rubrique::ComplementDesConges, Rubrique::FinDeContrat}) {
        const F_RUB* rubrique = contexte.donnees->rubrique(code);
        if (!rubrique)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (!ligne.estActive() || ligne.operande(Element::MontantSalarial).isEntered())
            continue;
        ligne.operande(Element::MontantSalarial) =
            operandeRepris(ligne.valeur(Element::MontantSalarial));
        ligne.store();
    }
    const LigneBulletin ligne(*contexte.bulletin,
                              *contexte.donnees->rubrique(Rubrique::RappelDeSalaire));
    ligne.operande(Element::MontantSalarial) = ecarte.rappel;
    ligne.store();
}

bool paieLeRappelDUnParti(ContexteEvaluation& contexte)
{
    if (isAsked || !suitSonDepart(contexte))
        return false;
    const F_RUB* rubrique = contexte.donnees->rubrique(Rubrique::RappelDeSalaire);
    if (!rubrique)
        return false;
    if (!estRevu(contexte))
        return aEuSonRappel(contexte);
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    return ligne.estActive() && ligne.operande(Element::MontantSalarial).isTyped();
}

double rappelsDejaMajores(ContexteEvaluation& contexte)
{
    return suitSonDepart(contexte)
               ? rappelsSans(contexte, {Rubrique::ComplementDesConges, Rubrique::FinDeContrat})
               : 0;
}

double partDuRappel(ContexteEvaluation& contexte, int rang)
{
    const F_RUB* rubrique = contexte.fiche->FP_SalaireRevuDepuis == 0 || isAsked
                                ? nullptr
                                : contexte.donnees->rubrique(Rubrique::RappelDeSalaire);
    if (!rubrique)
        return 0;
    std::optional<RappelDeSalaire> rappel;
    const auto kept = [&](const char* key, const auto& valeur) {
        return contexte.donnees->cache.value(key, [&] {
            if (!rappel)
                rappel = rappelDuContratRevu(contexte).value_or(RappelDeSalaire());
            return std::optional<double>(valeur(*rappel));
        });
    };
    const double owed = kept("RAPPEL", [](const RappelDeSalaire& r) { return r.brut; });
    constexpr std::array keys{"RAPPEL_0", "RAPPEL_1", "RAPPEL_2", "RAPPEL_3", "RAPPEL_4"};
    std::array<double, keys.size()> parts;
    for (std::size_t part = 0; part < parts.size(); ++part)
        parts[part] =
            kept(keys[part], [=](const RappelDeSalaire& r) { return r.parts.valeurs[part]; });
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    const bool isPaid = ligne && ligne.valeur(Element::MontantSalarial) != 0;
    return isPaid || owed == 0 ? parts[std::clamp(rang, 0, int(parts.size()) - 1)] : 0;
}

} // namespace ravo
