#include "core/payroll/entry/payslip_figures.h"

#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/payroll/calculation/trial_calculation.h"

namespace ravo {

ChiffresDuBulletin::ChiffresDuBulletin(BulletinEnSaisie& bulletin, std::function<bool()> verrouille)
    : bulletin_(bulletin), verrouille_(std::move(verrouille))
{
}

ChiffresDuBulletin::Etat ChiffresDuBulletin::etat()
{
    if (bulletin_.isUpToDate())
        return Etat::Calcules;
    if (!verrouille_())
        return Etat::Perimes;
    if (versionEssayee_ != bulletin_.version()) {
        versionEssayee_ = bulletin_.version();
        essaiReussi_ = essaie();
    }
    return essaiReussi_ ? Etat::Provisoires : Etat::Perimes;
}

FileOwner& ChiffresDuBulletin::source()
{
    return etat() == Etat::Provisoires ? essai_ : bulletin_;
}

double ChiffresDuBulletin::valeur(const F_RUB& rubrique, Element element)
{
    const LigneBulletin ligne(Get_PBulletinSalarie(source()), rubrique);
    if (!ligne || !ligne.has(element))
        return 0;
    const Operand& saisi = ligne.operande(element);
    const bool pending = etat() == Etat::Perimes && saisi.isTyped();
    return pending ? saisi.value() : ligne.valeur(element).get();
}

F_CUMSAL ChiffresDuBulletin::cumul(int numero)
{
    const F_CUMSAL* own = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(source()), numero);
    return own ? *own : F_CUMSAL();
}

bool ChiffresDuBulletin::essaie()
{
    bulletin_.copyInto(essai_);
    // Absences count only once they are written and valued.
    const auto ecritLesAbsences = [this] {
        return std::ranges::all_of(
            std::array{&bulletin_.absences, &bulletin_.absencesPrevues}, [this](TTabABS* table) {
                return table->TABABS_EnregistreAbsences() && table->valorise(essai_);
            });
    };
    return computeEssai(essai_, ecritLesAbsences);
}

} // namespace ravo
