#include "toolkit/screens/media/multimedia_field.h"

#include "core/platform/module_path.h"
#include "core/platform/paths.h"
#include "core/platform/staged_file.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/trace.h"
#include "toolkit/screens/bars/toolbar.h"
#include "toolkit/screens/media/media_player.h"
#include "toolkit/windows/icons.h"
#include "toolkit/windows/screen_window.h"

#include <QApplication>
#include <QDir>
#include <QLabel>
#include <QLibrary>
#include <QMouseEvent>
#include <QPointer>
#include <QVBoxLayout>

namespace ravo {
namespace {

enum Commande { Arreter = 60101, Jouer, Suspendre, Enregistrer };

constexpr int recordedTime = 2000;
constexpr QSize usualSize(240, 135);
const QString boxTitle = "Sound Demo";

QPointer<TQNMultimedia> playing;

} // namespace

// Once loaded, the module stays: it brings types of its own to Qt.
LecteurMedia* TQNMultimedia::lecteur()
{
    static const auto create = reinterpret_cast<FabriqueDeLecteur*>(
        QLibrary::resolve(modulePath("MULTIMEDIA.DLL"), "CreeLecteurMedia"));
    static QPointer<LecteurMedia> only;
    if (only || !create)
        return only;
    only = create(qApp);
    only->image = [](const QImage& image) {
        if (playing)
            playing->display(image);
    };
    only->enregistrement = [](const QByteArray& wav) {
        if (playing)
            playing->keep(wav);
    };
    only->fin = [] {
        DEBUGW_EcritTrace(u" TQNMultimedia.MciNotify ");
        if (playing)
            playing->Arrete();
    };
    only->echec = [](const QString& reason) {
        if (playing)
            playing->echoue(reason);
    };
    return only;
}

TQNMultimedia::TQNMultimedia(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), genre_(Genre(item.number("Genre"))), image_(new QLabel)
{
    image_->setMinimumSize(item.number("W", usualSize.width()),
                           item.number("H", usualSize.height()));
    image_->setAlignment(Qt::AlignTop | Qt::AlignLeft);
    image_->setWordWrap(true);
    image_->installEventFilter(this);
    display({});
    auto* area = new QWidget;
    auto* column = new QVBoxLayout(area);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(image_);
    column->addWidget(CreeBarre());
    setEditor(area);
}

TQNMultimedia::~TQNMultimedia()
{
    Arrete();
}

QString TQNMultimedia::nomBarre() const
{
    return QString("ECRAN%1_M%2").arg(ecran().NumeroEcran()).arg(int(genre_));
}

QToolBar* TQNMultimedia::CreeBarre()
{
    BarDefinition definition = barDefinition(nomBarre());
    if (definition.tools.empty())
        definition = barDefinition("MediaBarStandard");
    auto* bar = new TToolbar(definition, [this](const LigneMenu& row) {
        auto* action = new QAction(this);
        dressAction(*action, row);
        connect(action, &QAction::triggered, this, [this, command = row.command.number] {
            switch (command) {
            case Arreter:
                return Arrete();
            case Jouer:
                return Joue();
            case Suspendre:
                return Pause();
            case Enregistrer:
                return EnregistreSon();
            }
        });
        return action;
    });
    bar->setIconSize({16, 16});
    bar->setEnabled(lecteur() != nullptr);
    return bar;
}

// Once the screen shows, since it may open a box.
void TQNMultimedia::Actualise()
{
    if (!std::exchange(verifie_, true))
        QMetaObject::invokeMethod(
            this, [this] { VerifiePeripherique(); }, Qt::QueuedConnection);
}

void TQNMultimedia::VerifiePeripherique()
{
    const bool sound = genre_ == Genre::SoundWave || genre_ == Genre::SoundMIDI;
    if (sound && lecteur() && !lecteur()->hasSortie())
        interaction().showError(boxTitle, genre_ == Genre::SoundMIDI
                                              ? "No MIDI Output device is available"
                                              : "No Wave Output device is available");
}

bool TQNMultimedia::joue() const
{
    return playing == this;
}

void TQNMultimedia::Joue()
{
    if (joue())
        return Arrete();
    if (genre_ == Genre::Scanner)
        return echoue("Les scanners ne sont pas pris en charge.");
    const QString path = productPath(fichier_);
    if (!QFileInfo(path).isFile())
        return echoue("Ce fichier n'existe pas.");
    play(path);
}

// One plays or records at a time. False without the module.
bool TQNMultimedia::takeLecteur()
{
    if (playing)
        playing->Arrete();
    if (lecteur())
        playing = this;
    return joue();
}

void TQNMultimedia::play(const QString& fichier)
{
    if (takeLecteur())
        lecteur()->play(fichier);
}

void TQNMultimedia::EnregistreSon()
{
    if (joue())
        return Arrete();
    if (genre_ == Genre::SoundWave && takeLecteur())
        lecteur()->record(recordedTime);
}

// What was recorded stays in the user's work folder, and is played back.
void TQNMultimedia::keep(const QByteArray& wav)
{
    const QString folder = productPath("Util/TempM" + userFileTag());
    const QString path = folder + "/toto.wav";
    QDir().mkpath(folder);
    if (StagedFile file(path, wav); !file.publish())
        return echoue(file.failure());
    play(path);
}

void TQNMultimedia::Arrete()
{
    if (!joue())
        return;
    DEBUGW_EcritTrace(u" TQNMultimedia.ActionStop ");
    playing = nullptr;
    enPause_ = false;
    lecteur()->stop();
    display({});
}

void TQNMultimedia::Pause()
{
    if (!joue())
        return;
    enPause_ = !enPause_;
    lecteur()->pause(enPause_);
}

void TQNMultimedia::echoue(const QString& raison)
{
    Arrete();
    interaction().showError(boxTitle, fichier_.isEmpty() ? raison : fichier_ + '\n' + raison);
}

// The icon of the field stands there when nothing plays.
void TQNMultimedia::display(const QImage& image)
{
    constexpr int iconSide = 48;
    if (!lecteur())
        image_->setText("Il manque le module MULTIMEDIA.DLL, qui demande Qt Multimedia.");
    else if (image.isNull())
        image_->setPixmap(icon(item().attribute("Icone")).pixmap(iconSide));
    else
        image_->setPixmap(QPixmap::fromImage(image).scaled(image_->size(), Qt::KeepAspectRatio,
                                                           Qt::SmoothTransformation));
}

bool TQNMultimedia::eventFilter(QObject* watched, QEvent* event)
{
    if (watched != image_ || event->type() != QEvent::MouseButtonDblClick)
        return TEditChamps::eventFilter(watched, event);
    if (static_cast<QMouseEvent*>(event)->button() == Qt::RightButton)
        EnregistreSon();
    else
        Joue();
    return true;
}

void registerMultimediaField()
{
    SAISVARS_FixeFabriqueType(
        FieldKind::Multimedia, [](TMyMDIChild& ecran, const ScreenItem& item) -> TEditChamps* {
            const int genre = item.number("Genre");
            const bool known = genre >= int(TQNMultimedia::Genre::SoundWave) &&
                               genre <= int(TQNMultimedia::Genre::Scanner);
            return known ? new TQNMultimedia(ecran, item) : nullptr;
        });
}

} // namespace ravo
