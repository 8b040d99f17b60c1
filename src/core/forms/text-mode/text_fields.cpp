#include "core/forms/text-mode/text_fields.h"

#include "core/forms/field_text.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"

namespace ravo {

namespace {

ZoneTexte zoneOf(const DescripteurChamp& champ)
{
    return {champ.colonne, champ.ligne, champ.LG};
}

QString markedLabel(const DescripteurChamp& champ, QStringView brackets, bool on, QChar mark)
{
    return QString(brackets[0]) + (on ? mark : u' ') + brackets[1] + u' ' +
           LibelleCodeTable(champ.CodeMulti, champ.Valeur + 1);
}

// Ins adds the code under the cursor, Del takes it out.
ToucheGrille chooseCodes(const SaisieGrille& entry, const DescripteurChamp& champ)
{
    const CodeTable choices = codeTable(champ.CodeMulti);
    SaisieGrille inside = entry;
    inside.etendues |= touches({touche::Insertion, touche::Suppression});
    int row = 0;
    for (;;) {
        TableauGrille grid{.largeurs = {champ.LG + 4}, .lignes = {}, .titre = choices.title};
        for (const CodeTable::Entry& each : choices.entries) {
            const bool on = champ.donnee.testBit(setMember(champ.donnee, each.code));
            grid.lignes.push_back({{QString(on ? "[*] " : "[ ] ") + each.text}});
        }
        const ToucheGrille key = ChoisitDansTableau(inside, grid, row);
        const bool adds = key.etendue == touche::Insertion;
        if (key.caractere != 0 || (!adds && key.etendue != touche::Suppression))
            return key;
        champ.donnee.setBit(setMember(champ.donnee, choices.entries[row].code), adds);
    }
}

} // namespace

void SAISVARS_AfficheChamp(EcranTexte& ecran, const DescripteurChamp& champ)
{
    QString text;
    if (champ.TypeChamp == FieldKind::Radio)
        text = markedLabel(champ, u"()", champ.donnee.integer() == champ.Valeur, u'•');
    else if (champ.TypeChamp == FieldKind::SetMember)
        text = markedLabel(champ, u"[]", champ.donnee.testBit(champ.Valeur), u'*');
    else
        text = fieldText(champ, champ.donnee);
    ecran.AfficheTexteZone(EcranTexte::attributParDefaut, zoneOf(champ), text);
}

ToucheGrille SAISVARS_SaisitChamp(SaisieGrille saisie, const DescripteurChamp& champ)
{
    saisie.zone = zoneOf(champ);
    ToucheGrille key = touche::Echap;
    if (isIntegerType(champ.TypeChamp) || isRealType(champ.TypeChamp)) {
        double value = champ.donnee.number();
        key = SaisitNombreGrille(saisie, value,
                                 {.decimales = decimalsOf(champ),
                                  .signe = allowsNegative(champ),
                                  .separateurs = champ.Millier != 0});
        if (isIntegerType(champ.TypeChamp))
            value = ArrondiDecimales(0, value);
        if (champ.donnee.canHold(value))
            champ.donnee.setNumber(value);
    } else if (champ.TypeChamp == FieldKind::Set) {
        key = chooseCodes(saisie, champ);
    } else if (champ.TypeChamp == FieldKind::Date) {
        DayNumber day = DayNumber(champ.donnee.integer());
        key = SaisitDateGrille(saisie, day, GenreDateGrille::Jour);
        champ.donnee.setNumber(day);
    } else {
        QString text = champ.donnee.text();
        key = champ.TypeChamp == FieldKind::Password ? SaisitMotDePasseGrille(saisie, text)
                                                     : SaisitTexteGrille(saisie, text);
        if (key != touche::Echap)
            champ.donnee.setText(text);
    }
    SAISVARS_AfficheChamp(saisie.ecran, champ);
    return key;
}

} // namespace ravo
