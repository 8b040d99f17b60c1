#include "features/import/rules/kinds/records/lookups.h"

#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/database/generated.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/input_masks.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/skills/posts.h"
#include "core/runtime/text_forms.h"
#include "features/import/rules/kinds/records/field_checks.h"
#include "features/import/rules/report.h"

#include <QRegularExpression>

namespace ravo {

FormeDeCode sousMasque(int masque)
{
    return [masque](const QString& code) { return codeSousMasque(masque, code); };
}

FormeDeCode codeDeTable(int type)
{
    return [type](const QString& code) {
        TABLE_DefinitMasqueCode(type);
        return sansBlancDevant(masqueDesCodes, codeDeTableComplet(type, code.toUpper()));
    };
}

FormeDeCode codeGRH(int type)
{
    return [type](const QString& code) {
        TABGRH_DefinitMasqueCode(type);
        return sansBlancDevant(masqueDesCodes, codeGRHComplet(type, code));
    };
}

static QString sousMasqueDesCodes(const QString& code)
{
    const QString complete = MASQUE_Applique(masqueDesCodes, false, code);
    return MASQUE_Verifie(masqueDesCodes, complete) ? sansBlancDevant(masqueDesCodes, complete)
                                                    : QString();
}

FormeDeCode codeDeNature()
{
    return [](const QString& code) {
        DefinitMasqueCodeNature();
        return sousMasqueDesCodes(code);
    };
}

FormeDeCode codeDeTemps(int genre)
{
    return [genre](const QString& code) {
        definitMasqueTableTemps(genre);
        return sousMasqueDesCodes(code);
    };
}

FormeDeCode codeDeSalarie()
{
    return [](const QString& code) {
        if (!code.startsWith('$'))
            return codeSousMasque(NumeroMasque::Matricule, code);
        constexpr int parNumero = 3;
        const auto fiches = openFile<F_RENSSAL>();
        fiches->FP_NumeroSQL = code.mid(1).trimmed().toInt();
        return fiches->FP_NumeroSQL != 0 && found(SCHERCHER(fiches, parNumero))
                   ? fiches->SA_Matricule.text()
                   : QString();
    };
}

bool hasLostZeros(const QString& matricule)
{
    static const QRegularExpression zeros("^[0 ]+");
    const QString typed = codeDeSalarie()(matricule.trimmed());
    const QString significant = QString(typed).remove(zeros).trimmed();
    const auto salaries = openFile<F_SAL>();
    if (significant.isEmpty() || found(ChercheSalarie(salaries, typed)))
        return false;
    constexpr int longest = 10;
    for (int count = 0; count + significant.size() <= longest; ++count) {
        const QString code = codeDeSalarie()(QString(count, u'0') + significant);
        if (!code.isEmpty() && code != typed && found(ChercheSalarie(salaries, code)))
            return true;
    }
    return false;
}

FormeDeCode codeDAffectation(int rang)
{
    return [rang](const QString& code) {
        const QString strict = codeDeTemps(rang)(code);
        return strict.isEmpty() ? codeDeTemps(rang + TableTemps::SecondeSerie)(code) : strict;
    };
}

FormeDeCode codeDeSection(int plan)
{
    return [plan](const QString& code) {
        definitMasqueDesSections(plan);
        return sousMasqueDesCodes(code);
    };
}

FormeDeCode codeDeCompetence(int table)
{
    return [table](const QString& code) {
        definitMasqueCompetences(table);
        return sousMasqueDesCodes(code);
    };
}

FormeDeCode codeDePoste(int genre)
{
    return [genre](const QString& code) {
        definitMasqueDesPostes(GenrePoste(genre));
        return sousMasqueDesCodes(code);
    };
}

FormeDeCode codeDeStage()
{
    return [](const QString& code) {
        const auto& p = SocieteCourante->DonneParforPG().fiche().PF_.FORM_;
        DefinitMasqueCodeFormation(p.FormatCodeStage, p.CadrageCodeStage, p.CodeStage_numerique,
                                   p.CodeStage_alphabetique, p.CodeStage_alphanumerique);
        return p.FormatCodeStage.isBlank() ? code : trimmedRight(sousMasqueDesCodes(code));
    };
}

FormeDeCode codeDeSession()
{
    return [](const QString& code) {
        const auto& p = SocieteCourante->DonneParforPG().fiche().PF_.FORM_;
        DefinitMasqueCodeFormation(p.FormatCodeFormation, p.CadrageCodeFormation,
                                   p.CodeForm_numerique, p.CodeForm_alphabetique,
                                   p.CodeForm_alphanumerique);
        return p.FormatCodeFormation.isBlank() ? code : trimmedRight(sousMasqueDesCodes(code));
    };
}

FormeDeCode codeDeBeneficiaire()
{
    return [](const QString& code) {
        DefinitMasqueCode(parametresPaie().PP_Beneficiaire);
        return trimmedRight(sousMasqueDesCodes(code.toUpper()));
    };
}

QString codeDeCaisse(int type, int caisse, const QString& code)
{
    const std::optional<F_KES> fonds = readCaisse(caisse);
    if (!fonds)
        return {};
    TMasqueCode masque = masqueDesCodesDucs(*fonds);
    if (type == TypeTable::RuptureDUCS)
        masque._Numerique = masque._Alphanum = masque._Alphabetique = '_';
    DefinitMasqueCode(masque);
    return sousMasqueDesCodes(code);
}

FormeDeCode codeEnChiffres()
{
    return [](const QString& code) {
        const bool digits = std::ranges::all_of(code, [](QChar c) { return c.isDigit(); });
        return digits ? code : QString();
    };
}

FormeDeCode codeEnCapitales()
{
    return [](const QString& code) { return code.toUpper(); };
}

void putValeurs(RecordBytes fiche, const TableDescription& table,
                const std::vector<ValeurFixe>& valeurs)
{
    for (const auto& [champ, valeur] : valeurs)
        fieldValue(fiche, *table.field(champ)).setNumber(valeur);
}

void completeVides(RecordBytes fiche, const TableDescription& table, RecordBytes source,
                   RecordBytes donnes)
{
    const auto isZero = [](Byte byte) { return byte == 0; };
    for (const FieldDescription& field : table.fields) {
        const RecordBytes own = fiche.subspan(field.offset, field.size);
        if (std::ranges::all_of(own, isZero) && donnes[field.offset] == 0)
            std::ranges::copy(source.subspan(field.offset, field.size), own.begin());
    }
}

bool findRecord(FileOwner& owner, const Recherche& recherche, const ValueRef& code)
{
    const bool isNumber = code.isInteger();
    if (!isNumber && recherche.forme) {
        const QString complete = recherche.forme(trimmedRight(code.text()));
        if (isBlank(complete) || !code.setText(complete))
            return false;
    }
    const TableDescription& table = *recherche.table;
    const RecordFile file = owner.files().add(table.number());
    SVIDER(file);
    putValeurs(file.buffer(), table, recherche.fixes);
    const ValueRef key = fieldValue(file.buffer(), *table.field(recherche.cle));
    if (!(key.isInteger() ? key.setNumber(isNumber ? code.number() : code.text().toInt())
                          : key.setText(isNumber ? QString::number(code.integer()) : code.text())))
        return false;
    // As its record spells it: keys fold "prod" into "PROD", and comparisons do not.
    return found(SCHERCHER(file, recherche.index)) &&
           (!key.isText() || isNumber || code.setText(key.text()));
}

QStringList codesCites(const QString& texte)
{
    static const QRegularExpression separateurs("[ ,+]+");
    return texte.split(separateurs, Qt::SkipEmptyParts);
}

std::optional<std::vector<int>> nombresCites(const QString& texte, int limite)
{
    std::vector<int> nombres;
    if (texte.trimmed() == "-")
        return nombres;
    for (const QString& each : codesCites(texte)) {
        bool number = false;
        const int nombre = each.toInt(&number);
        if (!number || nombre < 0 || nombre >= limite)
            return std::nullopt;
        nombres.push_back(nombre);
    }
    return nombres;
}

int readCumul(const QString& constante, int& cumul)
{
    const std::optional<F_CST> lue = readConstante(constante);
    if (!lue)
        return ErreurImportation::Constante;
    cumul = lue->CT_Operande1;
    return lue->CT_TypeCst == ConstanteCumul ? 0 : int(ErreurImportation::PasUnCumul);
}

} // namespace ravo
