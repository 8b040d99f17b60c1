#include "support/database/damage.h"

#include <gtest/gtest.h>

#include <random>

namespace ravo::test {

void forEachDamage(const QByteArray& sound, int copies,
                   const std::function<void(const QByteArray&)>& read)
{
    std::vector<qsizetype> places;
    for (qsizetype at = 0; at + 1 < sound.size(); ++at) {
        if (sound[at] != 0 || sound[at + 1] != 0)
            places.push_back(at);
    }
    std::mt19937 random(1);
    for (int copy = 0; copy < copies; ++copy) {
        const qsizetype at = places[random() % places.size()];
        QByteArray damaged = sound;
        if (copy % 10 == 0)
            damaged.truncate(at);
        else
            damaged[at] =
                char(sound[at] ^ (copy % 2 == 0 ? 1 << random() % 8 : 1 + random() % 255));
        SCOPED_TRACE("copy " + std::to_string(copy) + ", at byte " + std::to_string(at));
        read(damaged);
    }
}

bool walksEndWithin(int steps, const RecordFile& file)
{
    bool sound = true;
    for (int index = 0; index <= int(file.table().indexes.size()); ++index) {
        for (const auto& [start, step] :
             {std::pair{&SPREMIERE, &SAVANCER}, {&SDERNIERE, &SRECULER}}) {
            int taken = 0;
            for (start(file, index); hasRecord(file.status()) && taken <= steps; ++taken)
                step(file, index);
            EXPECT_LE(taken, steps) << "on index " << index;
            sound = sound && file.status() != Status::Failed;
        }
    }
    return sound;
}

} // namespace ravo::test
