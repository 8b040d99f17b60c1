#include "core/maintenance/conversion/server_conversion.h"

#include "core/database/company/progress_run.h"
#include "core/database/engine/engine_database.h"
#include "core/database/engine/engine_table.h"
#include "core/database/engine_errors.h"
#include "core/database/read_guard.h"
#include "core/database/record_backend.h"
#include "core/database/sql/scripts.h"
#include "core/database/sql/server/installation.h"
#include "core/database/sql/tables/schema_script.h"
#include "core/database/sql/tables/server_database.h"
#include "core/database/sql/tables/server_table.h"
#include "core/database/sql/tables/table_export.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company_parameters.h"
#include "core/datamodel/records/dictionary.h"
#include "core/maintenance/conversion/company_files.h"
#include "core/platform/staged_file.h"
#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/texts.h"
#include "core/runtime/trace.h"

#include <QDir>
#include <QDirIterator>
#include <QProcess>
#include <QScopeGuard>
#include <QUuid>

#include <csignal>
#include <sys/prctl.h>

namespace ravo {

namespace {

constexpr int messageSansConnexion = 8700;
constexpr int messageConversionFausse = 294;
constexpr int fileFailed = 3;
constexpr int rowsAtATime = 2000;
constexpr qint64 bytesAtATime = 8 * 1024 * 1024;
constexpr int loaderLookMs = 200;
constexpr qsizetype longestName = 63; // in bytes; PostgreSQL would cut a longer one

const QString stateFile = "CONVERSION.TXT", batchFile = "FBCP.bat";
// How far a conversion went, in that file.
const QString begun = "commencee", replacing = "remplacement", finished = "terminee";

// A guest completes rows of its host, which must be there.
std::vector<const TableDescription*> filesInOrder()
{
    std::vector<const TableDescription*> files;
    std::ranges::copy(companyDictionary().tables, std::back_inserter(files));
    std::ranges::stable_partition(
        files, [](const TableDescription* table) { return !TableLayout(*table).asGuest(); });
    return files;
}

// What follows the end of a short text is no part of it, and no field covers the padding.
bool sameRecord(const TableDescription& table, RecordView one, RecordView other)
{
    if (std::ranges::equal(one, other))
        return true;
    return numberOf(one) == numberOf(other) &&
           std::ranges::all_of(table.fields, [&](const FieldDescription& field) {
               if (std::ranges::equal(one.subspan(field.offset, field.size),
                                      other.subspan(field.offset, field.size)))
                   return true;
               const ColumnType type = columnFor(field, {}).type;
               return ConvertFieldKQAtoSQL(field, type, one) ==
                      ConvertFieldKQAtoSQL(field, type, other);
           });
}

// Four characters for each number; from 10000 the employee's thousands are a letter.
std::pair<int, int> numbersOfDuplicate(const QString& name)
{
    const QChar first = name.isEmpty() ? QChar('0') : name[0];
    const int thousands = first.isDigit() ? first.digitValue() : first.unicode() - 55;
    return {(QString::number(thousands) + name.mid(1, 3)).toInt(), name.mid(4, 4).toInt()};
}

// Ours lie in the folder itself; an older layout had a folder for each closing.
QStringList duplicatesOf(const QString& path)
{
    const QDir folder(withoutExtension(path) + ".DUPLICATA");
    QStringList files;
    const auto take = [&](const QDir& from) {
        for (const QFileInfo& file : from.entryInfoList({"*.DUP"}, QDir::Files | QDir::Hidden))
            files << file.filePath();
    };
    take(folder);
    for (const QFileInfo& inner :
         folder.entryInfoList({"*.DUP"}, QDir::Dirs | QDir::NoDotAndDotDot))
        take(QDir(inner.filePath()));
    return files;
}

QString titleOf(const TableDescription& table)
{
    return QString::fromUtf8(QByteArrayView(table.title));
}

} // namespace

QString TConvertRvbToSql::ConversionFolder(const QString& source, const QString& cible)
{
    return withoutExtension(source) + ".SOCIETE/" + GetDataBaseNameFromRvb(cible) + ".CONVSQL";
}

bool TConvertRvbToSql::Connect()
{
    server_.ADO_SetFileLog("REQUETES/CREATE.LOG");
    if (!serveurInstalle()) {
        MAIN_AfficheMessage(Boite::Information, messageSansConnexion);
        return false;
    }
    const int error = connectAskingPassword(*serveurInstalle(), [this](const auto& items) {
        account_ = items;
        return server_.open(items) ? 0 : server_.error();
    });
    if (error != 0) {
        server_.close();
        MAIN_AfficheBoite(Boite::Information, programText(u"CNVSER").arg(serveur()),
                          server_.errorText());
        return false;
    }
    if (GSOC_ControleRepertoireServeur())
        return true;
    Disconnect();
    return false;
}

void TConvertRvbToSql::Disconnect()
{
    server_.close();
}

bool TConvertRvbToSql::fail(QStringView text, const QString& detail, const QString& cause)
{
    errors_ << programText(text).replace("%1", detail) +
                   (cause.isEmpty() ? cause : QStringLiteral(" ") + cause);
    return false;
}

bool TConvertRvbToSql::forEachFile(QStringView label,
                                   const std::function<bool(const TableDescription&)>& work)
{
    const auto files = filesInOrder();
    const int outcome =
        ExecuteAvecProgression(1, int(files.size()), programText(label),
                               [&](int n) { return work(*files[n - 1]) ? 0 : fileFailed; });
    return outcome == 1 || (outcome == progressFailed && fail(u"CNVARR"));
}

bool TConvertRvbToSql::Convertit(const DemandeConversion& demande,
                                 const std::function<void(Avancee)>& avancee)
{
    request_ = demande;
    if (request_.cible.isEmpty())
        request_.cible = request_.source;
    errors_.clear();
    asideTexts_.clear();
    leftovers_.clear();
    aside_.clear();

    DEBUGW_EcritTrace(u"DEBUT CONVERSION");
    // What the engine and the server say reaches the user through errors().
    const auto reporting =
        qScopeGuard([shown = ErreurMoteur().Affichage] { ErreurMoteur().Affichage = shown; });
    ErreurMoteur().Affichage = false;
    const bool done = run(avancee);
    target_.reset();
    sqlBase_.reset();
    odbcBase_.reset();
    source_ = nullptr;
    bases_.reset();
    Disconnect();
    return done;
}

bool TConvertRvbToSql::run(const std::function<void(Avancee)>& avancee)
{
    struct Stage {
        QStringView trace;
        Step work;
        std::optional<Avancee> mark = {};
    };
    using T = TConvertRvbToSql;
    static const Stage stages[] = {
        {u"      AVANT UPGRADEBASE", &T::VersionAJour},
        {u"      APRES UPGRADEBASE", &T::InitializeConversion},
        {u"      APRES INITIALIZECONVERSION", nullptr},
        {u"      AVANT PREPAREODBC 1", &T::CreateWorkBase},
        {u"      AVANT PREPAREODBC 3", &T::ExportBase},
        {u"      AVANT PREPAREODBC 4", &T::CreateWorkTables},
        {u"      AVANT PREPAREODBC 5", &T::ExecuteProcessFile},
        {u"      AVANT CREATEBASESQL", &T::CreateBaseSQL, Avancee::BaseCreee},
        {u"      APRES CREATEBASESQL", nullptr},
        {u"      AVANT CMD SHELL 2", &T::RunBaseScripts},
        {u"      AVANT SCRIPT ERREUR", &T::CorrectErrors, Avancee::ScriptsPasses},
        {u"      AVANT IMPORT DUPLICATAS", &T::ImportDuplicates, Avancee::DuplicatasImportes},
        {u"      AVANT IMPORT DATA IN BASE SQL", &T::ImportData},
        {u"      APRES IMPORT DATA IN BASE SQL", &T::CheckConversion, Avancee::DonneesTransferees},
        {u"FIN CONVERSION", &T::FinishFiles}};
    return std::ranges::all_of(stages, [&](const Stage& stage) {
        DEBUGW_EcritTrace(stage.trace);
        if (stage.work && !(this->*stage.work)())
            return false;
        if (stage.mark)
            avancee(*stage.mark);
        return true;
    });
}

// Nobody else can open the company until the conversion is over.
bool TConvertRvbToSql::VersionAJour()
{
    const QString name = fileNameOf(request_.source);
    bases_.emplace();
    if (!openBases(&*bases_, request_.source))
        return fail(u"CNVOUV", name);
    source_ = dynamic_cast<EngineDatabase*>(databaseOf(&*bases_));
    if (!source_)
        return fail(u"CNVSRV", name);
    if (source_->claimExclusiveUse() != 0)
        return fail(u"CNVUTI", name);
    Class_PSC societe(&*bases_);
    societe.Charge();
    if (needsUpgrade(&*bases_) || !societe.EnregistrementPresent() ||
        societe.DonneNoVersion() != VersionProgramme)
        return fail(u"C8700", name);
    return !request_.autorise || request_.autorise(societe);
}

bool TConvertRvbToSql::noteState(const QString& state)
{
    const QString path = folder_ + '/' + stateFile;
    return StagedFile(path, (mark_ + '\n' + state + '\n').toUtf8()).publish() ||
           fail(u"CNVECR", path);
}

bool TConvertRvbToSql::InitializeConversion()
{
    const QString name = GetDataBaseNameFromRvb(request_.cible);
    if (name.isEmpty() || name.contains(TPaieDBSQLODBC::suffix, Qt::CaseInsensitive) ||
        (name + TPaieDBSQLODBC::suffix).toUtf8().size() > longestName)
        return fail(u"CNVNOM", name);
    sqlBase_.emplace(server_, account_, name);
    odbcBase_.emplace(server_, account_, name);

    folder_ = ConversionFolder(request_.source, request_.cible);
    QFile earlier(folder_ + '/' + stateFile);
    mark_ = QUuid::createUuid().toString(QUuid::WithoutBraces);
    state_.clear();
    if (earlier.open(QIODevice::ReadOnly)) {
        const QStringList lines = QString::fromUtf8(earlier.readAll()).split('\n');
        mark_ = lines[0];
        state_ = lines.value(1);
    }
    // The texts of the earlier try may be those of other records.
    QDir folder(folder_);
    for (const QString& file : folder.entryList(QDir::Files)) {
        if (file != stateFile)
            folder.remove(file);
    }
    constexpr auto ownerOnly = QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner;
    if (!QDir().mkpath(folder_) || !QFile::setPermissions(folder_, ownerOnly))
        return fail(u"CNVECR", folder_);

    if (const QString former = cheminTravail(request_.source);
        request_.cible == request_.source && QFile::exists(former)) {
        if (state_ != replacing)
            return fail(u"CNVTRA", fileNameOf(former));
        EngineDatabase::remove(former);
    }
    return noteState(state_ == finished ? finished : begun);
}

bool TConvertRvbToSql::CreateWorkBase()
{
    const SqlDialect& dialect = server_.dialect();
    if (dialect.bulkLoader(odbcBase_->items()).program.isEmpty())
        return fail(u"CNVORA");
    if (const auto failure = odbcBase_->CreateDatabase(mark_, !state_.isEmpty()))
        return fail(u"SQLCRE", odbcBase_->GetDatabaseName(), *failure);
    const std::vector<SqlColumn> notes{{"CodeUser", ColumnType::Text, 250},
                                       {"Information", ColumnType::Text, 250},
                                       {"Detail", ColumnType::Text}};
    const std::vector<SqlColumn> numbers{{"Fichier", ColumnType::Text, 50}, {"NoEnreg"}};
    std::vector<SqlColumn> reasons = numbers;
    reasons.push_back({"Motif", ColumnType::Text, 250});
    SqlConnection& session = odbcBase_->session();
    return session.execute(SqlScript{{dialect.tableCreation("T_INFOBASE", notes, false), {}},
                                     InsertionInfoBase(currentUserCode(), "Conversion", mark_),
                                     {dialect.tableCreation("T_SANSTABLE", numbers, false), {}},
                                     {dialect.tableCreation("T_ECARTES", reasons, false), {}}}) ||
           fail(u"SQLCRE", odbcBase_->GetDatabaseName(), session.errorText());
}

bool TConvertRvbToSql::ExportBase()
{
    const SqlDialect& dialect = server_.dialect();
    QString batch = dialect.bulkLoader(odbcBase_->items()).opening;
    bool first = true;
    const bool exported = forEachFile(u"CNVEXP", [&](const TableDescription& table) {
        const QString name = nameText(table.name);
        const RecordFile file;
        const ReadGuard reads;
        if (!opened(SOUVRIRSTRUCTURE(file, table, *source_)) ||
            !SExporteTableSQL(name, file, dialect, std::exchange(first, false),
                              folder_ + '/' + name + ".txt", true) ||
            reads.failed())
            return fail(u"CNVLEC", titleOf(table));
        batch += dialect.GenereLigneBCP(name + ".CTL");
        return true;
    });
    const QString path = folder_ + '/' + batchFile;
    return exported && (StagedFile(path, batch.toUtf8()).publish() || fail(u"CNVECR", path));
}

bool TConvertRvbToSql::CreateWorkTables()
{
    QFile script(folder_ + "/CREATEDATABASE.SQL");
    if (!script.open(QIODevice::ReadOnly))
        return fail(u"CNVLEC", script.fileName());
    SqlConnection& session = odbcBase_->session();
    const QString separator = "\r\n" + server_.dialect().separator() + "\r\n";
    bool created = session.begin();
    for (const QString& statement : QString::fromUtf8(script.readAll()).split(separator)) {
        if (created && !statement.trimmed().isEmpty())
            created = session.execute(SqlRequest{statement, {}}).has_value();
    }
    return (created && session.commit()) || fail(u"CNVCHA", {}, session.errorText());
}

// The loader ends with this program: a later try must find no one at work on its database.
bool TConvertRvbToSql::ExecuteProcessFile()
{
    const BulkLoader loader = server_.dialect().bulkLoader(odbcBase_->items());
    QProcess process;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    for (const auto& [name, value] : loader.environment) {
        if (!value.isEmpty())
            environment.insert(name, value);
    }
    process.setProcessEnvironment(environment);
    process.setWorkingDirectory(folder_);
    process.setStandardOutputFile(QProcess::nullDevice());
    process.setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGKILL); });
    process.start(loader.program, QStringList(loader.arguments) << batchFile);
    if (!process.waitForStarted())
        return fail(u"CNVPRG", loader.program);

    Progress progress(programText(u"CNVCHG"), 0);
    while (!process.waitForFinished(loaderLookMs) && process.state() != QProcess::NotRunning) {
        if (!progress.step()) {
            process.kill();
            process.waitForFinished();
            return fail(u"CNVARR");
        }
    }
    const QString complaint = QString::fromUtf8(process.readAllStandardError()).section('\n', 0, 0);
    return (process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0) ||
           fail(u"CNVCHA", {}, complaint);
}

// A finished conversion's database is a company, which only its deletion removes.
bool TConvertRvbToSql::CreateBaseSQL()
{
    const auto user = serverOfCompany(request_.cible);
    const bool inUse = user && user->value(ConnectionKey::Catalog) == sqlBase_->GetDatabaseName();
    const bool replaceable = !state_.isEmpty() && state_ != finished && !inUse;
    const auto failure = sqlBase_->CreateDatabase(mark_, replaceable);
    return !failure || fail(u"SQLCRE", sqlBase_->GetDatabaseName(), *failure);
}

bool TConvertRvbToSql::RunBaseScripts()
{
    SqlConnection& session = sqlBase_->session();
    return (session.begin() &&
            session.execute(creationScript(companyDictionary(), session.dialect())) &&
            session.execute(InsertionInfoBase(currentUserCode(), "Base convertie", mark_)) &&
            session.commit()) ||
           fail(u"SQLCRE", sqlBase_->GetDatabaseName(), session.errorText());
}

// Some files are spread over a table for each type of record.
bool TConvertRvbToSql::noteRecordsWithoutTable()
{
    SqlRows rows{"T_SANSTABLE", {{"Fichier", ColumnType::Text, 50}, {"NoEnreg"}}};
    for (const TableDescription* table : companyDictionary().tables) {
        const TableLayout layout(*table);
        if (layout.asGuest() || !layout.isView())
            continue;
        const RecordFile file;
        if (!opened(SOUVRIRSTRUCTURE(file, *table, *source_)))
            return fail(u"CNVLEC", titleOf(*table));
        for (SPREMIERE(file, 0); hasRecord(file.status()); SAVANCER(file, 0)) {
            if (!layout.tableOf(file.buffer()))
                rows.add({nameText(table->name), int(file.recordNumber())});
        }
        if (file.status() == Status::Failed)
            return fail(u"CNVLEC", titleOf(*table));
    }
    SqlConnection& session = odbcBase_->session();
    return rows.count() == 0 || session.execute(session.dialect().insertion(rows)) ||
           fail(u"CNVCHA", {}, session.errorText());
}

bool TConvertRvbToSql::CorrectErrors()
{
    SqlConnection& session = odbcBase_->session();
    const QStringList statements = statementsOf("CorrErreur.sql");
    if (statements.isEmpty() || !noteRecordsWithoutTable())
        return false;
    bool corrected = session.begin();
    for (const QString& statement : statements)
        corrected = corrected && session.execute(SqlRequest{
                                     session.dialect().translate(withoutComments(statement)), {}});
    corrected =
        corrected &&
        session.query({"SELECT Fichier, NoEnreg, Motif FROM T_ECARTES"
                       " ORDER BY Fichier, NoEnreg",
                       {}},
                      [this](const QSqlQuery& row) {
                          const QString name = row.value(0).toString();
                          const auto* table = companyDictionary().byName(name.toStdString());
                          aside_[name].insert(row.value(1).toUInt());
                          asideTexts_ << programText(u"CNVECA").arg(table ? titleOf(*table) : name,
                                                                    row.value(1).toString(),
                                                                    row.value(2).toString());
                      });
    if (corrected && !request_.corrigeErreurs && !asideTexts_.isEmpty()) {
        errors_ = std::exchange(asideTexts_, {});
        return false;
    }
    return (corrected && session.commit()) || fail(u"CNVCHA", {}, session.errorText());
}

bool TConvertRvbToSql::ImportDuplicates()
{
    SqlConnection& session = sqlBase_->session();
    const SqlRows none{"T_DUPLICATA",
                       {{"NumSalarie"}, {"NumCloture"}, {"Duplicata", ColumnType::Binary}}};
    SqlRows rows = none;
    qint64 bytes = 0;
    const auto send = [&] {
        const bool sent = rows.count() == 0 || session.execute(session.dialect().insertion(rows));
        rows = none;
        bytes = 0;
        return sent || fail(u"CNVCHA", {}, session.errorText());
    };
    std::set<std::pair<int, int>> taken;
    if (!session.begin())
        return fail(u"CNVCHA", {}, session.errorText());
    for (const QString& path : duplicatesOf(request_.source)) {
        const auto numbers = numbersOfDuplicate(fileNameOf(path));
        if (numbers.first == 0 || numbers.second == 0 || !taken.insert(numbers).second)
            continue;
        QFile file(path);
        const QByteArray pages = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        if (!file.isOpen() || file.error() != QFile::NoError)
            return fail(u"CNVDUP", path);
        rows.add({numbers.first, numbers.second, pages});
        bytes += pages.size();
        if (bytes > bytesAtATime && !send())
            return false;
    }
    return send() && (session.commit() || fail(u"CNVCHA", {}, session.errorText()));
}

bool TConvertRvbToSql::ImportData()
{
    target_ = std::make_shared<ServerDatabase>(request_.cible, companyDictionary());
    if (target_->connect(sqlBase_->items()) != 0)
        return fail(u"CNVCHA", {}, target_->errorText());
    Transaction transaction(*target_);
    return forEachFile(u"CNVTRF",
                       [this](const TableDescription& table) { return importFile(table); }) &&
           (transaction.commit() || fail(u"CNVCHA", {}, target_->errorText()));
}

bool TConvertRvbToSql::importFile(const TableDescription& table)
{
    SqlConnection& session = odbcBase_->session();
    const TableLayout layout(table);
    const SqlDialect& dialect = session.dialect();
    const QString number = dialect.name("NOENREG");
    const QString query = "SELECT * FROM " + dialect.name(nameText(table.name)) + " WHERE " +
                          number + " > ? ORDER BY " + number +
                          " OFFSET 0 ROWS FETCH NEXT ? ROWS ONLY";
    const int limit =
        int(std::clamp<qint64>(bytesAtATime / qint64(table.bufferSize), 1, rowsAtATime));
    RecordNumber last = 0;
    for (int count = limit; count == limit;) {
        std::vector<RecordImage> records;
        if (!session.query({query, {int(last), limit}},
                           [&](const QSqlQuery& row) { records.push_back(layout.read(row)); }))
            return fail(u"CNVTRE", titleOf(table), session.errorText());
        count = int(records.size());
        if (count == 0)
            break;
        if (std::ranges::any_of(records, &RecordImage::isNull))
            return fail(u"CNVTRE", titleOf(table));
        last = numberOf(viewOf(records.back()));
        if (!target_->table(table).append(std::move(records)))
            return fail(u"CNVTRE", titleOf(table), target_->errorText());
    }
    const auto numbering = source_->table(table).sequences();
    return (numbering && target_->table(table).continueSequences(*numbering)) ||
           fail(u"CNVTRE", titleOf(table), target_->errorText());
}

bool TConvertRvbToSql::CheckConversion()
{
    if (forEachFile(u"CNVVER",
                    [this](const TableDescription& table) { return compareFile(table); }))
        return true;
    MAIN_AfficheMessage(Boite::Information, messageConversionFausse);
    return false;
}

bool TConvertRvbToSql::compareFile(const TableDescription& table)
{
    const RecordFile ours, theirs;
    const auto differs = [&](RecordNumber number) {
        errors_ << programText(u"CNVDIF").arg(titleOf(table), QString::number(number));
        return false;
    };
    if (!opened(SOUVRIRSTRUCTURE(ours, table, *source_)) ||
        !opened(SOUVRIRSTRUCTURE(theirs, table, *target_)))
        return differs(0);
    const std::set<RecordNumber>& left = aside_[nameText(table.name)];
    SPREMIERE(theirs, 0);
    for (SPREMIERE(ours, 0); hasRecord(ours.status()); SAVANCER(ours, 0)) {
        if (left.contains(ours.recordNumber()))
            continue;
        if (!hasRecord(theirs.status()) || !sameRecord(table, ours.buffer(), theirs.buffer()))
            return differs(ours.recordNumber());
        SAVANCER(theirs, 0);
    }
    return (ours.status() == Status::None && theirs.status() == Status::None) ||
           differs(theirs.recordNumber());
}

bool TConvertRvbToSql::FinishFiles()
{
    const bool inPlace = request_.cible == request_.source;
    const QString connection = request_.cible + ".nouveau";
    TStringConnection items = *serveurInstalle();
    items.set(ConnectionKey::Catalog, sqlBase_->GetDatabaseName());
    if (!items.GSOC_CreeFichierConnexion(connection))
        return fail(u"SQLFIC");
    const auto tidy = qScopeGuard([&] { QFile::remove(connection); });
    if (!noteState(replacing))
        return false;
    const auto failure = inPlace ? replaceSociete(connection, request_.source, leftovers_)
                                 : addSociete(connection, request_.source, request_.cible);
    if (failure) {
        errors_ << *failure;
        return false;
    }
    leftovers_ << folder_ << programText(u"CNVBAS").arg(odbcBase_->GetDatabaseName());
    // The company is whole whether this is noted or not.
    (void)StagedFile(folder_ + '/' + stateFile, (mark_ + '\n' + finished + '\n').toUtf8())
        .publish();
    return true;
}

} // namespace ravo
