// Reads import files and scripts line by line. A line ends with CR LF, CR or LF.
#pragma once

#include <QFile>
#include <QString>

#include <optional>

namespace ravo {

class LecteurTexte {
public:
    // With a working folder, a file that lies elsewhere is read from a copy made there, which the
    // reader deletes. Longer lines are cut to `maxLength`.
    explicit LecteurTexte(const QString& name, int maxLength = 255,
                          const QString& workingFolder = {});
    ~LecteurTexte();

    explicit operator bool() const { return file_.isOpen(); }

    // Nothing once the file is exhausted. A last line with no line end is still a line.
    std::optional<QByteArray> LitLigne();

    qint64 position() const { return file_.pos(); }
    void Positionne(qint64 position) { file_.seek(position); }

private:
    QFile file_;
    int maxLength_;
    bool isCopy_ = false;
};

} // namespace ravo
