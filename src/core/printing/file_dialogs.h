// The file and folder dialogs of exports and imports. Each answers whether the user accepted, and
// changes `nom` only then.
#pragma once

#include <QString>

namespace ravo {

enum class ModeFichier { Ouvrir = 1, Enregistrer = 2 };

// The filter follows the extension of the name proposed: XML, text, or that extension.
bool DemandeNomFichier(ModeFichier mode, QString& nom, const QString& titre = {});

// The folder ends with "/".
bool SAISIVOL_ChoisitDossier(QString& nom, const QString& titre = {});

} // namespace ravo
