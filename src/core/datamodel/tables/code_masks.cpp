// The input masks of codes, and the code that follows another.
#include "core/datamodel/tables/code_masks.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/tables/lookups.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/input_masks.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr int longestCode = 10;

struct CodeForm {
    int type;
    int length;
    char16_t letter;

    QChar fill() const { return type == TypeTable::RuptureDUCS ? u'_' : u' '; }
};

// The other types have ten letters or digits.
constexpr CodeForm codeForms[] = {
    {TypeTable::MotifDepart, 3, u'A'},
    {TypeTable::TypeEntree, 2, u'A'},
    {TypeTable::Nationalite, 3, u'E'},
    {TypeTable::Langue, 3, u'E'},
    {TypeTable::CodeDUCS, 5, u'E'},
    {TypeTable::ConditionTravailIrcantec, 2, u'A'},
    {TypeTable::FonctionIrcantec, 3, u'E'},
    {TypeTable::RuptureDUCS, 5, u'E'},
    {TypeTable::Commentaire, 3, u'E'},
    {TypeTable::Pays, 3, u'A'},
    {TypeTable::RegimeBase, 3, u'E'},
    {TypeTable::StatutProfessionnel, 2, u'E'},
    {TypeTable::OrganismeDestinataire, 5, u'A'},
    {TypeTable::BaseBruteSpecifique, 2, u'A'},
    {TypeTable::SommesIsolees, 2, u'A'},
    {TypeTable::Exoneration, 2, u'A'},
    {TypeTable::BaseBrutePlafonnee, 2, u'A'},
    {TypeTable::Metier, 5, u'A'},
    {TypeTable::MotifPeriode, 3, u'A'},
    {TypeTable::CodeCSC, 3, u'A'},
    {TypeTable::CodeUrssaf, 3, u'A'},
    {TypeTable::FormeJuridique, 4, u'A'},
    {TypeTable::NiveauFormation, 1, u'A'},
    {TypeTable::Classification, 5, u'A'},
    {TypeTable::RegimeChomage, 3, u'E'},
};

CodeForm formOf(int type)
{
    const auto* listed = std::ranges::find(codeForms, type, &CodeForm::type);
    return listed != std::end(codeForms) ? *listed : CodeForm{type, longestCode, u'A'};
}

bool isSeparator(QChar character)
{
    return QStringView(u" ,-./\\").contains(character);
}

enum class Increment { Done, Carry, NoRoom };

Increment increment(QChar position, QChar& character)
{
    const char16_t value = character.unicode();
    const bool digit = value >= u'0' && value <= u'9';
    const bool letter = (value >= u'A' && value <= u'Z') || (value >= u'a' && value <= u'z');

    if ((position == u'A' || position == u'E') && (digit || isSeparator(character))) {
        character = value == u'9' ? u'0' : value == u' ' ? u'1' : char16_t(value + 1);
        return value == u'9' ? Increment::Carry : Increment::Done;
    }
    if ((position == u'A' || position == u'L') && (letter || isSeparator(character))) {
        const bool last = value == u'Z' || value == u'z';
        character = last || value == u' ' ? u'A' : char16_t(value + 1);
        return last ? Increment::Carry : Increment::Done;
    }
    return isSeparator(position) ? Increment::Carry : Increment::NoRoom;
}

int lengthOfHrCode(int type)
{
    return type <= TypeTableGRH::Garantie ? 6 : longestCode;
}

} // namespace

TMasqueCode plainCodeMask(int longueur)
{
    return {Byte(longueur), QString(longueur, u'A'), ' ', ' ', ' ', 0};
}

void InitialiseMasqueParDefaut(TMasqueCode& masque)
{
    masque = plainCodeMask(longestCode);
}

bool setFormeDeCode(TMasqueCode& masque, const QString& forme, int plusLong)
{
    const auto numeric = [](const QString& text) { return text.count('E') == text.size(); };
    if (forme.isEmpty() || forme.size() > plusLong ||
        forme.count('A') + forme.count('E') + forme.count('L') != forme.size())
        return false;
    if (!numeric(forme))
        masque.Justification = 0;
    else if (!numeric(masque.Forme))
        masque.Justification = 1;
    for (const auto& [letter, fill] : {std::pair('E', &masque._Numerique),
                                       {'A', &masque._Alphanum},
                                       {'L', &masque._Alphabetique}}) {
        if (!forme.contains(letter))
            *fill = ' ';
    }
    masque.Longueur = Byte(forme.size());
    masque.Forme = forme;
    return true;
}

QString libelleDeForme(const QString& forme, int justification, char numerique, char alphabetique,
                       char alphanumerique)
{
    constexpr int tableCadrages = 862;
    if (forme.trimmed().isEmpty())
        return {};
    QStringList fills;
    for (const auto& [sign, fill] :
         {std::pair('E', numerique), {'L', alphabetique}, {'A', alphanumerique}}) {
        if (fill != '\0' && fill != ' ' && fill != '_')
            fills << QString("%1=%2").arg(QChar(sign)).arg(QChar(fill));
    }
    const QString side = LibelleCodeTable(tableCadrages, justification + 1).trimmed().toLower();
    return fills.isEmpty() ? forme + ", " + side
                           : programText(u"TPS102").arg(forme, side, fills.join(' '));
}

void DefinitMasqueCode(const TMasqueCode& masque)
{
    MASQUE_Definit(masqueDesCodes, masque.Forme.text().left(longestCode),
                   QLatin1Char(masque._Alphanum), QLatin1Char(masque._Numerique),
                   QLatin1Char(masque._Alphabetique), masque.Justification);
}

void definitMasqueDesSections(int plan)
{
    const auto plans = openFile<F_PLAN>();
    const TMasqueCode masque =
        CherchePlan(plans, plan) && plans->PLAN_Format_.Longueur
            ? plans->PLAN_Format_
            : parametresPaie().PP_.Masque[NumeroMasque::CompteAnalytique - 1];
    MASQUE_Definit(masqueDesCodes, masque.Forme, QLatin1Char(masque._Alphanum),
                   QLatin1Char(masque._Numerique), QLatin1Char(masque._Alphabetique),
                   masque.Justification);
}

void DefinitMasqueCodeNature()
{
    MASQUE_Definit(masqueDesCodes, "EEEE", u' ', u'0', u' ', 1);
}

void DefinitMasqueCodeFormation(const QString& forme, int justification, char numerique,
                                char alphabetique, char alphanumerique)
{
    DefinitMasqueCode(
        {Byte(forme.size()), forme, numerique, alphanumerique, alphabetique, Byte(justification)});
}

void TABLE_DefinitMasqueCode(int type)
{
    const CodeForm form = formOf(type);
    const QChar fill = form.fill();
    MASQUE_Definit(masqueDesCodes, QString(form.length, form.letter), fill, fill, fill,
                   form.letter == u'E');
}

QString codeDeTableComplet(int type, const QString& code)
{
    const CodeForm form = formOf(type);
    return form.letter == u'E' ? code.rightJustified(form.length, form.fill())
                               : code.leftJustified(form.length, form.fill());
}

QString codeSousMasqueDeSociete(int masque, const QString& code)
{
    SocieteCourante->DonnePAI().DefinitMasqueSaisie(masque, masque);
    return MASQUE_Applique(masque, false, code);
}

QString codeSousSonMasque(const std::function<void()>& definit, const QString& code)
{
    const MasqueSaisie former = MASQUE_Lit(masqueDesCodes);
    definit();
    const QString complete = MASQUE_Applique(masqueDesCodes, false, code);
    MASQUE_Definit(masqueDesCodes, former.forme, former.remplissageA, former.remplissageE,
                   former.remplissageL, former.cadreADroite);
    return complete;
}

QString codeDeBeneficiaire(const QString& code)
{
    return trimmedRight(codeSousSonMasque(
        [] { DefinitMasqueCode(parametresPaie().PP_Beneficiaire); }, code.toUpper()));
}

void TABGRH_DefinitMasqueCode(int type)
{
    MASQUE_Definit(masqueDesCodes, QString(lengthOfHrCode(type), u'A'));
}

QString codeGRHComplet(int type, const QString& code)
{
    return code.leftJustified(lengthOfHrCode(type));
}

bool CodeSuivant(const TMasqueCode& masque, QString& code, int longueurMaximale)
{
    const QString forme = masque.Forme;
    if (code.isEmpty())
        return false;

    qsizetype length = forme.size();
    if (masque.Justification == 0)
        length = std::min(length, code.trimmed().size());
    QString next = code.leftJustified(length);
    for (qsizetype position = length - 1; position >= 0; --position) {
        const Increment outcome = increment(forme[position], next[position]);
        if (outcome == Increment::Done)
            code = next.left(longueurMaximale);
        if (outcome != Increment::Carry)
            return outcome == Increment::Done;
    }
    return false;
}

} // namespace ravo
