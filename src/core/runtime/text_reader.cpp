#include "core/runtime/text_reader.h"

#include "core/platform/paths.h"
#include "core/runtime/file_names.h"
#include "core/runtime/files.h"

#include <QFileInfo>

namespace ravo {

LecteurTexte::LecteurTexte(const QString& name, int maxLength, const QString& workingFolder)
    : file_(productPath(name)), maxLength_(maxLength)
{
    if (!workingFolder.isEmpty()) {
        const QString copy = productPath(withFinalSlash(workingFolder) + fileNameOf(name));
        // When the file already lies in the working folder, the "copy" would be the file itself.
        isCopy_ = QFileInfo(copy).canonicalFilePath() != QFileInfo(file_).canonicalFilePath() &&
                  VARINST_CopieFichier(name, copy);
        if (isCopy_)
            file_.setFileName(copy);
    }
    file_.open(QIODevice::ReadOnly);
}

LecteurTexte::~LecteurTexte()
{
    if (isCopy_)
        file_.remove();
}

std::optional<QByteArray> LecteurTexte::LitLigne()
{
    if (!file_.isOpen() || file_.atEnd())
        return std::nullopt;
    QByteArray line;
    char byte = 0;
    while (file_.getChar(&byte) && byte != '\r' && byte != '\n') {
        if (line.size() < maxLength_)
            line += byte;
    }
    if (byte != '\n' && file_.peek(1) == "\n")
        file_.getChar(nullptr);
    return line;
}

} // namespace ravo
