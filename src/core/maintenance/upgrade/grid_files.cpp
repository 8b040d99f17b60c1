#include "core/maintenance/upgrade/grid_files.h"

#include "core/database/own-format/own_files.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/work_records/F_GHRSALGS.h"
#include "core/maintenance/upgrade/operations.h"
#include "core/runtime/files.h"

#include <QDir>

namespace ravo {
namespace {

QString asideOf(const QString& path)
{
    return path + ".upgrade";
}

// The line names its employee, and has its assignments apart from the event that it holds.
void completeLigne(F_GHRSALGS& ligne, const File<F_SAL>& salaries)
{
    F_GHRSAL evenement;
    std::memcpy(&evenement.SA_No_Salarie, ligne.GS_Evenement.bytes, sizeof ligne.GS_Evenement);
    if (ligne.SA_Matricule.isEmpty()) {
        PrepareCleSalarieCompteur(salaries, evenement.SA_No_Salarie);
        if (found(SCHERCHER(salaries, 2)))
            ligne.SA_Matricule = salaries->SA_Matricule;
    }
    const std::array anciennes{&evenement.GT_ZR_AncAffectation1, &evenement.GT_ZR_AncAffectation2,
                               &evenement.GT_ZR_AncAffectation3, &evenement.GT_ZR_AncAffection4};
    for (std::size_t i = 0; i < anciennes.size(); ++i) {
        if (ligne.GS_Affectations[i].isEmpty())
            ligne.GS_Affectations[i] = *anciennes[i];
    }
}

bool convert(const QString& path)
{
    const File<F_SAL> salaries = openFile<F_SAL>();
    if (!opened(SREORGANISER("RVO.BBL", path, "GHRSALGS")))
        return journalMiseAJour().echoue("Grille de saisie illisible : " + path);
    const File<F_GHRSALGS> lignes;
    return opened(SOUVRIRREPARER(lignes, path)) &&
           upgrade::each(lignes, [&](F_GHRSALGS& ligne) { completeLigne(ligne, salaries); });
}

} // namespace

GrillesEnCopie::~GrillesEnCopie()
{
    for (const QString& path : paths_)
        DeleteF(asideOf(path));
}

bool GrillesEnCopie::prepare()
{
    const QDir folder(DonneRepertoireSociete());
    for (const QString& name : folder.entryList({"SG*.*"}, QDir::Files)) {
        if (name.endsWith(asideOf({})))
            continue;
        paths_ << folder.filePath(name);
        if (!VARINST_CopieFichier(paths_.last(), asideOf(paths_.last())) ||
            !convert(asideOf(paths_.last())))
            return false;
    }
    return true;
}

bool GrillesEnCopie::keep()
{
    while (!paths_.isEmpty()) {
        if (!RenameF(asideOf(paths_.last()), paths_.last(), true))
            return false;
        paths_.removeLast();
    }
    return true;
}

} // namespace ravo
