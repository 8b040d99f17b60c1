// A sound or a video that the user plays (`TypeChamp="multimedia"`, whose `Genre` is below): the
// field's value is its file. A double click plays or stops it; with the right button, it records.
// The program plays one at a time.
#pragma once

#include "toolkit/windows/field_control.h"

class QLabel;
class QToolBar;

namespace ravo {

class LecteurMedia;

class TQNMultimedia : public TEditChamps {
public:
    enum class Genre { SoundWave = 1, SoundMIDI, Video, Scanner };

    TQNMultimedia(TMyMDIChild& ecran, const ScreenItem& item);
    ~TQNMultimedia() override;

    void Joue(); // or stops what it plays
    void EnregistreSon();
    void Arrete();
    void Pause();
    bool joue() const;

    // Its toolbar in data/menus/: this one, or else "MediaBarStandard".
    QString nomBarre() const;

    void Actualise() override;
    void AfficheDonnee() override { fichier_ = donnee().text().trimmed(); }
    bool AccepteFocus() const override { return false; }
    bool focusOnClick() const override { return false; }

protected:
    void setEditable(bool) override {}
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    // Null without the module.
    static LecteurMedia* lecteur();

    QToolBar* CreeBarre();
    void VerifiePeripherique();
    bool takeLecteur();
    void play(const QString& fichier);
    void keep(const QByteArray& wav);
    void display(const QImage& image);
    void echoue(const QString& raison);

    const Genre genre_;
    QLabel* image_;
    QString fichier_;
    bool verifie_ = false;
    bool enPause_ = false;
};

// Factory of the type: a kind that does not exist gets no control.
void registerMultimediaField();

} // namespace ravo
