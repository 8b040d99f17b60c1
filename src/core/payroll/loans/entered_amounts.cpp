#include "core/payroll/loans/entered_amounts.h"

#include "core/database/file_set.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/employees/payments_made.h"
#include "core/payroll/loans/advances.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

constexpr Byte deuxComptes = 2; // _SalChoixPaiement: an advance then goes to the first

// Applies `change` to a cumul of the set, which is added if need be.
template <DictionaryRecord R>
bool changeCumul(TBaseF& set, int numero, const auto& change)
{
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(set);
    R* cumul = CSAL_X_Free_Cum2_Sal<R>(cumuls, numero);
    if (!cumul)
        return false;
    change(*cumul);
    return CSAL_X_Ecr_Cum2_Sal(cumuls, *cumul);
}

bool dejaIntegre(const Acompte& acompte)
{
    return acompte.EtatAcompte == EtatAcompte::Integre || acompte.EtatAcompte == EtatAcompte::Verse;
}

bool isNothing(const Operand& amount)
{
    return !amount.isCode() && amount.value() == 0;
}

// Nothing is asked for, to be paid, or taken back.
bool isEmpty(const Acompte& acompte)
{
    return acompte.EtatAcompte == EtatAcompte::Aucun && isNothing(acompte.ElementAcompte) &&
           isNothing(acompte.ElementAVerser);
}

PieceVersee pieceDe(TBaseF& set, int numero)
{
    return {.salarie = Get_PCumulSalarie(set).key(),
            .acompte = numero - NumeroCumul::PremierAcompte + 1};
}

Operand constantNamedBy(QStringView key)
{
    const QString code = programText(key).trimmed();
    return code.isEmpty() ? Operand() : Operand::ofCode(code);
}

} // namespace

bool sameAmount(const Acompte& a, const Acompte& b)
{
    Operand other = b.ElementAVerser;
    other.flags = a.ElementAVerser.flags;
    return a.ElementAVerser == other;
}

std::optional<Acompte> SAL_L_LitAcompte(TBaseF& set, int numero)
{
    const auto* cumul = CSAL_X_Lire_Cum2_Sal<F_CUM2SAL>(Get_PCumulSalarie(set), numero);
    return cumul ? std::optional(cumul->VC_Cumul_) : std::nullopt;
}

Acompte acompteASaisir(TBaseF& set, int numero)
{
    const F_RENSSAL& fiche = set.file<F_RENSSAL>();
    const Byte compte = fiche.FP_Banque._SalChoixPaiement;
    Acompte nouveau{};
    nouveau.ModeDePaiement = fiche.FP_Salaire_.ModeDePayement;
    nouveau.BanqueSalarie = compte == deuxComptes ? 0 : compte;
    const std::optional<Acompte> stored = SAL_L_LitAcompte(set, numero);
    return stored && !isEmpty(*stored) ? *stored : nouveau;
}

std::optional<double> acompteVerse(TBaseF& set, int numero)
{
    if (const DejaSorti sorti = dejaSorti(*set.owner(), pieceDe(set, numero)); sorti.present())
        return sorti.total();
    const std::optional<Acompte> stored = SAL_L_LitAcompte(set, numero);
    return stored && isOpened(stored->EtatAcompte) ? std::optional(stored->ValeurAVerser.get())
                                                   : std::nullopt;
}

double acompteComptabilise(TBaseF& set, int numero)
{
    return dejaSorti(*set.owner(), pieceDe(set, numero), Voie::Ecriture).total();
}

bool replaceAcompteVerse(TBaseF& set, int numero, const Acompte& saisi)
{
    if (dejaSorti(*set.owner(), pieceDe(set, numero)).present())
        return isNothing(saisi.ElementAVerser);
    const std::optional<Acompte> stored = SAL_L_LitAcompte(set, numero);
    return stored && isOpened(stored->EtatAcompte) && !sameAmount(*stored, saisi);
}

bool oublieAcompteVerse(TBaseF& set, int numero)
{
    const PieceVersee piece = pieceDe(set, numero);
    return oublieSorties(*set.owner(), piece, Voie::Paiement) &&
           oublieSorties(*set.owner(), piece, Voie::Ecriture);
}

bool SAL_L_EcritAcompte(TBaseF& set, int numero, const Acompte& saisi)
{
    return changeCumul<F_CUM2SAL>(set, numero, [&](F_CUM2SAL& cumul) {
        Acompte& acompte = cumul.VC_Cumul_;
        if (!sameAmount(acompte, saisi)) {
            acompte.EtatAcompte = dejaIntegre(acompte) ? EtatAcompte::Integre : EtatAcompte::Aucun;
            acompte.DateDePaiement = 0;
            acompte.ValeurAVerser = 0;
        }
        acompte.ElementAcompte = saisi.ElementAcompte;
        acompte.ElementAVerser = saisi.ElementAVerser;
        acompte.ModeDePaiement = saisi.ModeDePaiement;
        acompte.BanqueSalarie = saisi.BanqueSalarie;
        if (isEmpty(acompte))
            acompte.ModeDePaiement = acompte.BanqueSalarie = 0;
    });
}

bool payAcompte(TBaseF& set, int numero, double montant, DayNumber jour)
{
    const std::optional<Acompte> stored = SAL_L_LitAcompte(set, numero);
    if (stored && isOpened(stored->EtatAcompte))
        return true;
    const std::optional<double> sorti = acompteVerse(set, numero);
    montant = sorti.value_or(montant);
    if (montant == 0)
        return true;
    return changeCumul<F_CUM2SAL>(set, numero, [&](F_CUM2SAL& cumul) {
        Acompte& acompte = cumul.VC_Cumul_;
        if (sorti && !acompte.ElementAVerser.isCode())
            acompte.ElementAVerser = Operand::ofValue(montant, acompte.ElementAVerser.flags);
        acompte.EtatAcompte = dejaIntegre(acompte) ? EtatAcompte::Verse : EtatAcompte::AVerser;
        acompte.ValeurAVerser = montant;
        acompte.DateDePaiement = jour;
    });
}

Participation SAL_L_ChargeDefautsCumul271()
{
    Participation defauts{};
    defauts.ElementPlafond = constantNamedBy(u"VAL006");
    defauts.ElementPlancher = constantNamedBy(u"VAL007");
    defauts.ElementRepartition = constantNamedBy(u"VAL009");
    return defauts;
}

std::optional<Participation> SAL_L_LitCumul271(TBaseF& set)
{
    const auto* cumul =
        CSAL_X_Lire_Cum2_Sal<F_CUMPARTSAL>(Get_PCumulSalarie(set), NumeroCumul::Participation);
    return cumul ? std::optional(cumul->PB_Cumul_) : std::nullopt;
}

bool SAL_L_EcritCumul271(TBaseF& set, const Participation& saisie)
{
    return changeCumul<F_CUMPARTSAL>(set, NumeroCumul::Participation, [&](F_CUMPARTSAL& cumul) {
        const Participation stored = std::exchange(cumul.PB_Cumul_, saisie);
        cumul.PB_Cumul_.SalaireModifie =
            stored.SalaireModifie || stored.ValeurSalaire.get() != saisie.ValeurSalaire.get();
    });
}

bool clearRepartition(TBaseF& set)
{
    return !SAL_L_LitCumul271(set) ||
           changeCumul<F_CUMPARTSAL>(set, NumeroCumul::Participation, [](F_CUMPARTSAL& cumul) {
               cumul.PB_Cumul_.ValeurRepartition = 0;
           });
}

bool paieLaRepartition(const F_RUB& rubrique)
{
    constexpr int epargneSalariale = 26, interessement = 1; // after the participation
    return sensDeclare(rubrique, Declaration::Dadsu, epargneSalariale) != 0 &&
           rubrique.RU_TypeDEpargneSalariale <= interessement;
}

} // namespace ravo
