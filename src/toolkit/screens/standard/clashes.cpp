#include "toolkit/screens/standard/clashes.h"

#include "core/database/audit/audit_trail.h"
#include "core/forms/field_text.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {
namespace {

constexpr int boiteDesDeuxValeurs = 1381;
constexpr int reponseAutreValeur = 2;

// The field of the screen, on any of its pages, that shows this value.
struct ShownField {
    QString label;
    DescripteurChamp champ;
};

bool overlap(std::span<const Byte> a, std::span<const Byte> b)
{
    return !a.empty() && !b.empty() && a.data() < b.data() + b.size() &&
           b.data() < a.data() + a.size();
}

std::optional<ShownField> fieldOf(std::span<const Byte> value, const ScreenItem& item,
                                  TMyMDIChild& ecran, const QString& heading)
{
    const QString text = item.text.isEmpty() ? heading : item.text;
    if (DescripteurChamp champ = item.champ; item.kind == ScreenItem::Champ &&
                                             champ.asksForValue() && ecran.bind(champ) &&
                                             overlap(champ.donnee.bytes(), value))
        return ShownField{text, champ};
    for (const ScreenItem& child : item.children) {
        if (auto shown = fieldOf(value, child, ecran, text))
            return shown;
    }
    return std::nullopt;
}

void wordAsShown(Clash& clash, TMyMDIChild& ecran)
{
    const auto shown = fieldOf(clash.own.bytes(), ecran.description().root, ecran, {});
    if (!shown)
        return;
    clash.title = QString(shown->label).remove('&');
    if (!clash.other || !(shown->champ.donnee == clash.own))
        return;
    clash.mine = displayText(shown->champ, clash.own);
    clash.theirs = displayText(shown->champ, clash.other);
}

} // namespace

std::optional<QString> lostCode(Database& base, const ChangedRecord& record, TMDIChildDeBase& ecran)
{
    const std::optional<LostCode> lost = findLostCode(base, record);
    if (!lost)
        return std::nullopt;
    auto& screen = static_cast<TMyMDIChild&>(ecran);
    const auto shown = fieldOf(record.now.subspan(lost->field->offset, lost->field->size),
                               screen.description().root, screen, {});
    const QString title = shown ? QString(shown->label).remove('&') : lost->title;
    return programText(u"FSSCDP").arg(title.isEmpty() ? programText(u"FSSUNE") : title,
                                      SUIVI_TexteChamp(*lost->field, record.now).trimmed());
}

void tellLostCode(const QString& lost)
{
    MAIN_AfficheBoite(Boite::Fiche, programText(u"FSSECR"), lost);
}

void chooseBetween(const Clashes& clashes, TMDIChildDeBase& ecran)
{
    const auto shown = [](const QString& text) {
        return text.trimmed().isEmpty() ? programText(u"FSSVID") : text.trimmed();
    };
    for (Clash clash : clashes) {
        wordAsShown(clash, static_cast<TMyMDIChild&>(ecran));
        if (clash.title.isEmpty())
            clash.title = programText(u"FSSUNE");
        if (MAIN_AfficheBoite(boiteDesDeuxValeurs, programText(u"FSSDEU").arg(clash.title),
                              programText(u"FSSICI").arg(shown(clash.mine)),
                              programText(u"FSSAIL").arg(shown(clash.theirs))) ==
            reponseAutreValeur)
            clash.takeTheirs();
    }
}

} // namespace ravo
