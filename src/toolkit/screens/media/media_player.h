// What plays and records for the multimedia fields: the interface of the module MULTIMEDIA.DLL, the
// only part of the program that needs Qt Multimedia. It is loaded for the first such field.
#pragma once

#include <QImage>
#include <QObject>

#include <functional>

namespace ravo {

// Does one thing at a time, while the event loop runs.
class LecteurMedia : public QObject {
public:
    using QObject::QObject;

    virtual bool hasSortie() const = 0; // a device for the sound

    virtual void play(const QString& fichier) = 0;
    // Records the microphone; the sound, as a WAV file, goes to `enregistrement`.
    virtual void record(int millisecondes) = 0;
    virtual void pause(bool pause) = 0;
    virtual void stop() = 0; // calls none of these:

    std::function<void(const QImage& image)> image = [](const QImage&) {};
    std::function<void(const QByteArray& wav)> enregistrement = [](const QByteArray&) {};
    std::function<void()> fin = [] {};
    std::function<void(const QString& raison)> echec = [](const QString&) {};
};

// Exported as "CreeLecteurMedia".
using FabriqueDeLecteur = LecteurMedia*(QObject* parent);

} // namespace ravo
