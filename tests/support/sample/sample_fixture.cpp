#include "support/sample/sample_fixture.h"

#include "core/database/sql/server/installation.h"
#include "core/datamodel/company/company_opening.h"
#include "core/platform/paths.h"

#include <QDirIterator>
#include <QLockFile>

#include <filesystem>

namespace ravo::test {
namespace {

namespace fs = std::filesystem;

// A copy is as good as new while neither the program nor its data have changed.
QDateTime lastChange()
{
    QDateTime last = QFileInfo(QCoreApplication::applicationFilePath()).lastModified();
    for (QDirIterator files(dataFolder(), QDir::Files, QDirIterator::Subdirectories);
         files.hasNext();)
        last = std::max(last, files.nextFileInfo().lastModified());
    return last;
}

// Its database and the folders beside it.
void copyCompany(const QString& name, const QDir& from, const QDir& to)
{
    for (const QString& entry : from.entryList({name + ".*"}))
        fs::copy(from.filePath(entry).toStdString(), to.filePath(entry).toStdString(),
                 fs::copy_options::recursive | fs::copy_options::overwrite_existing);
}

} // namespace

void provideSample(SampleCompany company)
{
    if (ADO_TypeBase() >= 0)
        return createSampleCompany(company);

    const QFileInfo database(sampleCompanyPath(company));
    const QString name = database.baseName();
    const QString model = QCoreApplication::applicationFilePath() + '-' + name;
    const QFileInfo complete(model + "/complete");
    QLockFile lock(model + ".lock");
    lock.setStaleLockTime(0);
    lock.lock();
    if (complete.exists() && complete.lastModified() > lastChange())
        return copyCompany(name, model, database.dir());

    createSampleCompany(company);
    QDir(model).removeRecursively();
    QDir().mkpath(model);
    copyCompany(name, database.dir(), model);
    QFile(complete.filePath()).open(QIODevice::WriteOnly);
}

OpenSample::OpenSample(SampleCompany company)
{
    provideSample(company);
    if (!openCompany(sampleCompanyPath(company)))
        throw std::runtime_error("the sample company does not open");
}

OpenSample::~OpenSample()
{
    closeCompany();
}

} // namespace ravo::test
