#include "core/payroll/parameters/model_groups.h"

#include "core/database/company/bases.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/constants/constant_definition.h"

namespace ravo {
namespace {

F_GROUPE readGroupe(const QString& code)
{
    const auto groupes = openFile<F_GROUPE>();
    PrepareCleGroupe(groupes, code);
    if (found(SCHERCHER(groupes, 1)))
        return *groupes;
    F_GROUPE absent;
    absent.GRP_Code = code;
    return absent;
}

} // namespace

std::vector<F_GROUPE> groupesDuModele(int modele)
{
    std::vector<F_GROUPE> groupes;
    const auto liens = openFile<F_GROUPEBMOD>();
    PrepareCleGroupeBulletinModele(liens, modele, "");
    for (const F_GROUPEBMOD& lien : recordsOf(liens, 1, &F_GROUPEBMOD::BM_BulletinModele))
        groupes.push_back(readGroupe(lien.GRP_Code));
    return groupes;
}

std::vector<F_GROUPE> groupesParDefaut()
{
    std::vector<F_GROUPE> groupes;
    for (const char* code : GroupesDUnNouveauModele)
        groupes.push_back(readGroupe(code));
    return groupes;
}

Operand horaireDUnNouveauModele()
{
    constexpr QStringView code = u"HORAISOC";
    return readConstante(code.toString()) ? Operand::ofCode(code, Operand::Entered) : Operand();
}

bool writeGroupesDuModele(int modele, const std::vector<F_GROUPE>& groupes)
{
    const auto liens = openFile<F_GROUPEBMOD>();
    return DetruitGroupesBulletinModele(liens, modele) &&
           std::ranges::all_of(groupes, [&](const F_GROUPE& groupe) {
               PrepareCleGroupeBulletinModele(liens, modele, groupe.GRP_Code);
               return written(SCREER(liens));
           });
}

} // namespace ravo
