#include "toolkit/common/field_rules.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/identifiers.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/pay_state.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "toolkit/common/refusals.h"

namespace ravo {

bool proposeCleSecu(const QString& numero, QString& cle)
{
    constexpr int cleFausse = 141;
    if (!cle.isEmpty() && MAIN_AfficheMessage(Boite::Confirmation, cleFausse) != Reponse::Oui)
        return false;
    PRG_X_CalculeCleNIR(numero, cle);
    return true;
}

bool dateInOrder(const std::optional<DateHorsOrdre>& faute)
{
    if (faute)
        MAIN_AfficheMessage(Boite::Information, faute->sens, FormateDate(faute->borne));
    return !faute;
}

bool dateInOrder(DayNumber date, DayNumber earliest, DayNumber latest)
{
    return dateInOrder(checkOrdreDate(date, earliest, latest));
}

Answer validateDateDeBulletin(FieldCall& call, const DatesDeBulletin& dates)
{
    if (!call.changed())
        return Answer::Yes;
    const DayNumber day = typedDate(call);
    if (day == 0)
        return refuseAvec(call, programText(u"TPSDAT"));
    if (call.field.donnee == ValueRef(dates.dateDePaie))
        return acceptDateDePaie(day) ? Answer::YesRedisplay : Answer::No;

    const bool isStart = call.field.donnee == ValueRef(dates.debut);
    const DayNumber chosen = !isStart                ? day
                             : dates.finChoisie != 0 ? dates.finChoisie.get()
                                                     : dates.fin.get();
    const DayNumber end = isStart ? std::max(day, chosen) : day;
    if (!isStart && day < dates.debut)
        return refuseAvec(call, programText(u"TPSFIN"));
    if (end != dates.fin && !acceptFinDePaie(end))
        return Answer::No;
    dates.finChoisie = end != chosen ? chosen : DayNumber(0);
    if (isStart)
        dates.fin = end;
    return Answer::YesRedisplay;
}

Answer checkCode(const FieldCall& call, const std::function<bool()>& exists)
{
    const bool empty =
        call.value.isText() ? call.value.text().trimmed().isEmpty() : call.value.number() == 0;
    if (!call.changed() || empty || exists())
        return redisplayIfChanged(call);
    MAIN_AfficheMessage(Boite::Information, MessageStandard::CodeInconnu);
    return Answer::No;
}

QString codeNationalite(const F_RENSSAL& fiche)
{
    return fiche.FP_.Nation != 0 ? QString::number(fiche.FP_.Nation).rightJustified(3) : QString();
}

std::optional<QString> titreDuModele(int numero)
{
    const auto modeles = openFile<F_BMOD>();
    PrepareCleBulletinModele(modeles, numero);
    return found(SCHERCHER(modeles, 1)) ? std::optional(modeles->BM_Intitule.text()) : std::nullopt;
}

std::optional<QString> nomDuSalarie(const QString& matricule)
{
    const auto salaries = openFile<F_SAL>();
    if (matricule.trimmed().isEmpty() || !found(ChercheSalarie(salaries, matricule)) ||
        isReservedCode(*salaries))
        return std::nullopt;
    return salaries->SA_Nom.text() + ' ' + salaries->SA_Prenom.text();
}

} // namespace ravo
