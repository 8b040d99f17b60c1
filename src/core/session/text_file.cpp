#include "core/session/text_file.h"

#include "core/database/own-format/own_files.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/files.h"
#include "core/runtime/program.h"
#include "core/session/records/F_TEXTE.h"

namespace ravo {
namespace {

bool fill(const QString& name, const KeyedTexts& texts)
{
    const File<F_TEXTE> file;
    if (!opened(SCREERFICHIER(F_TEXTE::table(), name, int(texts.size()))) ||
        !opened(SOUVRIR(file, name, true)))
        return false;
    for (const auto& [key, text] : texts) {
        file->TX_Cle = key;
        file->TX_Texte = text;
        if (!written(SCREER(file)))
            return false;
    }
    return true;
}

} // namespace

bool writeTextFile(const QString& name, const KeyedTexts& texts)
{
    const QString aside = name + ".NEW";
    if (fill(aside, texts) && RenameF(aside, name, true))
        return true;
    DeleteF(aside);
    return false;
}

std::optional<KeyedTexts> readTextFile(const QString& name)
{
    const File<F_TEXTE> file;
    if (!opened(SOUVRIRREPARER(file, name, true)))
        return std::nullopt;
    KeyedTexts texts;
    for (const F_TEXTE& record : records(file, 0))
        texts.emplace(record.TX_Cle.text().leftJustified(textKeyLength), record.TX_Texte.text());
    if (file.status() == Status::Failed)
        return std::nullopt;
    return texts;
}

QString nomFichierMessages()
{
    return PrefixeMessagesW() + ".MES";
}

bool MES_Ouvre()
{
    std::optional<KeyedTexts> texts = readTextFile(nomFichierMessages());
    if (!texts)
        return false;
    installProgramTexts(std::move(*texts));
    MES_ChargeTablesCodes();
    return true;
}

} // namespace ravo
