#include "core/runtime/record_templates.h"
#include "core/runtime/texts.h"
#include "support/core/recorded_interaction.h"

namespace ravo::test {
namespace {

TEST(RecordTemplates, PiecesFollowEachOtherAndNeverPassTheEnd)
{
    const KeyedTexts texts = programTexts();
    installProgramTexts({{"TX010A", "ABC§rest"},
                         {"TX010B", "  D "},
                         {"TX010C", "too long to fit§"},
                         {"TX010D", "E§"},
                         {"TX020A", "other§"}});
    const RecordedInteraction user;
    QString record = recordTemplate(u"TX010A", 58);
    EXPECT_EQ(record, "ABC  D " + QString(46, ' ') + "E    ");
    EXPECT_EQ(user.beeps, 1);
    placeText(record, 1, 4, "wxyz!");
    placeText(record, 0, 1, "");
    EXPECT_EQ(record.left(7), " wxyzD ");
    EXPECT_EQ(recordTemplate(u"TX030A", 3), "   ");
    EXPECT_EQ(user.beeps, 2);
    installProgramTexts(texts);
}

} // namespace
} // namespace ravo::test
