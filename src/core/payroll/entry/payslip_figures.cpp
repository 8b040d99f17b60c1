#include "core/payroll/entry/payslip_figures.h"

#include "core/database/transaction.h"
#include "core/database/write_turn.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/payroll/constants/payroll_data.h"

namespace ravo {

ChiffresDuBulletin::ChiffresDuBulletin(BulletinEnSaisie& bulletin, std::function<bool()> verrouille)
    : bulletin_(bulletin), verrouille_(std::move(verrouille))
{
}

ChiffresDuBulletin::Etat ChiffresDuBulletin::etat()
{
    if (bulletin_.aJour())
        return Etat::Calcules;
    if (!verrouille_())
        return Etat::Perimes;
    if (versionEssayee_ != bulletin_.version()) {
        versionEssayee_ = bulletin_.version();
        essaiReussi_ = calculeUnEssai();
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
    const bool pending = etat() == Etat::Perimes && saisi.isEntered() && !saisi.isCode();
    return pending ? saisi.value() : ligne.valeur(element).get();
}

F_CUMSAL ChiffresDuBulletin::cumul(int numero)
{
    const F_CUMSAL* own = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(source()), numero);
    return own ? *own : F_CUMSAL();
}

bool ChiffresDuBulletin::calculeUnEssai()
{
    bulletin_.copieDans(essai_);
    const BSEL_D_ChargeConstantesLocales plan(essai_);
    if (essai_.files().add<F_SAL>()->SA_MiseEnSommeil || donneesDePaie(essai_)->poseDesQuestions())
        return false;

    // Absences count only once they are written and valued; none of it is ever committed.
    const WithoutWaiting atOnce;
    Transaction undone;
    if (undone.failed())
        return false;
    for (TTabABS* table : {&bulletin_.absences, &bulletin_.absencesPrevues}) {
        if (!table->TABABS_EnregistreAbsences() || !table->valorise(essai_))
            return false;
    }
    ContexteLot silent;
    DemandeCalcul demande = bulletin_.demandeDeCalcul();
    demande.lot = &silent;
    return !SUPERCAL_CalculeBulletinSalarie(essai_, demande).ecritureRefusee && !undone.failed();
}

} // namespace ravo
