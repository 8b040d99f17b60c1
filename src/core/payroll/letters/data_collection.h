// The data file of a mail merge: a line of field names, then a line of values for each record. The
// values are quoted where they must be, and the file goes with its collection.
//
// A field is named after an entity and one of its values: "SALFICHE_Nom", "SALDIPLOME_Diplome_2".
// A caller that has the values by itself names them with no entity, through setValeur().
#pragma once

#include <QMap>
#include <QStringList>

#include <map>
#include <memory>
#include <optional>
#include <vector>

namespace ravo {

// What no entity knows. The word is the one that users of the letters are used to.
inline const QString valeurInconnue = "Indefined";

// A family of values about the record being merged.
class TDataEntity {
public:
    virtual ~TDataEntity() = default;

    // Another record is being merged.
    virtual void Charge() {}
    virtual QString ValeurChamp(const QString& nom) = 0;
    // False for one whose empty value hides that there is none.
    virtual bool ConnaitChamp(const QString& /*nom*/) { return true; }
};

class TDataCollection {
public:
    // For these fields, in a new file of the folder "UTIL".
    explicit TDataCollection(QStringList champs);
    ~TDataCollection();
    TDataCollection(const TDataCollection&) = delete;

    void AjouteEntite(const QString& nom, std::unique_ptr<TDataEntity> entite);
    // In the next record.
    void setValeur(const QString& champ, const QString& valeur) { valeurs_[champ] = valeur; }

    void EcritEnregistrement();
    // When it cannot be written whole, there is no file, and the merge says so.
    void Ferme();
    const QString& fichier() const { return fichier_; }
    // Fields of the records so far that no entity knows.
    const QStringList& champsInconnus() const { return inconnus_; }

private:
    TDataEntity* entiteDe(const QString& champ) const;
    QString valeur(const QString& champ);
    bool isKnown(const QString& champ, const QString& valeur) const;
    void writeLine(const QStringList& values);

    QStringList champs_;
    QStringList inconnus_;
    QString fichier_;
    QByteArray contenu_;
    std::map<QString, std::unique_ptr<TDataEntity>> entites_; // by name in capitals
    QMap<QString, QString> valeurs_;
};

// The lines of such a file, the names first; nothing when it cannot be read.
std::optional<std::vector<QStringList>> readFichierDeFusion(const QString& fichier);

} // namespace ravo
