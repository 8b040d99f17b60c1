// The mask containers "<name>.MAS" and "<name>W.HLP": numbered character-mode screen images, each
// with its table of fields.
#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

namespace ravo {

class ConteneurMasques {
public:
    struct Masque {
        QByteArray image;
        QByteArray fieldTable; // 25 bytes a field
    };

    // Nothing when the file is missing or shorter than its index.
    static std::optional<ConteneurMasques> open(const QString& name);

    // The content of a container with no mask.
    static QByteArray emptyFile() { return QByteArray(2, '\0'); }

    int count() const;

    // Numbers start at 1. Nothing for an unused number or a mask that lies outside the file.
    std::optional<Masque> masque(int number) const;

private:
    QByteArray content_;
};

} // namespace ravo
