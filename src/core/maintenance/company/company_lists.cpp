#include "core/maintenance/company/company_lists.h"

#include "core/database/company/bases.h"
#include "core/database/own-format/own_files.h"
#include "core/platform/paths.h"
#include "core/runtime/program.h"
#include "core/session/records/FSOC.h"

#include <QFile>

namespace ravo {
namespace {

constexpr int listCapacity = 1000;
constexpr auto entry = ".000";

bool createList(const QString& name, const QString& title, const QString& folder)
{
    const File<FSOC> list;
    const bool exists = QFile::exists(productPath(name));
    if ((!exists && !opened(SCREERFICHIER(FSOC::table(), name, listCapacity))) ||
        !opened(SOUVRIR(list, name)))
        return false;
    list->SO_Code = entry;
    if (found(SCHERCHER(list, 1)))
        return true;
    *list = {};
    list->SO_Code = entry;
    list->SO_Nom = title;
    list->SO_Dossier = folder;
    return VARINST_CreeAvecExtension(list);
}

QString firstFolder(const QString& extension)
{
    const File<FSOC> list;
    if (!opened(SOUVRIR(list, PrefixeProgramme() + extension)) || !hasRecord(SPREMIERE(list, 1)))
        return {};
    return withFinalSlash(productPath(list->SO_Dossier));
}

} // namespace

QString nomListeSocietes()
{
    return PrefixeProgramme() + ".SOC";
}

bool createCompanyLists()
{
    return createList(nomListeSocietes(), "Société", "") &&
           createList(PrefixeProgramme() + ".UBS", "Plan de paie personnalisé", "UBASE\\") &&
           createList(PrefixeProgramme() + ".SBS", "Plan de paie standard", "SBASE\\");
}

QString cheminPlanStandard()
{
    const QString folder = firstFolder(".SBS");
    return folder.isEmpty() ? QString() : productPath(folder + "DOZUDEZI.SPP");
}

QString dossierPlansUtilisateur()
{
    return firstFolder(".UBS");
}

bool openPlanStandard(TDescripteurBase& plan)
{
    const QString path = cheminPlanStandard();
    return QFile::exists(path) && openBases(&plan, path) && !needsUpgrade(&plan);
}

} // namespace ravo
