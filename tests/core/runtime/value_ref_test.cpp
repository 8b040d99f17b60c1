#include "core/runtime/value_ref.h"

#include "support/core/sandbox.h"

namespace ravo {
namespace {

struct Record {
    Byte flag = 0;
    Real amount;
    ShortString<6> name;
    UInt16 number;
    FixedText<4> code;
    Day date;
};
static_assert(sizeof(Record) == 24 && std::is_trivially_copyable_v<Record>);

TEST(StoredTypes, ShortStringsAreCutAndKeepAZeroTail)
{
    Record first, second;
    first.name = "Éléonore";
    EXPECT_EQ(first.name.bytes(), "\xC9l\xE9ono");
    first.name = "5 €";
    second.name = "5 €";
    EXPECT_EQ(std::memcmp(&first, &second, sizeof first), 0);
    EXPECT_EQ(first.name.text(), "5 €");
}

TEST(ValueRef, RefusesWhatTheValueCannotHold)
{
    Record record;
    EXPECT_TRUE(ValueRef(record.number).setNumber(65535));
    for (const double value : {65536.0, -1.0, std::nan("")})
        EXPECT_FALSE(ValueRef(record.number).setNumber(value)) << value;
    EXPECT_FALSE(ValueRef(record.number).setText(u"1"));
    EXPECT_FALSE(ValueRef().setNumber(1));
    EXPECT_EQ(record.number, 65535);
    EXPECT_EQ(ValueRef(record.date).type(), ValueRef::Type::Day);
}

TEST(ValueRef, ACopyIsEditedApartAndStoredBack)
{
    Record record;
    record.code = "AB";
    ValueCopy copy(record.code);
    copy.ref().setText(u"XYZ");
    EXPECT_EQ(record.code.bytes(), "AB  ");
    copy.storeInto(record.code);
    EXPECT_EQ(record.code.bytes(), "XYZ ");
}

} // namespace
} // namespace ravo
