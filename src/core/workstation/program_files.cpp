#include "core/workstation/program_files.h"

#include "core/database/own-format/own_files.h"
#include "core/payroll/selection/field_dictionary.h"
#include "core/platform/paths.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/mask_container.h"
#include "core/runtime/program.h"
#include "core/runtime/trace.h"
#include "core/session/function_list.h"
#include "core/session/processings.h"
#include "core/session/text_file.h"
#include "core/session/users.h"

#include <QFileInfo>

namespace ravo {
namespace {

constexpr int labelEdition = 1;

enum FatalCode {
    Masks = 1001,
    Printers = 1005,
    Messages = 1006,
    Users = 1010,
    Version = 1011,
    Processings = 1012,
    Functions = 2001,
    ReportSelections = 2004,
    Reports = 1,
    ReportFields = 30001,
};

void require(bool usable, const QString& name, FatalCode code)
{
    DEBUGW_EcritTrace(" OPENPROG " + name);
    if (!usable)
        ASMDIVER_ErreurFatale(productPath(name) + " est absent ou inutilisable.", code);
}

void requireRecordFile(const QString& name, FatalCode code)
{
    require(opened(SOUVRIR(RecordFile(), name)), name, code);
}

void refuseOtherVersions(const EnregistrementSysteme& record)
{
    const double installed = record.version.text().toDouble();
    const double mine = VersionProgramme.toDouble();
    if (installed != mine)
        ASMDIVER_ErreurFatale(nomFichierSysteme() + " : l'installation est en version " +
                                  record.version.text().trimmed() +
                                  (installed > mine ? ", plus récente que ce programme."
                                                    : ". Ouvrez d'abord Ravo, qui la convertira."),
                              Version);
}

void openUsers(WorkstationRole role)
{
    requireRecordFile(nomFichierUtilisateurs(), Users);
    require(QFileInfo(productPath(nomFichierMotsDePasse())).isReadable(), nomFichierMotsDePasse(),
            Users);
    if (role == WorkstationRole::Guest)
        return;
    require(opened(SREORGANISER("UTILISAT.BBL", nomFichierUtilisateurs(), "USER")), "UTILISAT.BBL",
            Users);
    require(convertOlderPasswords(), nomFichierMotsDePasse(), Users);
}

} // namespace

ProgramFiles::ProgramFiles(WorkstationRole role) : role_(role)
{
    const QString masks = PrefixeMessages() + ".MAS";
    EnregistrementSysteme& record = enregistrementSysteme();
    record = LitEnregistrementSysteme();
    refuseOtherVersions(record);
    if (!QFileInfo(ravo::dataFolder() + "screens").isDir())
        ASMDIVER_ErreurFatale("Le dossier share/ravo est absent à côté du programme.", Masks);
    require(ConteneurMasques::open(masks).has_value(), masks, Masks);
    for (const char* suffix : {"0.PRT", "1.PRT"})
        requireRecordFile(PrefixeProgramme() + suffix, Printers);
    require(MES_Ouvre(), nomFichierMessages(), Messages);
    require(UFILED_ChargeListeFonctions(), nomListeFonctions(), Functions);
    requireRecordFile(PrefixeProgramme() + ".FGA", Reports);
    require(loadDictionnaireGA(), PrefixeProgramme() + ".CRT", ReportFields);
    openUsers(role);
    require(PRCI_Ouvre(), PrefixeProgramme() + ".RES", Processings);
    require(SELGA_OuvreListe(), PrefixeProgramme() + ".SGA", ReportSelections);

    const QFileInfo dataFolder(record.repertoireDonnees.text());
    if (!dataFolder.isDir() || !dataFolder.isWritable())
        record.repertoireDonnees = RepertoireDonnees();
    record.dateDeTravail = 0;
    if (role == WorkstationRole::Owner)
        EcritEnregistrementSysteme(record);
}

QString programDescription()
{
    return LibelleCodeC(labelEdition) + ", version " + VersionProgramme.trimmed().toString();
}

ProgramFiles::~ProgramFiles()
{
    PRCI_Ferme();
    SELGA_FermeListe();
    if (role_ == WorkstationRole::Owner)
        EcritEnregistrementSysteme(enregistrementSysteme());
}

} // namespace ravo
