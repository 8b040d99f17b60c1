#include "core/printing/file_dialogs.h"

#include "core/platform/paths.h"
#include "core/runtime/interaction.h"

#include <QDir>
#include <QFileInfo>

namespace ravo {

namespace {

QString filterFor(const QString& extension)
{
    const auto filter = [](const QString& label, const QString& suffix) {
        return QString("%1 (*.%2 *.%3);;").arg(label, suffix.toLower(), suffix.toUpper());
    };
    const QString kind = extension.toLower();
    const QString own = kind.isEmpty() || kind == "xml" || kind == "txt"
                            ? QString()
                            : filter("Fichiers par défaut", kind);
    return own + (kind == "xml" ? filter("Fichiers XML", "xml") : filter("Fichiers Texte", "txt")) +
           "Tous les fichiers (*)";
}

QString existingFolder(const QString& folder)
{
    return withFinalSlash(!folder.isEmpty() && QDir(folder).exists() ? QDir(folder).absolutePath()
                                                                     : RepertoireCourant());
}

bool ask(const FileRequest& request, QString& name)
{
    const std::optional<QString> chosen = interaction().chooseFile(request);
    if (chosen)
        name = request.kind == FileRequest::Folder ? withFinalSlash(*chosen) : *chosen;
    return chosen.has_value();
}

} // namespace

bool DemandeNomFichier(ModeFichier mode, QString& nom, const QString& titre)
{
    const QFileInfo proposed(resolvePath(nom));
    // A name without an extension is a folder; a pattern only chooses the filter.
    const bool folder = !proposed.fileName().contains(u'.');
    const bool pattern = proposed.baseName().isEmpty() || proposed.fileName().contains(u'*');
    const QString start = existingFolder(folder ? proposed.filePath() : proposed.path()) +
                          (folder || pattern ? QString() : proposed.fileName());
    return ask({mode == ModeFichier::Ouvrir ? FileRequest::Open : FileRequest::Save, titre, start,
                filterFor(proposed.suffix())},
               nom);
}

bool SAISIVOL_ChoisitDossier(QString& nom, const QString& titre)
{
    return ask({FileRequest::Folder, titre, existingFolder(resolvePath(nom)), {}}, nom);
}

} // namespace ravo
