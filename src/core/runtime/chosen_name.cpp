#include "core/runtime/chosen_name.h"

#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

#include <QRegularExpression>

namespace ravo {

bool hasExtension(const QString& path)
{
    static const QRegularExpression extension("\\.[A-Za-z][A-Za-z0-9]{1,4}$");
    return fileNameOf(path).contains(extension);
}

std::optional<QString> completedName(const QString& path, const QString& extension)
{
    if (extension.isEmpty() || hasExtension(path))
        return path;
    const QString completed = path + extension;
    const bool free =
        DOS_ChercheFichiers(completed).isEmpty() ||
        MAIN_AfficheBoite(Boite::Question, programText(u"BASECA").arg(fileNameOf(completed)),
                          programText(u"BASECB")) == Reponse::Oui;
    return free ? std::optional(completed) : std::nullopt;
}

} // namespace ravo
