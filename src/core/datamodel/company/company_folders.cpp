#include "core/datamodel/company/company_folders.h"

#include "core/database/company/bases.h"
#include "core/runtime/file_names.h"
#include "core/runtime/files.h"
#include "core/runtime/program.h"

namespace ravo {

TParametresUtilisateurSociete ParametresUtilisateurSociete;

namespace {

struct SettingsFile {
    FixedText<4> tag = "SGNT";
    ShortString<5> version = VersionProgramme.toString();
    TParametresUtilisateurSociete settings;
};
static_assert(sizeof(SettingsFile) == 36);

// Empty when there is no company.
QString settingsFileName()
{
    const QString folder = DonneRepertoireSociete();
    return folder.isEmpty() ? folder : folder + "DATASSOC." + userFileTag();
}

} // namespace

QString DonneRepertoireSociete(const TDescripteurBase* set)
{
    const QString path = GSOC_CheminBase(set);
    return companyFolderOf(path.isEmpty() ? (set ? *set : GSOC_DonneBases()).bases[0].nom.text()
                                          : path);
}

QString DonneRepertoireDuplicata()
{
    return duplicatesFolderOf(GSOC_CheminBase());
}

QString DonneNomBaseSansExtension(const TDescripteurBase* set)
{
    return withoutExtension(GSOC_NomBase(set));
}

bool LitParametresUtilisateurSociete()
{
    ParametresUtilisateurSociete = {};
    const QString name = settingsFileName();
    SystemFile file;
    SettingsFile content;
    if (name.isEmpty() || !(file.ResetF(name) || file.create(name)) ||
        !file.readAt(0, &content, sizeof content))
        return false;
    ParametresUtilisateurSociete = content.settings;
    return true;
}

bool EcritParametresUtilisateurSociete()
{
    const QString name = settingsFileName();
    const SettingsFile content{.settings = ParametresUtilisateurSociete};
    SystemFile file;
    return !name.isEmpty() && file.ResetF(name) && file.writeAt(0, &content, sizeof content);
}

} // namespace ravo
