#include "toolkit/designer/dialogs/variable_dialog.h"

#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/designer/dialogs/designer_dialog.h"

namespace ravo {

namespace {

using D = MaskDescriptor;

constexpr int LargestByte = 255, LargestWord = 65535;

// Each is a family of the format screen, from FirstFamily, and a code of the table of its titles.
enum class Format { Text, Number, Choice, Date, Constant };
constexpr int FirstFamily = 10, TitleTable = 7405;

std::optional<Format> formatOf(PrintedType type)
{
    using enum PrintedType;
    if (type == FixedText || type == Text)
        return Format::Text;
    if (type >= Byte && type <= Extended)
        return Format::Number;
    if (type == Choice || type == Set)
        return Format::Choice;
    if (type == Date)
        return Format::Date;
    return type == Constant ? std::optional(Format::Constant) : std::nullopt;
}

// A variable of such a type would be taken for a control of the mask.
bool isControl(MaskKind kind)
{
    return (kind >= MaskKind::Level && kind <= MaskKind::Page && kind != MaskKind::System) ||
           kind == MaskKind::Once;
}

struct FormatValue {
    Format format;
    const char* name;
    D::Offset offset;
    int highest = LargestByte;
};

constexpr FormatValue FormatValues[] = {
    {Format::Text, "letterCase", D::LetterCase},
    {Format::Number, "alignment", D::Alignment},
    {Format::Number, "decimals", D::Decimals},
    {Format::Number, "thousands", D::Thousands},
    {Format::Number, "sign", D::Sign},
    {Format::Choice, "table", D::CodeTable, LargestWord},
    {Format::Choice, "bytes", D::Alignment},
    {Format::Date, "dateLayout", D::DateLayout},
    {Format::Constant, "constantDecimals", D::ConstantDecimals}};

void clearFormat(MaskDescriptor& data)
{
    std::fill(&data.bytes[D::CodeTable], &data.bytes[D::File], 0);
    data.set(D::ConstantSign, formatOf(data.type()) == Format::Constant);
}

// The same bytes hold the format of every type: two decimals would be read as a layout of dates.
void setType(MaskDescriptor& data, int type)
{
    const std::optional<Format> former = formatOf(data.type());
    data.set(D::Kind, type);
    if (formatOf(data.type()) != former)
        clearFormat(data);
}

void editFormat(MaskDescriptor& edited, int type)
{
    MaskDescriptor data = edited;
    setType(data, type);
    const std::optional<Format> format = formatOf(data.type());
    if (!format)
        return bip_erreur();
    const auto dialog = std::make_shared<DesignerDialog>();
    dialog->title = LibelleCodeTable(TitleTable, int(*format) + 1).trimmed();
    std::map<const FormatValue*, int> typed;
    for (const FormatValue& value : FormatValues) {
        if (value.format != format)
            continue;
        typed[&value] = value.highest == LargestWord ? data.word(value.offset) : data[value.offset];
        dialog->bindNumber(value.name, typed[&value], 0, value.highest);
    }
    if (!runDialog(designer_screen::VariableFormat, dialog, {0, 1, FirstFamily + int(*format)}))
        return;

    clearFormat(data);
    for (const auto& [value, number] : typed) {
        if (value->highest == LargestWord)
            data.setWord(value->offset, number);
        else
            data.set(value->offset, number);
    }
    edited = data;
}

class TDialRSN : public DesignerDialog {
public:
    explicit TDialRSN(TObjetItem& variable) : variable_(variable)
    {
        constexpr int Infos = 320;
        bind("code", code_);
        bindNumber("type", type_, 0, LargestByte);
        bindNumber("length", length_, 0, LargestByte);
        bindNumber("file", file_, 0, LargestByte);
        bindNumber("field", field_, 0, LargestByte);
        bindNumber("handler", handler_, 0, LargestWord);
        bindNumber("fileNumber", fileNumber_, 0, LargestWord);
        onButton(Infos, [this] {
            if (withinBounds())
                editFormat(data_, type_);
        });
    }

private:
    bool accept() override
    {
        if (isControl(MaskKind(type_))) {
            MAIN_AfficheBoite(Boite::Information, programText(u"FORTYP").arg(type_));
            return false;
        }
        data_.setWord(D::Code, 0).setCode(code_.bytes());
        setType(data_, type_);
        data_.set(D::Width, length_).set(D::File, file_).set(D::Field, field_);
        variable_.data = data_.setWord(D::Handler, handler_);
        variable_.object.fileNumber = fileNumber_;
        return true;
    }

    TObjetItem& variable_;
    MaskDescriptor data_ = variable_.data;
    ShortString<2> code_ =
        typedText<2>(QByteArray(data_.code().data(), qstrnlen(data_.code().data(), 2)));
    int type_ = data_[D::Kind], length_ = data_[D::Width];
    int file_ = data_[D::File], field_ = data_[D::Field], handler_ = data_.word(D::Handler);
    int fileNumber_ = variable_.object.fileNumber;
};

} // namespace

void EditeReference(TObjetItem& variable)
{
    runDialog(designer_screen::Variable, std::make_shared<TDialRSN>(variable));
}

} // namespace ravo
