// Letters made of a word-processor template (.docx) and a data file. A merge field takes its value
// in its own formatting, wherever it stands: in the text, a table, a header or a footer. So does a
// condition on such values. The other fields stay, and the link to a data source goes.
//
//     TQNOLEWord letter;
//     if (letter.Ouvre("COURRIER/attestation.docx")) {
//         ... write the values of letter.champs() to `donnees` ...
//         done = letter.Fusionne(donnees, "UTIL/attestation.docx");
//     }
//     if (!done) tell(letter.erreur());
#pragma once

#include <QMap>
#include <QStringList>

#include <vector>

namespace ravo {

class TQNOLEWord {
public:
    // False for a document that cannot be read, that has no merge field, or one that cannot be
    // worked out.
    bool Ouvre(const QString& modele);
    // As the template names them, in order; each once.
    const QStringList& champs() const { return champs_; }

    // Every record of the data file in one document, each starting a page.
    bool Fusionne(const QString& donnees, const QString& document);
    // One document for each record; the last names may be missing.
    bool FusionneSepares(const QString& donnees, const QStringList& documents);

    const QString& erreur() const { return erreur_; }

private:
    using Record = QStringList; // in the order of champs()

    // The text of a part, cut where the values go.
    struct Part {
        std::vector<QString> pieces; // one more than the fields
        std::vector<QString> fields; // their instructions (merge_fields.h)
    };

    QString fill(const Part& part, const Record& record) const;
    bool readRecords(const QString& donnees, std::vector<Record>& records);
    bool addPart(const QString& name, const QByteArray& content);
    Part cut(const QString& text);
    bool write(const QString& document, const std::vector<Record>& records);
    QString body(const std::vector<Record>& records, QMap<QString, QByteArray>& files) const;
    bool fails(const char* key, const QString& parameter = {});

    QMap<QString, QByteArray> files_; // those of the template that stay as they are
    QMap<QString, Part> parts_;       // those that have fields
    QStringList champs_;
    QString modele_;
    QString erreur_;
};

// Where to write a new letter: in this folder, by default "UTIL", under a name that any system
// takes, that is free and that is not among `pris`.
QString nomDeCourrier(const QString& nom, const QString& dossier = {},
                      const QStringList& pris = {});

} // namespace ravo
