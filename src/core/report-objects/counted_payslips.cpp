#include "core/report-objects/counted_payslips.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/employees/criteria.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/selection/generator_evaluation.h"
#include "core/payroll/selection/processing_context.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

namespace ravo {

DemandeCumul askRapport(const Periode& periode)
{
    const DayNumber monthEnd = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    return {.periode = periode,
            .sansBulletinEnCours =
                isBefore(periode.fin, monthEnd) || isBefore(monthEnd, periode.debut)};
}

namespace {

bool isToCalculate(const F_SAL& salarie)
{
    return parametresPaie().PP_Mois_Ouvert && DonneEtatPaieAffiche(salarie) == EtatPaie::ACalculer;
}

} // namespace

QString nonCalcule(const F_SAL& salarie)
{
    return isToCalculate(salarie) ? programText(u"PRV003").arg(matriculeEtNom(salarie)) : QString();
}

QString nonCalcules(const std::function<bool(const F_SAL&)>& concerne)
{
    constexpr int consulterSalarie = 11702;
    constexpr int mostNames = 2;
    const NiveauxVisibles visible(consulterSalarie);
    QStringList names;
    int count = 0;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (!isToCalculate(salarie) || (concerne && !concerne(salarie)))
            continue;
        ++count;
        if (names.size() < mostNames && visible.contient(salarie.SA_Confidentialite))
            names << matriculeEtNom(salarie);
    }
    if (count == 0)
        return {};
    const int others = count - int(names.size());
    if (names.isEmpty())
        names << QString::number(others);
    else if (others > 0)
        names.back() += programText(others > 1 ? u"PRV004" : u"PRV006").arg(others);
    return programText(u"PRV003").arg(names.join(", "));
}

QString nonCalcules(ContexteTraitement& traitement, int salarie, bool choisis)
{
    const NiveauxVisibles visible(traitement.tri.fonction);
    const auto selection = std::make_unique<SelectionGA>();
    std::optional<EvaluateurGA> conditions;
    if (traitement.avecSelectionGA && !traitement.unique && !choisis &&
        !traitement.nomSelectionGA.isEmpty() && SELGA_Lit(traitement.nomSelectionGA, *selection)) {
        retireConditionsDuBulletin(*selection);
        conditions.emplace(*selection);
    }
    return nonCalcules([&](const F_SAL& candidat) {
        if (traitement.unique)
            return candidat.SA_No_Salarie == salarie;
        return visible.contient(candidat.SA_Confidentialite) &&
               TRIS_SalarieDansCriteres(candidat, traitement.criteres()) &&
               (!choisis || traitement.tri.marques().contains(candidat.NoEnreg)) &&
               (!conditions || conditions->EvalueSelectionGA(candidat));
    });
}

} // namespace ravo
