// An address as an envelope has it.
#pragma once

#include <QStringList>

namespace ravo {

// A line for each part that is filled in.
template <typename Adresse>
QString adressePostale(const Adresse& adresse)
{
    const QString ville = adresse.CodePostal.text() + ' ' + adresse.Commune.text();
    QStringList lignes;
    for (const QString& ligne : {adresse.Rue1.text(), adresse.Rue2.text(), ville}) {
        if (!ligne.trimmed().isEmpty())
            lignes << ligne.trimmed();
    }
    return lignes.join('\n');
}

} // namespace ravo
