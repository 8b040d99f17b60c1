#include "core/maintenance/installation/installation.h"

#include "core/database/own-format/own_files.h"
#include "core/database/sql/scripts.h"
#include "core/database/sql/server/connection.h"
#include "core/database/sql/server/installation.h"
#include "core/maintenance/company/company_creation.h"
#include "core/maintenance/company/company_lists.h"
#include "core/maintenance/installation/installation_upgrade.h"
#include "core/maintenance/installation/model_workbooks.h"
#include "core/payroll/events/input_grids.h"
#include "core/payroll/letters/letter_templates.h"
#include "core/payroll/plan/fund_codes_page.h"
#include "core/payroll/selection/field_dictionary.h"
#include "core/platform/archives.h"
#include "core/platform/paths.h"
#include "core/printing/form/sample_form.h"
#include "core/printing/import/format_source.h"
#include "core/printing/output/printers.h"
#include "core/printing/output/xml_output.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/file_names.h"
#include "core/runtime/files.h"
#include "core/runtime/mask_container.h"
#include "core/runtime/program.h"
#include "core/runtime/system_record.h"
#include "core/runtime/text_sources.h"
#include "core/session/function_list.h"
#include "core/session/function_source.h"
#include "core/session/records/BASEOPEN.h"
#include "core/session/records/FADR.h"
#include "core/session/records/FCRN.h"
#include "core/session/records/FETATS.h"
#include "core/session/records/FSOC.h"
#include "core/session/records/FTGA.h"
#include "core/session/records/F_INSTANCE.h"
#include "core/session/records/F_TEXTE.h"
#include "core/session/records/MAILRES.h"
#include "core/session/records/MEMOSGA.h"
#include "core/session/rights_files.h"
#include "core/session/text_file.h"
#include "core/session/users.h"

#include <QDir>
#include <QDirIterator>

#include <map>

namespace ravo {
namespace {

constexpr int labelAdministrator = 50;
constexpr int highestCompanyNumber = 999;

void require(bool done, const QString& name)
{
    if (!done)
        throw Error("Impossible d'écrire " + productPath(name) + ". " + fileErrorText());
}

bool exists(const QString& name)
{
    return QFile::exists(productPath(name));
}

void createIfMissing(const QString& name, const TableDescription& table, int capacity)
{
    require(exists(name) || opened(SCREERFICHIER(table, name, capacity)), name);
}

void writeStructureLibraries()
{
    std::map<std::string_view, std::vector<LibraryMember>> libraries;
    for (const TableNotes* notes :
         {&F_TEXTE::notes(), &F_USER::notes(), &F_INSTANCE::notes(), &FETATS::notes(),
          &FSOC::notes(), &BASEOPEN::notes(), &MAILRES::notes(), &FTGA::notes(), &MEMOSGA::notes(),
          &FCRN::notes(), &FADR::notes(), &F_CRT::notes()})
        libraries[notes->library].push_back({notes->member, &notes->table});
    for (const auto& [library, members] : libraries) {
        const QString name = QString::fromLatin1(library.data(), std::ssize(library)) + ".BBL";
        require(replaceFile(name, structureLibrary(members)), name);
    }
}

void writeTexts()
{
    require(writeTextFile(nomFichierMessages(), readProgramTextSources()), nomFichierMessages());

    const KeyedTexts functions = readFunctionSource(dataFolder() + "rights");
    require(writeTextFile(nomListeFonctions(), functions), nomListeFonctions());
    installFunctionList(functions);

    const QString masks = PrefixeMessages() + ".MAS";
    require(replaceFile(masks, ConteneurMasques::emptyFile()), masks);
}

// Nothing when the password file has outlived the users file.
std::optional<QString> firstPassword(const Installation& installation)
{
    if (userHasEntry(codeAdministrateur))
        return std::nullopt;
    const QString password = installation.administratorPassword();
    if (password.size() > longestPassword)
        throw Error(QString("Un mot de passe a %1 caractères au plus.").arg(longestPassword));
    return password;
}

// The users file is what tells that this step was done, so a failure takes it away.
void createAdministrator(const std::optional<QString>& password)
{
    createIfMissing(nomFichierUtilisateurs(), F_USER::table(), 100);
    if (OPUT_CreeUtilisateur(codeAdministrateur, LibelleCodeC(labelAdministrator), password))
        return;
    DeleteF(nomFichierUtilisateurs());
    require(false, nomFichierUtilisateurs());
}

void installRequests(const Installation& installation)
{
    const std::optional<QStringList> kept = installStoredRequests();
    require(kept.has_value(), "REQUETES");
    for (const QString& name : *kept)
        installation.notice(QString("REQUETES/%1 a été modifiée ici : elle est conservée. "
                                    "La version livrée est REQUETES/ORIGINE/%1.")
                                .arg(name));
}

void writeServerFile(const TStringConnection& server)
{
    if (SqlConnection session; !session.open(server))
        throw Error("Impossible de se connecter au serveur. " + session.errorText());
    require(server.GSOC_CreeFichierConnexion(serverFileName), serverFileName);
}

// Each folder of data/assistants/ is one archive.
void writeAssistants()
{
    const QDir sources(dataFolder() + "assistants");
    for (const QString& name : sources.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        ArchiveFiles files;
        const QDir folder(sources.filePath(name));
        for (const QString& entry : folder.entryList(QDir::Files)) {
            QFile file(folder.filePath(entry));
            require(file.open(QIODevice::ReadOnly), name);
            files[entry] = file.readAll();
        }
        require(writeArchive(productPath(name + ".DAZ"), files), name);
    }
}

void copySources(const QString& folder, const QString& target)
{
    const QDir sources(dataFolder() + folder);
    for (const QString& name : sources.entryList(QDir::Files)) {
        QFile file(sources.filePath(name));
        require(file.open(QIODevice::ReadOnly) && replaceFile(target + name, file.readAll()), name);
    }
}

// A folder with all that it holds.
void copyTree(const QString& folder, const QString& target)
{
    const QDir sources(dataFolder() + folder);
    QDirIterator files(sources.path(), QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QString path = target + sources.relativeFilePath(files.next());
        QFile file(files.filePath());
        require(QDir().mkpath(QFileInfo(productPath(path)).path()) &&
                    file.open(QIODevice::ReadOnly) && replaceFile(path, file.readAll()),
                path);
    }
}

// It will hold people's pay, which is for its owner and its group only. A folder that is there
// already keeps the mode that somebody gave it.
void createProductFolder(const QString& path)
{
    if (QFileInfo::exists(path))
        return;
    require(QDir().mkpath(path) &&
                QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner |
                                                QFile::ReadGroup | QFile::WriteGroup |
                                                QFile::ExeGroup),
            path);
}

void writeSystemFile()
{
    EnregistrementSysteme record;
    record.version = VersionProgramme.toString();
    record.numeroSocieteMaximal = highestCompanyNumber;
    const QByteArray bytes(reinterpret_cast<const char*>(&record), sizeof record);
    require(exists(nomFichierSysteme()) || replaceFile(nomFichierSysteme(), bytes),
            nomFichierSysteme());
}

} // namespace

void install(const Installation& installation)
{
    setProductFolder(QDir(installation.folder).absolutePath());
    createProductFolder(RepertoireDonnees());
    const bool isNew = !exists(nomFichierUtilisateurs());
    const std::optional<QString> password = isNew ? firstPassword(installation) : std::nullopt;
    for (const char* folder : {"UTIL", "SBASE", "UBASE", "TRANSFERT", "WEBFORM/ECRANS"})
        require(QDir().mkpath(productPath(folder)), folder);

    writeStructureLibraries();
    writeTexts();
    installRequests(installation);
    require(installXmlModels(), "etats");
    require(installImportFormats() && installModelWorkbooks(), "imports");
    writeAssistants();
    require(!installation.assistant || setAssistantDeLInstallation(*installation.assistant),
            PrefixeProgramme() + ".INI");
    // What menus open with the desktop's own programs.
    copySources("documents", {});
    require(replaceFile("DUCS-CODES.HTML", pageDesCodesDeCaisse().toUtf8()), "DUCS-CODES.HTML");
    copySources("web-form", "WEBFORM/");
    copyTree("portal", {});
    require(!installation.portail || setModePortail(*installation.portail),
            PrefixeProgramme() + ".INI");
    createIfMissing(PrefixeProgramme() + ".FGA", FETATS::table(), 300);
    installDictionnaireGA();
    installCatalogueDesColonnes();
    if (isNew)
        createAdministrator(password);
    require(UFILED_CreeDroitsDefaut(codeAdministrateur), "UTIL");
    const QString printers = PrefixeProgramme() + "0.PRT";
    require((exists(printers) && exists(PrefixeProgramme() + "1.PRT")) || createPrinterFiles(),
            printers);
    require(installSampleForm(), SampleFormName);
    require(installBaseForms(), BaseFormName);
    require(installLetters(), "COURRIER");
    require(createCompanyLists(), nomListeSocietes());
    if (!installStandardPlan())
        installation.notice("Le plan de paie standard a été modifié ici, ou vient d'un paquet : "
                            "il est conservé. Pour prendre celui du programme, supprimez " +
                            withoutExtension(cheminPlanStandard()) + ".SRC et recommencez.");
    require(CONV_ConvertitInstallation(), nomFichierSysteme());
    installation.addCompanies();
    if (installation.server)
        writeServerFile(*installation.server);

    // Last: this file is what marks the folder as a product folder.
    writeSystemFile();
}

} // namespace ravo
