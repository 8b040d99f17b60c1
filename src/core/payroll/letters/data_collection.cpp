#include "core/payroll/letters/data_collection.h"

#include "core/platform/paths.h"
#include "core/platform/staged_file.h"
#include "core/runtime/program.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>

namespace ravo {

TDataCollection::TDataCollection(QStringList champs) : champs_(std::move(champs))
{
    QDir().mkpath(productPath("UTIL"));
    static int number = 0;
    fichier_ = productPath(QString("UTIL/TmpData_%1_%2_%3.txt")
                               .arg(userFileTag().trimmed())
                               .arg(QCoreApplication::applicationPid())
                               .arg(++number));
    writeLine(champs_);
}

TDataCollection::~TDataCollection()
{
    QFile::remove(fichier_);
}

void TDataCollection::AjouteEntite(const QString& nom, std::unique_ptr<TDataEntity> entite)
{
    entites_[nom.toUpper()] = std::move(entite);
}

TDataEntity* TDataCollection::entiteDe(const QString& champ) const
{
    const auto entity = entites_.find(champ.section('_', 0, 0).toUpper());
    return entity == entites_.end() ? nullptr : entity->second.get();
}

QString TDataCollection::valeur(const QString& champ)
{
    if (valeurs_.contains(champ))
        return valeurs_[champ];
    TDataEntity* entity = entiteDe(champ);
    return entity ? entity->ValeurChamp(champ.section('_', 1)) : valeurInconnue;
}

bool TDataCollection::isKnown(const QString& champ, const QString& valeur) const
{
    if (!valeur.isEmpty() || valeurs_.contains(champ))
        return valeur != valeurInconnue;
    TDataEntity* entity = entiteDe(champ);
    return !entity || entity->ConnaitChamp(champ.section('_', 1));
}

void TDataCollection::EcritEnregistrement()
{
    for (const auto& [name, entity] : entites_)
        entity->Charge();
    QStringList values;
    for (const QString& champ : champs_) {
        values << valeur(champ);
        if (!inconnus_.contains(champ) && !isKnown(champ, values.back()))
            inconnus_ << champ;
    }
    writeLine(values);
    valeurs_.clear();
}

// An empty value is a blank, so that a word processor keeps its column.
void TDataCollection::writeLine(const QStringList& values)
{
    for (QString value : values) {
        if (value.contains('"') || value.contains(';') || value.contains('\n'))
            value = '"' + value.replace('"', "\"\"") + '"';
        contenu_ += (value.isEmpty() ? QByteArray(" ") : value.toUtf8()) + ';';
    }
    if (!values.isEmpty())
        contenu_ += "\r\n";
}

void TDataCollection::Ferme()
{
    StagedFile file(fichier_, contenu_);
    if (!file.publish())
        fichier_.clear();
}

std::optional<std::vector<QStringList>> readFichierDeFusion(const QString& fichier)
{
    QFile file(fichier);
    if (!file.open(QIODevice::ReadOnly))
        return std::nullopt;
    std::vector<QStringList> lines;
    QStringList line;
    QString value;
    bool quoted = false;
    const QString text = QString::fromUtf8(file.readAll());
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        if (c == '"' && quoted && text.mid(i + 1, 1) == "\"")
            value += text[++i];
        else if (c == '"' && (quoted || value.isEmpty()))
            quoted = !quoted;
        else if (quoted || (c != ';' && c != '\n' && c != '\r'))
            value += c;
        else if (c == ';')
            line << std::exchange(value, {});
        else if (c == '\n')
            lines.push_back(std::exchange(line, {}));
    }
    return lines;
}

} // namespace ravo
