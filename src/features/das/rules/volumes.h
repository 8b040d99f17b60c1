// A declaration's file on its medium, or on several when one is full.
#pragma once

#include <QByteArray>
#include <QString>

#include <functional>

namespace ravo {

struct EcritureVolumes {
    QString echec = {}; // empty when all of it is written
    int volumes = 1;
};

// The last place, up to this one, where a record ends.
using FinDeFiche = std::function<qsizetype(qsizetype place)>;

// A full medium gets the whole records that it can hold; the user says where the others go. An
// earlier file is replaced only by what is whole, or once he agreed to go on elsewhere.
[[nodiscard]] EcritureVolumes DECL_UT_EcritVolumes(const QByteArray& contenu, QString chemin,
                                                   const FinDeFiche& finDeFiche);

} // namespace ravo
