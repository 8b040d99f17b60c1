#include "toolkit/screens/media/media_player.h"

#include <QAudioOutput>
#include <QAudioSource>
#include <QBuffer>
#include <QDataStream>
#include <QMediaDevices>
#include <QMediaPlayer>
#include <QTimer>
#include <QUrl>
#include <QVideoFrame>
#include <QVideoSink>

namespace ravo {
namespace {

QByteArray wavFile(const QAudioFormat& format, const QByteArray& sound)
{
    constexpr quint32 headerSize = 36; // of what follows the first size
    constexpr quint32 formatSize = 16;
    constexpr quint16 pcm = 1;
    QByteArray file;
    QDataStream out(&file, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    out.writeRawData("RIFF", 4);
    out << quint32(headerSize + sound.size());
    out.writeRawData("WAVEfmt ", 8);
    out << formatSize << pcm << quint16(format.channelCount()) << quint32(format.sampleRate())
        << quint32(format.sampleRate() * format.bytesPerFrame()) << quint16(format.bytesPerFrame())
        << quint16(format.bytesPerSample() * 8);
    out.writeRawData("data", 4);
    out << quint32(sound.size());
    return file + sound;
}

class Lecteur final : public LecteurMedia {
public:
    explicit Lecteur(QObject* parent) : LecteurMedia(parent)
    {
        lecteur_.setAudioOutput(&sortie_);
        lecteur_.setVideoSink(&images_);
        connect(&images_, &QVideoSink::videoFrameChanged, this,
                [this](const QVideoFrame& frame) { image(frame.toImage()); });
        // Queued: what they call may stop the player, which is not to be done from its own signal.
        connect(
            &lecteur_, &QMediaPlayer::mediaStatusChanged, this,
            [this](QMediaPlayer::MediaStatus status) {
                if (status == QMediaPlayer::EndOfMedia && lecteur_.mediaStatus() == status)
                    fin();
            },
            Qt::QueuedConnection);
        connect(
            &lecteur_, &QMediaPlayer::errorOccurred, this,
            [this](QMediaPlayer::Error error) {
                if (lecteur_.error() == error && error != QMediaPlayer::NoError)
                    echec(
                        "Ce fichier est endommagé, ou d'un format que cet ordinateur ne lit pas.");
            },
            Qt::QueuedConnection);
        duree_.setSingleShot(true);
        connect(&duree_, &QTimer::timeout, this, &Lecteur::finitEnregistrement);
    }

    bool hasSortie() const override { return !QMediaDevices::defaultAudioOutput().isNull(); }

    void play(const QString& fichier) override
    {
        lecteur_.setSource(QUrl::fromLocalFile(fichier));
        lecteur_.play();
    }

    void record(int millisecondes) override
    {
        const QAudioDevice micro = QMediaDevices::defaultAudioInput();
        if (micro.isNull())
            return echec("Aucun micro n'est branché.");
        QAudioFormat format = micro.preferredFormat();
        format.setSampleFormat(QAudioFormat::Int16);
        micro_ = std::make_unique<QAudioSource>(micro, format);
        son_.setData({});
        son_.open(QIODevice::WriteOnly);
        micro_->start(&son_);
        if (micro_->error() != QAudio::NoError) {
            stop();
            return echec("Le micro ne répond pas.");
        }
        duree_.start(millisecondes);
    }

    void pause(bool pause) override { pause ? lecteur_.pause() : lecteur_.play(); }

    void stop() override
    {
        duree_.stop();
        micro_.reset();
        son_.close();
        lecteur_.stop();
        lecteur_.setSource({});
    }

private:
    void finitEnregistrement()
    {
        const QAudioFormat format = micro_->format();
        micro_->stop();
        const qint64 wanted = format.bytesForDuration(qint64(duree_.interval()) * 1000);
        const QByteArray sound = son_.data().left(wanted);
        stop();
        if (sound.isEmpty())
            echec("Le micro n'a rien transmis.");
        else
            enregistrement(wavFile(format, sound));
    }

    QAudioOutput sortie_;
    QVideoSink images_;
    QMediaPlayer lecteur_;
    std::unique_ptr<QAudioSource> micro_;
    QBuffer son_;
    QTimer duree_;
};

} // namespace
} // namespace ravo

extern "C" ravo::LecteurMedia* CreeLecteurMedia(QObject* parent)
{
    return new ravo::Lecteur(parent);
}
