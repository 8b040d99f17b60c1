// The reader of print masks, import formats and forms: files of bytes whose lines end with CR LF.
#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

namespace ravo {

// A copy is cheap and keeps its own place, so a caller reads ahead on a copy.
class LecteurLignes {
public:
    static constexpr int longueurMax = 133;

    // In masks and formats a line "@" begins with a binary descriptor, which may hold CR LF.
    enum Content { PlainLines, WithDescriptors };

    LecteurLignes() = default;
    explicit LecteurLignes(QByteArray bytes, Content content = PlainLines);

    // Nothing when the file cannot be read. A relative name is under the product folder.
    static std::optional<LecteurLignes> fromFile(const QString& name, Content content = PlainLines);

    // The next line without its CR LF, cut to `maxLength`; nothing at the end. A lone CR or LF is
    // an ordinary character, and a last line with no CR LF is not a line.
    std::optional<QByteArray> LitLigne(int maxLength = longueurMax);

    // Whether the last read found no line.
    bool finDeFichier() const { return ended_; }

    void Rembobine() { seek(0); }
    qsizetype position() const { return position_; }
    void seek(qsizetype position);
    qsizetype size() const { return bytes_.size(); }

private:
    qsizetype binaryLength() const;

    QByteArray bytes_;
    Content content_ = PlainLines;
    qsizetype position_ = 0;
    bool ended_ = false;
};

// Opens a form; beeps when it cannot.
std::optional<LecteurLignes> LecteurLignes_Ouvre(const QString& name);

} // namespace ravo
