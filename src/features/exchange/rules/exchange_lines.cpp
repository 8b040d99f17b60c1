#include "features/exchange/rules/exchange_lines.h"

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

} // namespace

LignesEchange::LignesEchange(const QString& chemin) : fichier_(chemin)
{
    QFile description(dataFolder() + "exchange/ECHANGE.txt");
    if (!description.open(QIODevice::ReadOnly)) {
        erreur_ = description.fileName() + " : " + description.errorString();
        return;
    }
    // "31 SALARIE F_SAL.SA_Matricule 231.30"
    while (!description.atEnd()) {
        const QString ligne = QString::fromUtf8(description.readLine()).section('#', 0, 0);
        const QStringList mots = ligne.split(' ', Qt::SkipEmptyParts);
        if (mots.size() >= 2)
            blocs_[mots[0].toInt()] = {mots[1].trimmed(), mots.mid(2)};
    }
    for (auto& [numero, bloc] : blocs_) {
        for (QString& champ : bloc.champs)
            champ = champ.trimmed();
        bloc.champs.removeAll(QString());
    }
}

void LignesEchange::ecrit(int numero)
{
    const auto bloc = blocs_.find(numero);
    if (bloc == blocs_.end()) {
        erreur_ = QString("Le bloc %1 n'est pas décrit.").arg(numero);
        return;
    }
    QString ligne = bloc->second.nom;
    for (const QString& champ : bloc->second.champs)
        ligne += '\t' + echappe(valeur(champ));
    fichier_.write((ligne + '\n').toUtf8());
}

QString LignesEchange::valeur(const QString& champ) const
{
    if (!champ[0].isDigit())
        return texteEchange(noms({.NomDonnee = champ}));
    const Valeur cle{champ.section('.', 0, 0).toInt(), champ.section('.', 1).toInt()};
    const auto donnee = valeurs_.find(cle);
    return donnee == valeurs_.end() ? QString() : donnee->second;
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

QString texteEchange(const ValueRef& valeur)
{
    if (valeur.type() == ValueRef::Type::Day)
        return Exter_DateTexte(DayNumber(valeur.integer()));
    if (valeur.isReal())
        return Exter_FormateNombre(valeur.number(), decimalesDesMontants);
    return valeur.isInteger() ? QString::number(valeur.integer()) : valeur.text();
}

} // namespace ravo
