// What an upgrade or an import could not do or carry, for whoever must complete it by hand. It ends
// as a text file beside the company.
#pragma once

#include "core/database/record_file.h"

#include <QStringList>

namespace ravo {

class JournalMiseAJour {
public:
    // A record or a value that is not carried: the run goes on.
    void note(const QString& line) { lines_ << line; }
    // Why the run fails. Answers false.
    bool echoue(const QString& line);
    // The same for a record that the file refuses.
    bool refuse(const RecordFile& file);
    // The user asked to stop: nothing is to be explained. Answers false.
    bool stop();

    bool isEmpty() const { return lines_.isEmpty(); }
    const QStringList& lines() const { return lines_; }

    // "<folder><name>_MAJ370.TXT". The first line is the company's version. Answers the path, or
    // nothing when there is nothing to say or the file cannot be written.
    QString ecris(const QString& base, const QString& version) const;

private:
    QStringList lines_;
};

// That of the run in progress.
JournalMiseAJour& journalMiseAJour();

} // namespace ravo
