#include "core/payroll/calculation/item_cumuls.h"

#include "core/datamodel/company/company.h"
#include "core/payroll/calculation/calculation_context.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/runtime/amounts.h"

#include <algorithm>
#include <bit>

namespace ravo {

namespace {

// A run of bits in a pair of the item's sets, which stands for a run of cumuls.
struct CumulBits {
    BitSet<4> F_RUB::*added;
    BitSet<4> F_RUB::*subtracted;
    int firstBit;
    int count;
    int firstCumul;

    bool holds(int cumul) const { return cumul >= firstCumul && cumul < firstCumul + count; }
    int bitOf(int cumul) const { return cumul - firstCumul + firstBit; }
    int sign(const F_RUB& rubrique, int cumul) const
    {
        return (rubrique.*added).test(bitOf(cumul)) - (rubrique.*subtracted).test(bitOf(cumul));
    }
    // Bit n stands for the n-th cumul of the run: an item feeds few of them.
    std::uint32_t fedBy(const F_RUB& rubrique) const
    {
        const std::uint32_t fed = std::bit_cast<std::uint32_t>(rubrique.*added) ^
                                  std::bit_cast<std::uint32_t>(rubrique.*subtracted);
        return fed >> firstBit & ~std::uint32_t(0) >> (32 - count);
    }
};

constexpr std::array<CumulBits, 5> ItemCumuls{{
    {&F_RUB::RU_AAjouter, &F_RUB::RU_ASoustraire, 0, 32, 1},
    {&F_RUB::RU_AjouterAutres, &F_RUB::RU_SoustraireAutres, 0, 16, 33},
    {&F_RUB::RU_AjouterAutres, &F_RUB::RU_SoustraireAutres, 16, 16, 224},
    {&F_RUB::RU_Divers_EnPlus, &F_RUB::RU_Divers_EnMoins, 22, 1, 69},
    {&F_RUB::RU_Crc_EnPlus, &F_RUB::RU_Crc_EnMoins, 18, 1, 70},
}};

constexpr int NoiseDecimals = 6;

const CumulBits* bitsOf(int cumul)
{
    const auto bits = std::ranges::find_if(ItemCumuls, [=](auto& b) { return b.holds(cumul); });
    return bits == ItemCumuls.end() ? nullptr : &*bits;
}

void CALCUL_MetAJourCumul(ContexteCalcul& contexte, int numero, double amount)
{
    if (F_CUMSAL* cumul = cumulAModifier(contexte, numero)) {
        Real& value = cumul->VB_.ValeurCum_.Intermediaire;
        value = ArrondiDecimales(NoiseDecimals, value) + amount;
    }
}

} // namespace

int sensDuCumul(const F_RUB& rubrique, int cumul)
{
    const CumulBits* bits = bitsOf(cumul);
    return bits ? bits->sign(rubrique, cumul) : 0;
}

bool setSensDuCumul(F_RUB& rubrique, int cumul, int sens)
{
    const CumulBits* bits = bitsOf(cumul);
    if (!bits)
        return false;
    (rubrique.*bits->added).set(bits->bitOf(cumul), sens > 0);
    (rubrique.*bits->subtracted).set(bits->bitOf(cumul), sens < 0);
    return true;
}

bool estDansUneAutre(const F_RUB& rubrique)
{
    return rubrique.RU_type == RubriqueBrut && estHorsDesTotaux(rubrique);
}

bool estHorsDesTotaux(const F_RUB& rubrique)
{
    return rubrique.RU_type != RubriqueCotisation && sensDuCumul(rubrique, Cumul::Brut) == 0 &&
           sensDuCumul(rubrique, Cumul::NetAPayer) == 0;
}

int sectionOf(const F_RUB& rubrique)
{
    const bool isOnlyPaid = rubrique.RU_type == RubriqueBrut &&
                            sensDuCumul(rubrique, Cumul::Brut) == 0 &&
                            sensDuCumul(rubrique, Cumul::NetAPayer) != 0;
    return isOnlyPaid ? int(RubriqueNet) : int(rubrique.RU_type);
}

void setDefautsDuType(F_RUB& rubrique)
{
    using namespace Cumul;
    const auto feed = [&](int sign, std::initializer_list<int> cumuls) {
        for (const int cumul : cumuls)
            setSensDuCumul(rubrique, cumul, sign);
    };
    rubrique.RU_gain = rubrique.RU_type != RubriqueCotisation;
    rubrique.RU_AAjouter = rubrique.RU_ASoustraire = {};
    if (rubrique.RU_Formule == FormuleTotal || rubrique.RU_imprimable == Commentaire)
        return;

    if (rubrique.RU_type == RubriqueBrut) {
        feed(1, {NetAPayer, NetImposable, Brut, BrutConges, BrutDeReference, CoutRemuneration,
                 BrutDeclare});
    } else if (rubrique.RU_type == RubriqueNet) {
        feed(1, {NetAPayer});
    } else {
        feed(1, {CotisationsPatronales, CotisationsSalariales, CoutCharges});
        feed(-1, {NetAPayer, NetImposable});
        rubrique.RU_plafond = Operand::ofCode(u"PLAFOND");
        rubrique.RU_plancher = Operand::ofCode(u"PLANCHER");
        rubrique.RU_BaseCotisation = Operand::ofCode(u"BRUT");
        rubrique.RU_PlafondTB = Operand::ofValue(parametresPaie().PP_RapportTB);
        rubrique.RU_PlafondTC = Operand::ofValue(parametresPaie().PP_RapportTC);
    }
}

bool isCumulPatronal(int cumul)
{
    // Bit n stands for cumul n.
    static constexpr std::uint64_t employer = [] {
        std::uint64_t bits = 0;
        for (const int each : {6, 13, 14, 20, 27, 28, 31, 32, 33, 34, 35, 36})
            bits |= std::uint64_t(1) << each;
        return bits;
    }();
    return cumul >= 0 && cumul < 64 && (employer >> cumul & 1);
}

void CALCUL_MetAJourCumulsRubrique(ContexteCalcul& contexte, double salarial, double patronal)
{
    const F_RUB& rubrique = *contexte.rubrique;
    for (const CumulBits& bits : ItemCumuls) {
        for (std::uint32_t fed = bits.fedBy(rubrique); fed != 0; fed &= fed - 1) {
            const int cumul = bits.firstCumul + std::countr_zero(fed);
            const int sign = bits.sign(rubrique, cumul);
            if (!isCumulPatronal(cumul))
                CALCUL_MetAJourCumul(contexte, cumul, sign * salarial);
            else if (rubrique.RU_type == RubriqueCotisation)
                CALCUL_MetAJourCumul(contexte, cumul, sign * patronal);
        }
    }
}

} // namespace ravo
