#include "toolkit/designer/dialogs/object_dialog.h"

#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/designer/dialogs/designer_dialog.h"
#include "toolkit/designer/dialogs/variable_dialog.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/preview/render/object_painter.h"

#include <QApplication>
#include <QComboBox>
#include <QFontDialog>
#include <QPainter>

namespace ravo {

namespace {

using namespace form_text;

// The families of the screen's fields.
enum Family {
    Label = 10,
    PictureFile,
    Name,
    Data,
    X = 20,
    Y,
    Width,
    Height,
    Placing = 30,
    Lettering,
    Leader,
    LineStyle = 40,
    Stroke,
    Border = 50,
    Shadow,
    Corners,
    TextColour = 60,
    LineColour,
    Background,
    Pattern,
};

enum Handler { SwatchOfColour = 1, StyleChosen = 3, SideOffered };
enum Button { Browse = 207, Font = 220, Apply = 221, EditData = 222 };
enum Mode { Simple, SeveralLines, OverFrame };

constexpr int TitleTable = 7402;
enum Title { OfObject = 1, OfRounded, OfPicture, OfLine, OfPageBreak, OfCell, OfFirstAspect };

JeuModes familiesOfKind(const TObjetItem& item, const DesignerOptions& options)
{
    if (item.is(FormKind::PageBreak))
        return {Y, LineColour};
    const bool cell = item.object.marker == ColumnMarker;
    JeuModes modes = cell ? JeuModes{Name, Width} : JeuModes{Name, X, Y, Width, Height};
    if (item.is(FormKind::Line))
        return modes |= {LineStyle, Stroke, LineColour};
    modes |= {Border, Shadow, Background, Pattern};
    if (item.is(FormKind::Picture))
        return modes |= {PictureFile};
    if (item.object.kind < FormKind::Line)
        modes.add(Leader);
    if (item.is(FormKind::RoundedFrame))
        modes.add(Corners);
    if (item.is(FormKind::Variable) && options.editsVariables)
        modes.add(Data);
    return modes |= {Label, Placing, Lettering, TextColour};
}

JeuModes familiesOf(const ObjectEdit& edit)
{
    switch (edit.aspect) {
    case ObjectAspect::Colours:
        return {TextColour, Background};
    case ObjectAspect::Frame:
        return {edit.item.is(FormKind::Line) ? LineStyle : Border};
    case ObjectAspect::Justification:
        return {Placing};
    case ObjectAspect::Position:
        return edit.item.is(FormKind::Column) ? JeuModes{X, Y, Height}
                                              : JeuModes{X, Y, Width, Height};
    default:
        return familiesOfKind(edit.item, edit.options);
    }
}

QString titleOf(const ObjectEdit& edit)
{
    const TObjetItem& item = edit.item;
    const int code = edit.aspect != ObjectAspect::All     ? OfFirstAspect + int(edit.aspect) - 1
                     : item.object.marker == ColumnMarker ? OfCell
                     : item.is(FormKind::PageBreak)       ? OfPageBreak
                     : item.is(FormKind::Line)            ? OfLine
                     : item.is(FormKind::Picture)         ? OfPicture
                     : item.is(FormKind::RoundedFrame)    ? OfRounded
                                                          : OfObject;
    const QString caption = LibelleCodeTable(TitleTable, code).trimmed();
    return edit.number > 0 ? numberedTitle(caption, edit.number, item.object) : caption;
}

// The rank of the first of three neighbouring flags that is set; 0 when none is.
int choiceOf(int flags, int first)
{
    return flags & first ? 0 : flags & first << 1 ? 1 : flags & first << 2 ? 2 : 0;
}

// Drawn as it would be printed.
QIcon swatch(FormColour background, int pattern)
{
    constexpr int Pixels = 16, TwipsPerDot = 10;
    FormObject sample;
    sample.kind = FormKind::Frame;
    sample.width = sample.height = (Pixels - 1) * TwipsPerDot;
    sample.border = FormBorder::Normal;
    sample.sides.fill(true);
    sample.background = background;
    sample.pattern = std::uint8_t(pattern);
    QPixmap picture(Pixels, Pixels);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    painter.scale(1.0 / TwipsPerDot, 1.0 / TwipsPerDot);
    ObjectPainter({}).draw(painter, sample, false);
    painter.end();
    return picture;
}

Answer showSwatches(const DescripteurChamp& field, const std::function<QIcon(int)>& swatchOf)
{
    auto* combo = qobject_cast<QComboBox*>(field.controle->editor());
    if (combo && combo->itemIcon(0).isNull()) {
        for (int row = 0; row < combo->count(); ++row)
            combo->setItemIcon(row, swatchOf(row));
    }
    return Answer::Yes;
}

Answer offerPatterns(FieldCall& call)
{
    QStringList names{programText(u"FORUNI")};
    for (int pattern = 1; pattern <= FormPatternCount; ++pattern)
        names << programText(u"FORMOT").arg(pattern);
    FixeLignesCombo(call.field, names);
    return showSwatches(call.field, [](int pattern) { return swatch(FormWhite, pattern); });
}

QString describeFont(const FormObject& object)
{
    return programText(u"FORPOL").arg(fromCp1252(object.font.face)).arg(object.size / 10);
}

class TDial : public DesignerDialog {
public:
    explicit TDial(ObjectEdit edit) : edit_(std::move(edit)), shown_(familiesOf(edit_))
    {
        title = titleOf(edit_);
        bindFields();
        onField(SwatchOfColour, {.display = [](FieldCall& call) {
                    return showSwatches(call.field, [](int colour) { return swatch(colour, 0); });
                }});
        onField(object_.pattern, {.display = offerPatterns});
        onValidate(StyleChosen, [](FieldCall&) { return Answer::YesRedisplay; });
        enabledIf(SideOffered, [this] { return object_.border != FormBorder::None; });
        onField(FieldKey::value(mode_), {.display = [this](FieldCall& call) {
                    ActiveChoixGroupe(call.field, OverFrame, mayStandOnFrame());
                    return Answer::Yes;
                }});
        onButton(Browse, [this] { browse(); });
        onButton(EditData, [this] { EditeReference(edit_.item); });
        onButton(Font, [this] {
            chooseFont(object_, edit_.options);
            fontShown_ = describeFont(object_);
        });
        onButton(Apply, [this] { withinBounds() && accept(); });
    }

    JeuModes modes() const { return JeuModes{0, 1} |= shown_; }

private:
    void bindFields()
    {
        constexpr int FullTurn = 360, ThickestTwips = 255;
        bind("text", text_);
        bind("name", name_);
        bindLength("x", x_);
        bindLength("y", y_);
        bindLength("width", width_);
        bindLength("height", height_);
        bind("horizontal", horizontal_);
        bind("mode", mode_);
        bind("vertical", vertical_);
        bindNumber("angle", object_.angle, -FullTurn, FullTurn);
        bind("leader", leader_);
        bindLength("indentX", indentX_);
        bindLength("indentY", indentY_);
        bind("font", fontShown_);
        bind("style", object_.border);
        for (int side = 0; side < 4; ++side)
            bind(SideNames[side], object_.sides[side]);
        bindLength("thickness", thickness_, tenthsOfTwips(ThickestTwips));
        bindLength("cornerWidth", cornerWidth_);
        bindLength("cornerHeight", cornerHeight_);
        bind("rising", rising_);
        bind("colour", object_.colour);
        bind("background", object_.background);
        bind("patternColour", object_.patternColour);
        bind("pattern", object_.pattern);
    }

    bool mayStandOnFrame() const
    {
        if (edit_.aspect == ObjectAspect::Justification)
            return object_.kind != FormKind::Column;
        return object_.kind == FormKind::Variable || object_.kind == FormKind::Frame;
    }

    // A picture of the product folder is named from there, and so is found from any workstation.
    void browse()
    {
        std::optional<QString> path = interaction().chooseFile(
            {FileRequest::Open, {}, productPath(text_), programText(u"FORIMG")});
        if (path && path->startsWith(RepertoireDonnees()))
            path->remove(0, RepertoireDonnees().size());
        if (path && decltype(text_)(*path) != *path)
            MAIN_AfficheBoite(Boite::Information, programText(u"FORCHE"));
        else if (path)
            text_ = *path;
    }

    bool accept() override
    {
        TObjetItem item = edit_.item;
        FormObject& object = item.object;
        object.text = storedText(text_);
        object.name = storedText(name_);
        object.x = x_.twips();
        object.y = y_.twips();
        object.width = width_.twips();
        object.height = height_.twips();
        object.leader = leader_.isEmpty() ? 0 : leader_.bytes().front();
        object.indentX = indentX_.twips();
        object.indentY = indentY_.twips();
        object.thickness = thickness_.twips();
        object.cornerWidth = cornerWidth_.twips();
        object.cornerHeight = cornerHeight_.twips();
        if (shown_.contains(Placing)) {
            object.textFlags = std::uint8_t(Left << horizontal_ | SingleLine << mode_);
            object.vertical = std::uint8_t(Top << vertical_);
        }
        if (shown_.contains(Stroke)) {
            object.vertical = rising_ ? Top : Bottom;
            object.thickness = object.thickness > 0 ? object.thickness : TwipsPerPixel;
            // A level or upright line stays so when it gets thinner.
            for (int* length : {&object.width, &object.height}) {
                if (*length == thickness_.first)
                    *length = object.thickness;
            }
        }
        edit_.apply(item);
        return true;
    }

    ObjectEdit edit_;
    JeuModes shown_;
    FormObject& object_ = edit_.item.object;
    ShortString<FormObject::TextLimit> text_ = typedText<FormObject::TextLimit>(object_.text);
    ShortString<FormObject::NameLimit> name_ = typedText<FormObject::NameLimit>(object_.name);
    ShortString<1> leader_ = typedText<1>(QByteArray(object_.leader ? 1 : 0, object_.leader));
    TypedLength x_ = object_.x, y_ = object_.y, width_ = object_.width, height_ = object_.height;
    TypedLength indentX_ = object_.indentX, indentY_ = object_.indentY;
    TypedLength thickness_ = object_.thickness;
    TypedLength cornerWidth_ = object_.cornerWidth, cornerHeight_ = object_.cornerHeight;
    int horizontal_ = choiceOf(object_.textFlags, Left);
    int mode_ = choiceOf(object_.textFlags, SingleLine);
    int vertical_ = choiceOf(object_.vertical, Top);
    bool rising_ = object_.rises();
    QString fontShown_ = describeFont(object_);
};

} // namespace

bool editProperties(ObjectEdit edit)
{
    const auto dialog = std::make_shared<TDial>(std::move(edit));
    return runDialog(designer_screen::Object, dialog, dialog->modes());
}

bool chooseFont(FormObject& object, const DesignerOptions& options)
{
    constexpr int LargestPoints = 400;
    FormFont& stored = object.font;
    // The face that stands for the stored one on this machine, which keeps its name if it stays.
    const QString standIn = QFontInfo(QFont(fromCp1252(stored.face))).family();
    QFont font(standIn, std::max(object.size / 10, 1));
    font.setBold(stored.weight >= QFont::DemiBold);
    font.setItalic(stored.italic);
    font.setUnderline(stored.underline);
    font.setStrikeOut(stored.strikeOut);

    bool accepted = false;
    font = QFontDialog::getFont(&accepted, font, QApplication::activeWindow(), {},
                                options.scalableFontsOnly ? QFontDialog::ScalableFonts
                                                          : QFontDialog::FontDialogOptions());
    if (!accepted)
        return false;
    if (font.family() != standIn)
        stored.face = toCp1252(font.family()).left(FormFont::FaceLimit);
    stored.weight = font.weight() >= QFont::DemiBold ? QFont::Bold : QFont::Normal;
    stored.italic = font.italic();
    stored.underline = font.underline();
    stored.strikeOut = font.strikeOut();
    setPointSize(object, std::clamp(font.pointSize(), 1, LargestPoints));
    return true;
}

} // namespace ravo
