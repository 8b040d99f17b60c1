// Sounds and videos, on a computer that has no sound device.
#include "toolkit/fields/field_screen.h"
#include "toolkit/screens/media/multimedia_field.h"

#include <QDataStream>
#include <QLabel>
#include <QTest>

namespace ravo::test {
namespace {

QByteArray silence(int milliseconds)
{
    constexpr int rate = 8000;
    const QByteArray samples(rate * milliseconds / 1000, char(0x80));
    QByteArray file;
    QDataStream out(&file, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    out.writeRawData("RIFF", 4);
    out << quint32(36 + samples.size());
    out.writeRawData("WAVEfmt ", 8);
    out << quint32(16) << quint16(1) << quint16(1) << quint32(rate) << quint32(rate) << quint16(1)
        << quint16(8);
    out.writeRawData("data", 4);
    out << quint32(samples.size());
    return file + samples;
}

class Multimedia : public FieldScreen {
protected:
    Multimedia()
    {
        qputenv("PULSE_SERVER", "/nonexistent");
        bind({file, file, file});
        writeFile("bon.wav", silence(300));
        writeFile("long.wav", silence(60'000));
        writeFile("abime.wav", silence(300).replace("fmt ", "????"));
        writeFile("air.mid", QByteArray("MThd\0\0\0\6\0\0\0\1\0\x60MTrk\0\0\0\4\0\xff\x2f\0", 26));
    }

    TQNMultimedia& field(const QString& label)
    {
        return static_cast<TQNMultimedia&>(user.field(label));
    }

    void doubleClick(const QString& label, Qt::MouseButton button = Qt::LeftButton)
    {
        user.run([&, button] { QTest::mouseDClick(field(label).findChild<QLabel*>(), button); });
    }

    QString file = "bon.wav";
    Scenario user;
};

TEST_F(Multimedia, ASoundPlaysToItsEndAndADoubleClickStopsIt)
{
    open(user, "<Champ Label='Son' TypeChamp='multimedia' Genre='1' n='1'/>");
    user.waitFor([] { return false; }, 100);
    EXPECT_EQ(user.takeErrors(), QStringList("No Wave Output device is available"));
    EXPECT_EQ(field("Son").nomBarre(), "ECRAN9900_M1");

    doubleClick("Son");
    EXPECT_TRUE(field("Son").joue());
    EXPECT_TRUE(user.waitFor([&] { return !field("Son").joue(); }));
    file = "long.wav";
    user.run([&] { user.screen().Reaffiche(); });
    user.click("Lire");
    EXPECT_TRUE(field("Son").joue());
    doubleClick("Son");
    EXPECT_FALSE(field("Son").joue());
}

TEST_F(Multimedia, WhatCannotPlayIsSaidAndLeavesTheFieldIdle)
{
    open(user, "<Champ Label='Son' TypeChamp='multimedia' Genre='1' n='1'/>"
               "<Champ Label='Air' TypeChamp='multimedia' Genre='2' n='2'/>"
               "<Champ Label='Scanner' TypeChamp='multimedia' Genre='4' n='3'/>");
    user.waitFor([] { return false; }, 100);
    user.takeErrors();
    const struct {
        QString label, file, reason;
        Qt::MouseButton button = Qt::LeftButton;
    } cases[] = {{"Son", "absent.wav", "n'existe pas"},
                 {"Son", "abime.wav", "endommagé"},
                 {"Son", "bon.wav", "micro", Qt::RightButton},
                 {"Air", "air.mid", "ne lit pas"},
                 {"Scanner", "bon.wav", "scanners"}};
    for (const auto& each : cases) {
        file = each.file;
        user.run([&] { user.screen().Reaffiche(); });
        doubleClick(each.label, each.button);
        EXPECT_TRUE(user.waitFor([&] { return !field(each.label).joue(); }));
        EXPECT_THAT(user.takeErrors().join('|'), Says(each.reason));
    }
}

} // namespace
} // namespace ravo::test
