// Puts the open company in SQL mode without a server, to see which requests the program builds.
#pragma once

#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/database/record_backend.h"
#include "core/database/sql/request.h"
#include "core/platform/paths.h"
#include "support/core/sandbox.h"

#include <QDir>
#include <QRegularExpression>

namespace ravo::test {

class RequestRecorder {
public:
    RequestRecorder() { GSOC_DonneBases().connexion = 1; }
    ~RequestRecorder() { GSOC_DonneBases().connexion = 0; }

    void defineRequest(int number, const QByteArray& text) const
    {
        QDir().mkpath(productPath("REQUETES"));
        writeFile(productPath(QStringLiteral("REQUETES/SQL%1.TXT").arg(number)), text);
    }

    // From now on the file has no record, and notes the requests that it is given.
    void watch(const RecordFile& file)
    {
        file.attach(std::make_unique<Backend>(file.table(), *this));
    }

    std::vector<SqlRequest> requests; // without their comment lines
    bool failing = false;

private:
    struct Backend : RecordBackend {
        Backend(const TableDescription& table, RequestRecorder& recorder)
            : table_(table), recorder_(recorder)
        {
        }

        void prepare(const SqlRequest& request) override
        {
            static const QRegularExpression comment("--.*\n");
            recorder_.requests.push_back(
                {QString(request.text).remove(comment).simplified(), request.values});
            if (recorder_.failing)
                FixeStatutFichier(Status::Failed);
        }
        void prepareBatch(std::span<const RecordFile>, const SqlRequest& request) override
        {
            prepare(request);
        }
        void runProcedure(const SqlRequest& request) override { prepare(request); }

        const TableDescription& table() const override { return table_; }
        Status first(RecordBytes, int) override { return Status::None; }
        Status last(RecordBytes, int) override { return Status::None; }
        Status next(RecordBytes, int) override { return Status::None; }
        Status previous(RecordBytes, int) override { return Status::None; }
        Status search(RecordBytes, int, bool) override { return Status::None; }
        Status create(RecordBytes, WriteMode) override { return Status::Refused; }
        Status modify(RecordBytes, WriteMode) override { return Status::RewriteRefused; }
        Status remove(RecordBytes, WriteMode) override { return Status::Refused; }
        FileCounts counts(bool) override { return {}; }
        RecordNumber currentRecord() const override { return 0; }
        Status lock(RecordBytes, RecordNumber) override { return Status::Gone; }
        Status unlock(RecordNumber) override { return Status::Done; }

        const TableDescription& table_;
        RequestRecorder& recorder_;
    };
};

} // namespace ravo::test
