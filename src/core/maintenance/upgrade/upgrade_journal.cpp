#include "core/maintenance/upgrade/upgrade_journal.h"

#include "core/runtime/file_names.h"
#include "core/runtime/files.h"
#include "core/runtime/program.h"
#include "core/runtime/trace.h"

#include <QFile>

namespace ravo {

bool JournalMiseAJour::echoue(const QString& line)
{
    DEBUGW_EcritTrace(line);
    lines_ << "ÉCHEC : " + line;
    return false;
}

bool JournalMiseAJour::refuse(const RecordFile& file)
{
    const auto& name = file.table().name;
    return echoue(QString("%1, enregistrement %2 : écriture refusée")
                      .arg(QString::fromUtf8(name.data(), qsizetype(name.size())))
                      .arg(file.recordNumber()));
}

bool JournalMiseAJour::stop()
{
    lines_.clear();
    return false;
}

QString JournalMiseAJour::ecris(const QString& base, const QString& version) const
{
    const QString path = withoutExtension(base) + "_MAJ" + VersionBase.toString() + ".TXT";
    if (lines_.isEmpty()) {
        // What a former attempt left no longer holds.
        QFile::remove(path);
        return {};
    }
    QStringList all{version.trimmed()};
    all << lines_;
    return replaceFile(path, all.join("\r\n").toUtf8() + "\r\n") ? path : QString();
}

JournalMiseAJour& journalMiseAJour()
{
    static JournalMiseAJour journal;
    return journal;
}

} // namespace ravo
