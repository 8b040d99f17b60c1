#include "toolkit/fields/standard_fields.h"

#include "core/forms/user_settings.h"
#include "toolkit/fields/choices/button.h"
#include "toolkit/fields/choices/check_fields.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/fields/displays/chart.h"
#include "toolkit/fields/displays/gauge.h"
#include "toolkit/fields/displays/picture.h"
#include "toolkit/fields/displays/rich_text.h"
#include "toolkit/fields/displays/static_value.h"
#include "toolkit/fields/edits/edit_fields.h"
#include "toolkit/fields/grids/fixed_grid.h"
#include "toolkit/fields/grids/list_grid.h"
#include "toolkit/fields/web/web_field.h"
#include "toolkit/fields/word-processor/word_processor.h"
#include "toolkit/windows/icons.h"

#include <QBoxLayout>
#include <QLabel>

namespace ravo {
namespace {

// Values of GereEcran for an enumeration.
constexpr int styleRadiosPremier = 2;
constexpr int styleRadiosDernier = 4;
constexpr int styleImage = 5;
constexpr int styleListe = 6;
constexpr int styleRadiosEnLignes = 7;

constexpr int tagSize = 12;

TEditChamps* createEdit(TMyMDIChild& ecran, const ScreenItem& item)
{
    if (item.attribute("Aspect") == "jauge")
        return new Gauge(ecran, item);
    if (item.champ.has(FieldFlag::StaticText) && !item.champ.has(FieldFlag::Input))
        return new TEdit2Static(ecran, item);
    return new TEdit2(ecran, item);
}

TEditChamps* createEnumeration(TMyMDIChild& ecran, const ScreenItem& item)
{
    const int style = item.champ.GereEcran;
    const bool radios = style >= styleRadiosPremier && style <= styleRadiosDernier;
    if (style == styleRadiosEnLignes || (radios && item.champ.FinFen != 1))
        return new TGroupEnum(ecran, item);
    if (style == styleImage)
        return new TListChampsBitMap0(ecran, item);
    if (style == styleListe)
        return new TListBoxChamps(ecran, item);
    if (item.flag("Statique"))
        return new TEdit2Static(ecran, item);
    if (item.flag("Libre"))
        return new TComboSimple(ecran, item);
    return new TCombo2(ecran, item);
}

// The tag is a mark on the left of a field; a click on it enters the field like any other.
void addTag(TEditChamps& field)
{
    auto* row = qobject_cast<QBoxLayout*>(field.layout());
    if (!row)
        return;
    auto* tag = new QLabel;
    tag->setObjectName("TQNEtiquette");
    tag->setPixmap(icon("tag").pixmap(tagSize));
    row->insertWidget(0, tag);
}

void install(std::initializer_list<FieldKind> kinds, const FieldFactory& factory)
{
    for (const FieldKind kind : kinds) {
        SAISVARS_FixeFabriqueType(kind, [factory](TMyMDIChild& ecran, const ScreenItem& item) {
            TEditChamps* field = factory(ecran, item);
            if (item.flag("Etiquette") && interfaceSettings().AfficheEtiquette)
                addTag(*field);
            return field;
        });
    }
}

} // namespace

void registerStandardFields()
{
    using enum FieldKind;
    install({FixedText, Text, Password, FixedMask, Mask, Constant, Date, Time}, createEdit);
    install({FieldKind::Byte, SmallInt, Word, LongInt, Real48, Single, Double, Extended},
            createEdit);
    // Types with no control of their own.
    install({Radio, FieldKind(32), FieldKind(37), FieldKind(39), FieldKind(46), FieldKind(47)},
            createEdit);
    install({Path}, factoryOf<TEditVolume>());
    install({EMail}, factoryOf<TEditEMail>());
    install({Url}, factoryOf<TEditUrl>());
    install({Memo}, factoryOf<TMemoChampsInputpro>());

    install({Boolean}, factoryOf<TCheckBoolean>());
    install({SetMember}, factoryOf<TCheckBox3>());
    install({Set}, factoryOf<TEnsembleChamps>());
    install({Enumeration}, createEnumeration);
    install({Button}, factoryOf<TButton2>());

    install({Chart}, factoryOf<TGraph2>());
    install({Picture}, factoryOf<TPicture>());
    install({Browser}, factoryOf<TQNOLEWebBrowser>());
    install({RichText}, factoryOf<TQNRichEdit>());
    install({WordProcessor}, factoryOf<TTraitementTexte>());
    install({Grid}, factoryOf<TTableur2>());
    install({List}, factoryOf<TTableurL>());
}

} // namespace ravo
