#include "toolkit/fields/displays/picture.h"

#include "core/platform/paths.h"
#include "core/runtime/texts.h"
#include "toolkit/windows/icons.h"

#include <QBuffer>
#include <QDateTime>
#include <QFileInfo>
#include <QFrame>
#include <QImageReader>
#include <QPainter>
#include <QStyle>

namespace ravo {
namespace {

constexpr int iconSide = 32;
constexpr int usualSide = 120;
constexpr int inset = 12; // around the icon that stands for a missing picture

QPixmap readPicture(const QString& path)
{
    QImageReader reader(path);
    reader.setDecideFormatFromContent(true);
    reader.setAutoTransform(true); // a photograph taken with the camera on its side
    return QPixmap::fromImageReader(&reader);
}

} // namespace

// Decoders fill what is missing with anything. So a picture is whole when what follows its file
// changes nothing in it.
QImage readWholePicture(const QByteArray& file)
{
    const auto followedBy = [&](char filler) {
        constexpr int more = 1 << 16;
        QByteArray bytes = file + QByteArray(more, filler);
        QBuffer buffer(&bytes);
        QImageReader reader(&buffer);
        reader.setDecideFormatFromContent(true);
        reader.setAutoTransform(true);
        return reader.read();
    };
    const QImage picture = followedBy('\0');
    return picture == followedBy('U') ? picture : QImage();
}

TPicture::TPicture(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), genre_(Genre(item.number("Genre"))),
      colour_(item.attribute("Couleur"))
{
    // The area only keeps the room and draws the frame; the picture shows through it.
    auto* area = new QFrame;
    const int side = genre_ == Genre::Icone ? iconSide : usualSide;
    area->setFixedSize(item.number("W", side), item.number("H", side));
    if (item.flag("Cadre", genre_ == Genre::Panneau))
        area->setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
    setEditor(area);
}

QString TPicture::ResoutNom(const QString& value)
{
    QString name = value.trimmed();
    if (name.contains(u'%')) {
        bool numbered = false;
        const int number = QString(name).remove(u'%').toInt(&numbered);
        if (numbered)
            name = LibelleCodeIM(number);
    }
    return name.startsWith(".\\") ? productPath(name.mid(2)) : name;
}

void TPicture::AfficheDonnee()
{
    const QString name = ResoutNom(donnee().text());
    if (genre_ == Genre::Image || genre_ == Genre::ImageBis || genre_ == Genre::Icone) {
        picture_ = icon(name).pixmap(genre_ == Genre::Icone ? QSize(iconSide, iconSide)
                                                            : editor()->size());
    } else if (genre_ != Genre::Panneau) {
        const QFileInfo file(productPath(name));
        const QString version = file.filePath() + file.lastModified().toString(Qt::ISODateWithMs);
        if (std::exchange(loaded_, version) != version)
            picture_ = file.isFile() ? readPicture(file.filePath()) : QPixmap();
    }
    if (genre_ == Genre::TailleReelle && !picture_.isNull())
        editor()->setFixedSize(picture_.size());
    update();
}

void TPicture::FixeCouleur(const QColor& colour)
{
    colour_ = colour;
    update();
}

QRect TPicture::placeIn(const QRect& area) const
{
    QSize size = picture_.deviceIndependentSize().toSize();
    if (genre_ == Genre::Coin)
        return {area.topLeft(), size};
    if (genre_ != Genre::Icone)
        size.scale(area.size(), Qt::KeepAspectRatio);
    return QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, size, area);
}

void TPicture::paintEvent(QPaintEvent*)
{
    const QRect area = editor()->contentsRect().translated(editor()->pos());
    QPainter painter(this);
    painter.setClipRect(area);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    if (colour_.isValid())
        painter.fillRect(area, colour_);
    if (picture_.isNull() && item().has("Vide"))
        icon(item().attribute("Vide"))
            .paint(&painter, area.adjusted(inset, inset, -inset, -inset), Qt::AlignCenter,
                   QIcon::Disabled);
    else
        painter.drawPixmap(placeIn(area), picture_);
}

} // namespace ravo
