// What one window saves, another one that is open on the same record doesn't undo.
#include "app/shell/sample_session.h"
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/dictionary.h"
#include "core/forms/lists/file_position.h"
#include "core/forms/screen_reader.h"
#include "support/core/recorded_interaction.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/screen_window.h"

#include <QDir>
#include <QTimer>

namespace ravo::test {
namespace {

constexpr int boxOfBothValues = 1381;

// A text or an amount that somebody may type, and the value that it is part of.
struct PlainField {
    FieldDescription field;
    int value;
    ValueRef shown = {}; // on the screen
};

QString typedAt(int step)
{
    return QString("Tapé %1").arg(step);
}

void type(const ValueRef& value, int step)
{
    value.isText() ? value.setText(typedAt(step)) : value.setNumber(step);
}

QString textOf(const ValueRef& value)
{
    return value.isText() ? value.text() : typedAt(int(value.number()));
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

// Those that are in no key, nor a code of something else.
std::vector<PlainField> plainFields(const TableDescription& table)
{
    constexpr int shortest = 16;
    const auto notes = companyDictionaryNotes();
    const auto own = std::ranges::find(notes, &table, [](auto* each) { return &each->table; });
    const auto heads = companyDictionaryValues()[std::size_t(own - notes.begin())];
    std::vector<PlainField> fields;
    for (int rank = 0; rank < int(table.fields.size()); ++rank) {
        const bool isKey = std::ranges::any_of(table.indexes, [=](const IndexDescription& index) {
            return std::ranges::count(index.segments, rank, &KeySegment::field) != 0;
        });
        const FieldDescription& field = table.fields[rank];
        if (!isKey &&
            (field.type == FieldType::Real || (isShortString(field.type) && field.size > shortest)))
            fields.push_back({field, heads.empty() ? rank : heads[rank]});
    }
    return fields;
}

// What its user types in a field of the page that no handler checks.
std::optional<PlainField> typedField(const TMyMDIChild& ecran, const TableDescription& table,
                                     const std::vector<PlainField>& fields)
{
    for (const TEditChamps* shown : ecran.fields()) {
        const DescripteurChamp& champ = shown->descripteur();
        if ((champ.TypeChamp != FieldKind::Text && champ.TypeChamp != FieldKind::Double) ||
            champ.NoFonction != 0 || !shown->editable() ||
            recordOfName(champ.NomDonnee) != QString::fromLatin1(table.name))
            continue;
        const auto field = fieldOfName(table, champ.NomDonnee);
        const auto plain = std::ranges::find_if(
            fields, [&](const PlainField& t) { return field && t.field.offset == field->offset; });
        if (plain != fields.end())
            return PlainField{plain->field, plain->value, champ.donnee};
    }
    return std::nullopt;
}

// One value is changed underneath and another in the window, then one on both sides.
bool tryScreen(TMyMDIChild& ecran, ContexteFiche& fiche, RecordedInteraction& user)
{
    OtherWindow other(fiche);
    const std::vector<PlainField> fields = plainFields(other.file.table());
    const auto mine = typedField(ecran, other.file.table(), fields);
    const auto theirs =
        std::ranges::find_if(fields, [&](const auto& t) { return mine && t.value != mine->value; });
    if (!other.found || theirs == fields.end())
        return false;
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
    other.write(theirs->field, 11);
    type(mine->shown, 12);
    EXPECT_EQ(save(), 0);
    EXPECT_EQ(other.read(theirs->field), typedAt(11));
    EXPECT_EQ(other.read(mine->field), typedAt(12));

    type(mine->shown, 13);
    other.write(mine->field, 14);
    EXPECT_EQ(save(), 1);
    EXPECT_EQ(other.read(mine->field), typedAt(13));
    return true;
}

TEST(SharedRecords, EveryRecordScreenKeepsWhatOthersSavedAndAsksWhereBothDid)
{
    const SampleSession session(QDir::currentPath());
    RecordedInteraction user;
    QStringList tried, untried;
    for (const int numero : screenFiles().uniqueKeys()) {
        if (!hasScreenSample(numero))
            continue;
        SCOPED_TRACE(screenFiles().values(numero).join(", ").toStdString());
        bool done = false;
        bool isRecord = false;
        visitScreen(numero, [&](TMyMDIChild& ecran, int) {
            auto* fiche = dynamic_cast<ContexteFiche*>(&ecran.Contexte());
            if (done || !fiche || fiche->creating() || fiche->position() == 0 ||
                !fiche->FIN_STD_FicheModifiable())
                return;
            isRecord = true;
            done = tryScreen(ecran, *fiche, user);
        });
        if (isRecord)
            (done ? tried : untried) << QString::number(numero);
        EXPECT_EQ(std::exchange(user.errors, {}).join("; "), "");
    }
    RecordProperty("without a plain field", untried.join(' ').toStdString());
    EXPECT_GT(tried.size(), 15) << "not tried: " << untried.join(' ').toStdString();
}

} // namespace
} // namespace ravo::test
