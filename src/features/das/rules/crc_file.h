// The annual file of a supplementary pension fund, made from its prepared lines: records of 564
// characters, by establishment. It is built whole before anything is written.
#pragma once

#include "features/das/rules/crc_preparation.h"
#include "features/das/rules/das_file.h"

namespace ravo {

struct OptionsFichierCRC {
    int caisse = 0;
    QString siret; // of the sender, then his contact
    QString nom;
    QString prenom;
    QString renseignements;
    QString institution; // both empty: those of the fund's lines
    QString contrat;
    QChar codeEntete = u'6';
};

FichierDAS BCRC_G_ConstruitFichier(const OptionsFichierCRC& options);

// "TRANSFERT/CRC26.TXT", for the year that was prepared.
QString BCRC_G_CheminFichier(int caisse);
// The declarations of several funds may go in one file: the new one then takes the place of the end
// record of `existant`, and adds its own. Empty when that is no such file in the same currency.
QByteArray BCRC_G_AjouteAuFichier(const QByteArray& existant, const FichierDAS& fichier);
[[nodiscard]] EcritureVolumes BCRC_G_EcritFichier(const QByteArray& contenu, const QString& chemin);

} // namespace ravo
