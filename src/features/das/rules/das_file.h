// The annual DAS file, made from what was prepared and corrected: fixed records of blocks of 128
// characters, by establishment. It is built whole before anything is written.
#pragma once

#include "features/das/rules/volumes.h"

#include <array>
#include <functional>
#include <vector>

namespace ravo {

// Whom the file declares. The establishments' own kind (ET_TypeDas) says in which they are.
enum class ModeDAS {
    Salaires = 0,
    SalairesEtHonoraires = 1,
    Honoraires = 2,
    Tous = 3,
    HonorairesSeuls = 4
};

struct OptionsFichierDAS {
    ModeDAS mode = ModeDAS::Tous;
    bool blocsCourts = false; // 120 characters, each record padded to 672
    int support = 0;
    QString siret; // of the sender, then his contact
    QString nom;
    QString prenom;
    QString renseignements;
    QString texte;
    bool emetteurParEtablissement = false;
};

struct RemarqueFichierDAS {
    QString qui;
    QString texte;
    int gravite = 0; // 3 is the worst; 0 for a mere remark
};

struct TotauxDAS {
    double baseBrute = 0;
    double baseCsg = 0;
    double nonDeduites = 0;
    double nonDeduitesNegatives = 0;
};

struct FichierDAS {
    QString refus; // why there is no file; empty when there is one
    QByteArray contenu;
    // Whether another file already declares the same, even if it was corrected since.
    std::function<bool(const QByteArray& existant)> estDans;
    std::vector<RemarqueFichierDAS> remarques;

    int etablissements = 0;
    int salaries = 0;
    int salariesNegatifs = 0;
    int beneficiaires = 0;
    int volumes = 1; // of its medium, once written
    TotauxDAS totaux;
    std::array<double, 9> totauxDeLaCaisse{}; // of a fund's file, in the order of montantsDe()
};

FichierDAS BDAS_G_ConstruitFichier(const OptionsFichierDAS& options);

// "TRANSFERT/DADS26.TXT", or "SIRZN26.TXT" with short blocks, for the year that was prepared.
QString BDAS_G_CheminFichier(bool blocsCourts);
// Several companies may declare in one file: the new declaration then takes the place of the end
// record of `existant`, and adds its own. Empty when that is no such file.
QByteArray BDAS_G_AjouteAuFichier(const QByteArray& existant, const FichierDAS& fichier,
                                  bool blocsCourts);
// Replaces an earlier file, and notes the date once all is written.
[[nodiscard]] EcritureVolumes BDAS_G_EcritFichier(const QByteArray& contenu, const QString& chemin,
                                                  bool blocsCourts);

} // namespace ravo
