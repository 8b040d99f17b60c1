#include "features/exchange/rules/exchange_lines.h"

#include "core/forms/named_values.h"
#include "core/platform/paths.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"

#include <QFile>

namespace ravo {
namespace {

constexpr int decimalesDesMontants = 6;

QString echappe(QString texte)
{
    while (texte.endsWith(u' '))
        texte.chop(1);
    return texte.replace('\\', "\\\\")
        .replace('\t', "\\t")
        .replace('\r', "\\r")
        .replace('\n', "\\n");
}

// Of any field of a record.
QString texteDe(const ValueRef& valeur)
{
    if (valeur.type() == ValueRef::Type::Day)
        return Exter_DateTexte(DayNumber(valeur.integer()));
    if (valeur.isReal())
        return Exter_FormateNombre(valeur.number(), decimalesDesMontants);
    return valeur.isInteger() ? QString::number(valeur.integer()) : valeur.text();
}

} // namespace

LignesEchange::LignesEchange(const QString& chemin) : fichier_(chemin)
{
    QFile description(dataFolder() + "exchange/ECHANGE.txt");
    if (!description.open(QIODevice::ReadOnly)) {
        erreur_ = description.fileName() + " : " + description.errorString();
        return;
    }
    // "CAISSE Code F_KES.KE_Siret", then a comment
    while (!description.atEnd()) {
        const QString ligne = QString::fromUtf8(description.readLine()).section('#', 0, 0);
        const QStringList mots = ligne.simplified().split(' ', Qt::SkipEmptyParts);
        if (!mots.isEmpty())
            champs_[mots[0]] = mots.mid(1);
    }
}

void LignesEchange::writeLigne(const char* ligne, Valeurs valeurs, const std::vector<Fiche>& fiches)
{
    const auto champs = champs_.find(ligne);
    if (champs == champs_.end()) {
        erreur_ = QString("La ligne %1 n'est pas décrite.").arg(QString(ligne));
        return;
    }
    QString texte = ligne;
    for (const QString& champ : champs->second)
        texte += '\t' + echappe(valeur(champ, valeurs, fiches));
    fichier_.write((texte + '\n').toUtf8());
}

QString LignesEchange::valeur(const QString& champ, Valeurs valeurs,
                              const std::vector<Fiche>& fiches)
{
    for (const auto& [nom, valeur] : valeurs) {
        if (champ == QLatin1StringView(nom))
            return valeur;
    }
    const std::string record = recordOfName(champ).toStdString();
    for (const Fiche& fiche : fiches) {
        if (fiche.table.name != record)
            continue;
        const auto [description, isNew] = descriptions_.try_emplace(champ);
        if (isNew)
            description->second = fieldOfName(fiche.table, champ);
        if (description->second)
            return texteDe(fieldValue(fiche.octets, *description->second));
    }
    erreur_ = QString("Le champ %1 n'est pas connu.").arg(champ);
    return {};
}

QString Exter_DateTexte(DayNumber jour)
{
    return jour == 0 ? QString() : toQDate(jour).toString(Qt::ISODate);
}

QString Exter_FormateNombre(double valeur, int decimales)
{
    // QString::number never follows the user's settings.
    QString texte = QString::number(ArrondiDecimales(decimales, valeur), 'f', decimales);
    if (texte.contains('.')) {
        while (texte.endsWith('0'))
            texte.chop(1);
        if (texte.endsWith('.'))
            texte.chop(1);
    }
    return texte == "-0" ? "0" : texte;
}

QString nombreOuVide(int nombre)
{
    return nombre == 0 ? QString() : QString::number(nombre);
}

QString Exter_Marque(bool presente)
{
    return presente ? "K" : "";
}

QString sirenDe(const QString& siret)
{
    return siret.left(9);
}

QString nicDe(const QString& siret)
{
    return siret.mid(9, 5);
}

} // namespace ravo
