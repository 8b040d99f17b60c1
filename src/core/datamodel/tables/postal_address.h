// An address as an envelope has it.
#pragma once

#include <QStringList>

namespace ravo {

// A line for each part that is filled in, under whatever the name above leaves to say.
template <typename Adresse>
QString adressePostale(const Adresse& adresse, const QString& suiteDuNom = {})
{
    const QString ville = adresse.CodePostal.text() + ' ' + adresse.Commune.text();
    QStringList lignes;
    for (const QString& ligne : {suiteDuNom, adresse.Rue1.text(), adresse.Rue2.text(), ville}) {
        if (!ligne.trimmed().isEmpty())
            lignes << ligne.trimmed();
    }
    return lignes.join('\n');
}

} // namespace ravo
