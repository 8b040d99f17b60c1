#include "core/payroll/employees/fund_slots.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/funds.h"

namespace ravo {

void ChargeRattachementsCaisses(CasesRattachement& cases,
                                std::span<const Int32, nbCasesRattachement> identifiants)
{
    const auto numeros = openFile<F_RATTACHEMENTCAISSE>();
    for (int rang = 0; rang < nbCasesRattachement; ++rang) {
        RattachementCaisse_PoseCleIdentifiant(*numeros, identifiants[rang]);
        const bool exists = identifiants[rang] != 0 && found(SCHERCHER(numeros, 2));
        cases[rang] = exists ? *numeros : F_RATTACHEMENTCAISSE();
    }
}

std::vector<F_RATTACHEMENTCAISSE> rattachementsDuSalarie(const F_RENSSAL& fiche)
{
    CasesRattachement cases;
    ChargeRattachementsCaisses(cases, fiche.FP_IdRattachementCaisse);
    std::vector<F_RATTACHEMENTCAISSE> siens(cases.begin(), cases.end());
    std::erase_if(siens, [](const auto& each) { return each.IdRattachementCaisse == 0; });
    return siens;
}

bool RattachementCaisse_RendIdentifiants(const CasesRattachement& cases,
                                         std::span<Int32, nbCasesRattachement> identifiants)
{
    bool changed = false;
    for (int rang = 0; rang < nbCasesRattachement; ++rang) {
        const int identifiant = cases[rang].IdRattachementCaisse;
        changed = changed || identifiants[rang] != identifiant;
        identifiants[rang] = identifiant;
    }
    return changed;
}

QString designationDuRattachement(const F_RATTACHEMENTCAISSE& rattachement)
{
    const QStringList parts{nomDeLaCaisse(rattachement.KE_Caisse).trimmed(),
                            rattachement.RC_NumRattachement.text().trimmed(),
                            rattachement.RC_Intitule.text().trimmed()};
    return parts.join(' ').trimmed();
}

QString designationsDesRattachements(const F_RENSSAL& fiche)
{
    QStringList designations;
    for (const F_RATTACHEMENTCAISSE& each : rattachementsDuSalarie(fiche))
        designations << designationDuRattachement(each);
    return designations.join(", ");
}

} // namespace ravo
