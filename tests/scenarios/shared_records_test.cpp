// What one window saves, another one that is open on the same record doesn't undo.
#include "app/shell/sample_session.h"
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/dictionary.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/forms/lists/file_position.h"
#include "core/forms/screen_reader.h"
#include "support/core/little_room.h"
#include "support/core/recorded_interaction.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/screen_window.h"

#include <QDir>
#include <QTimer>

namespace ravo::test {
namespace {

constexpr int boxOfBothValues = 1381;

// A value of the record, and the one that it is part of.
struct PartOfValue {
    FieldDescription field;
    int value;
    ValueRef shown = {}; // on the screen
};

// One of a series, all of which fit in the value and differ.
void type(const ValueRef& value, int step)
{
    value.isText() ? value.setText(QString::number(step).left(value.capacity()))
                   : value.setNumber(step);
}

QString textOf(const ValueRef& value)
{
    return value.isText() ? value.text() : QString::number(value.number());
}

// The record behind the fields, as the base has it: a cursor of another window.
struct OtherWindow {
    explicit OtherWindow(const ContexteFiche& fiche)
    {
        const bool employee = fiche.recordFile().table().name == F_SAL::table().name;
        file = owner.files().add(employee ? F_RENSSAL::table().number()
                                          : fiche.recordFile().table().number());
        found = readAt(file, fiche.position());
        if (employee) {
            const auto salaries = openFile<F_SAL>();
            readAt(salaries, fiche.position());
            PrepareCleFichePersonnel(*file.as<F_RENSSAL>(), salaries->SA_No_Salarie);
            found = ravo::found(SCHERCHER(file, 1));
        }
        number = file.recordNumber();
    }

    QString read(const FieldDescription& field)
    {
        EXPECT_TRUE(readAt(file, number));
        return textOf(fieldValue(file.buffer(), field));
    }
    void write(const FieldDescription& field, int step)
    {
        EXPECT_TRUE(readAt(file, number));
        type(fieldValue(file.buffer(), field), step);
        EXPECT_TRUE(written(SMODIFIER(file)));
    }

    FileOwner owner;
    RecordFile file;
    RecordNumber number = 0;
    bool found = false;
};

// Those that are in no key.
std::vector<PartOfValue> valuesOf(const TableDescription& table)
{
    const auto notes = companyDictionaryNotes();
    const auto own = std::ranges::find(notes, &table, [](auto* each) { return &each->table; });
    const auto heads = companyDictionaryValues()[std::size_t(own - notes.begin())];
    std::vector<PartOfValue> fields;
    for (int rank = 0; rank < int(table.fields.size()); ++rank) {
        const bool isKey = std::ranges::any_of(table.indexes, [=](const IndexDescription& index) {
            return std::ranges::count(index.segments, rank, &KeySegment::field) != 0;
        });
        const FieldDescription& field = table.fields[rank];
        if (!isKey)
            fields.push_back({field, heads.empty() ? rank : heads[rank]});
    }
    return fields;
}

bool isPlain(const FieldDescription& field)
{
    constexpr int shortest = 16;
    return field.type == FieldType::Real || (isShortString(field.type) && field.size > shortest);
}

// What its user may type in the page, first where no handler checks it.
std::vector<PartOfValue> typedFields(TMyMDIChild& ecran, RecordBytes edited,
                                     const std::vector<PartOfValue>& fields)
{
    std::vector<PartOfValue> typed, checked;
    for (const TEditChamps* shown : ecran.fields()) {
        const DescripteurChamp& champ = shown->descripteur();
        const std::span<Byte> bytes = champ.donnee.bytes();
        const auto offset = bytes.data() - reinterpret_cast<Byte*>(edited.data());
        const auto field = std::ranges::find_if(fields, [&](const PartOfValue& each) {
            return each.field.offset == offset && each.field.size == bytes.size();
        });
        if (!shown->editable() || bytes.empty() || field == fields.end() ||
            champ.donnee.type() == ValueRef::Type::Bytes)
            continue;
        const bool free = isPlain(field->field) && !ecran.handlers().hasField(champ);
        (free ? typed : checked).push_back({field->field, field->value, champ.donnee});
    }
    std::ranges::copy(checked, std::back_inserter(typed));
    return typed;
}

enum class Trial { Refused, Done };

// One value is changed underneath and another in the window, then one on both sides; then there is
// no room to save.
Trial tryField(TMyMDIChild& ecran, ContexteFiche& fiche, RecordedInteraction& user,
               OtherWindow& other, const PartOfValue& mine, const PartOfValue& theirs)
{
    const auto save = [&] {
        user.messages.clear();
        // A save may show a screen of its own, such as that of the histories.
        QTimer accept;
        QObject::connect(&accept, &QTimer::timeout, [&] {
            if (TMyMDIChild* front = TMyMDIChild::active(); front && front != &ecran)
                front->FermeEcran(Commande::Valider);
        });
        accept.start(0);
        ecran.run([&] {
            ScreenCall call{Commande::Valider};
            fiche.FIN_STD_ExecuteCommande(call);
        });
        return std::ranges::count(user.messages, boxOfBothValues, &BoxMessage::box);
    };
    const ValueCopy before(mine.shown);
    other.write(theirs.field, 1);
    type(mine.shown, 2);
    const QString typed = textOf(mine.shown);
    const auto questions = save();
    if (other.read(mine.field) != typed) {
        before.storeInto(mine.shown);
        return Trial::Refused;
    }
    EXPECT_EQ(questions, 0);
    EXPECT_EQ(other.read(theirs.field), "1");

    type(mine.shown, 3);
    other.write(mine.field, 4);
    EXPECT_EQ(save(), 1);
    EXPECT_EQ(other.read(mine.field), "3");

    type(mine.shown, 5);
    {
        const LittleRoom fullDisk(1000);
        save();
    }
    EXPECT_TRUE(std::exchange(user.errors, {}).join(' ').contains("disque") ||
                !user.messages.empty());
    EXPECT_EQ(other.read(mine.field), "3");
    type(mine.shown, 3);
    return Trial::Done;
}

// Nothing for a page that shows no value of the record.
std::optional<Trial> tryScreen(TMyMDIChild& ecran, ContexteFiche& fiche, RecordedInteraction& user)
{
    OtherWindow other(fiche);
    if (!other.found)
        return std::nullopt;
    std::optional<Trial> trial;
    const std::vector<PartOfValue> fields = valuesOf(other.file.table());
    const RecordBytes edited = fiche.temporaries().DonneTemporaire(other.file.table().number());
    for (const PartOfValue& mine : typedFields(ecran, edited, fields)) {
        const auto theirs = std::ranges::find_if(fields, [&](const PartOfValue& each) {
            return isPlain(each.field) && each.value != mine.value;
        });
        if (theirs != fields.end() && trial != Trial::Done)
            trial = tryField(ecran, fiche, user, other, mine, *theirs);
    }
    return trial;
}

TEST(SharedRecords, EveryRecordScreenKeepsWhatOthersSavedAndAsksWhereBothDid)
{
    const SampleSession session(QDir::currentPath());
    RecordedInteraction user;
    // A page may have nothing but codes, and only those that exist are saved.
    for (int step = 1; step <= 5; ++step) {
        const auto regime = openFile<F_TAB>();
        regime->TA_TypeTable = TypeTable::RegimeBase;
        regime->TA_Code = QString::number(step);
        ASSERT_TRUE(written(SCREER(regime)));
    }
    int tried = 0;
    for (const int numero : screenFiles().uniqueKeys()) {
        if (!hasScreenSample(numero))
            continue;
        SCOPED_TRACE(screenFiles().values(numero).join(", ").toStdString());
        std::optional<Trial> trial;
        visitScreen(numero, [&](TMyMDIChild& ecran, int) {
            auto* fiche = dynamic_cast<ContexteFiche*>(&ecran.Contexte());
            if (trial != Trial::Done && fiche && !fiche->creating() && fiche->position() != 0 &&
                fiche->FIN_STD_FicheModifiable())
                trial = std::max(trial, tryScreen(ecran, *fiche, user));
        });
        EXPECT_NE(trial, Trial::Refused) << "no value that is typed there is saved";
        tried += trial == Trial::Done;
        EXPECT_EQ(std::exchange(user.errors, {}).join("; "), "");
    }
    EXPECT_GT(tried, 60);
}

} // namespace
} // namespace ravo::test
