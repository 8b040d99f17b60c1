// Takes a company from the engine to the installation's database server, with every identifier.
//
// The records go by text files and the server's own loader into a work database, "<name>_ODBC". The
// few that a server refuses are set aside there. The others then get the keys that only this
// program builds, and go into the company's database, which is compared with the source. Last of
// all the company's file changes, in one step: until then it opens as before, and a later try
// starts anew.
#pragma once

#include "core/database/company/bases.h"
#include "core/maintenance/conversion/paie_db.h"

#include <map>
#include <set>

namespace ravo {

class Class_PSC;
class EngineDatabase;
class ServerDatabase;

struct DemandeConversion {
    QString source;
    QString cible; // the company's file from now on; the source itself for a conversion in place
    bool corrigeErreurs = true;
    // Whether the user may go into the company; a refusal is told.
    std::function<bool(Class_PSC&)> autorise;
};

enum class Avancee { BaseCreee, ScriptsPasses, DuplicatasImportes, DonneesTransferees };

class TConvertRvbToSql {
public:
    // To the server of the installation. A failure is told.
    bool Connect();
    void Disconnect();
    bool IsConnected() const { return server_.isOpen(); }
    QString serveur() const { return account_.value(ConnectionKey::Server); }

    // Shows its progress. On false the company is as it was, and erreurs() says why unless the user
    // knows it already.
    bool Convertit(const DemandeConversion& demande, const std::function<void(Avancee)>& avancee);
    const QStringList& erreurs() const { return errors_; }
    // A line for each record that was set aside.
    const QStringList& ecartes() const { return asideTexts_; }
    // What stays of the former company and of the work, for the user to delete one day.
    const QStringList& restes() const { return leftovers_; }

    // The folder of the text files, for its owner only.
    static QString ConversionFolder(const QString& source, const QString& cible);

private:
    using Step = bool (TConvertRvbToSql::*)();
    bool run(const std::function<void(Avancee)>& avancee);
    bool fail(QStringView text, const QString& detail = {}, const QString& cause = {});
    bool forEachFile(QStringView label, const std::function<bool(const TableDescription&)>& work);

    bool VersionAJour();
    bool InitializeConversion();
    bool noteState(const QString& state);
    bool CreateWorkBase();
    bool ExportBase();
    bool CreateWorkTables();
    bool ExecuteProcessFile();
    bool CreateBaseSQL();
    bool RunBaseScripts();
    bool CorrectErrors();
    bool noteRecordsWithoutTable();
    bool ImportDuplicates();
    bool ImportData();
    bool importFile(const TableDescription& table);
    bool CheckConversion();
    bool compareFile(const TableDescription& table);
    bool FinishFiles();

    DemandeConversion request_;
    QStringList errors_;
    QStringList asideTexts_;
    QStringList leftovers_;

    TStringConnection account_;
    SqlConnection server_;
    std::optional<TPaieDBSQL> sqlBase_;
    std::optional<TPaieDBSQLODBC> odbcBase_;
    std::shared_ptr<ServerDatabase> target_;

    std::optional<ScopedBases> bases_;
    EngineDatabase* source_ = nullptr;

    QString folder_;
    QString mark_;  // of the databases that are this conversion's
    QString state_; // how far an earlier try went; empty when there was none
    std::map<QString, std::set<RecordNumber>> aside_; // by file
};

} // namespace ravo
