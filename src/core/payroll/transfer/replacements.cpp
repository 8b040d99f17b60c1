// What a transfer replaces in its target, in the words of those who keep it.
#include "core/payroll/constants/constant_texts.h"
#include "core/payroll/transfer/copier.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

#include <map>

namespace ravo {
namespace {

// Fields whose values a screen shows as choices.
const std::map<std::string_view, int> tablesDesChoix{{"RU_imprimable", 723}, {"RU_Cloture", 724}};

QStringList sans(const QStringList& lignes, const QStringList& communes)
{
    QStringList propres;
    std::ranges::copy_if(lignes, std::back_inserter(propres),
                         [&](const QString& ligne) { return !communes.contains(ligne); });
    return propres;
}

} // namespace

QString Copieur::texteDuChamp(const FieldDescription& field, RecordBytes record)
{
    const ValueRef value = fieldValue(record, field);
    if (const Operand* operande = value.operand())
        return LibelleOperande(*operande);
    if (value.isReal())
        return LibelleOperande(Operand::ofValue(value.number()));
    if (value.type() == ValueRef::Type::Day)
        return FormateDate(DayNumber(value.integer()));
    if (const auto table = tablesDesChoix.find(field.name); table != tablesDesChoix.end())
        return LibelleCodeTable(table->second, int(value.integer()) + 1).trimmed();
    if (value.type() != ValueRef::Type::Bytes)
        return value.isText() ? value.text().trimmed() : QString::number(value.integer());
    constexpr int bitsPerByte = 8;
    QStringList members;
    for (int bit = 0; bit < field.size * bitsPerByte; ++bit) {
        if (value.testBit(bit))
            members << QString::number(bit + 1);
    }
    return members.join(", ");
}

void Copieur::remplace(const QString& valeur, const QStringList& anciennes,
                       const QStringList& nouvelles)
{
    const QString ancienne = sans(anciennes, nouvelles).join(" ; ");
    const QString nouvelle = sans(nouvelles, anciennes).join(" ; ");
    if (ancienne != nouvelle && !estEcartee())
        resultat_.remplacements.push_back(
            {fiche_, code_.trimmed(), titre_, valeur, ancienne, nouvelle, surDemande_});
}

bool Copieur::surDemande(const QString& valeur, const QString& ancienne, const QString& nouvelle,
                         const QString& sinon, const QString& fait)
{
    if (estEcartee())
        return false;
    resultat_.remplacements.push_back(
        {fiche_, code_.trimmed(), titre_, valeur, ancienne, nouvelle, true});
    const bool accepted = options.demandees.contains(fiche_);
    if (const QString& issue = accepted ? fait : sinon; !issue.isEmpty())
        erreur(issue);
    return accepted;
}

void Copieur::compareFiches(const TableNotes& notes, RecordBytes ancienne, RecordBytes nouvelle)
{
    bool autres = false;
    for (const FieldDescription& field : notes.table.fields) {
        const auto part = [&](RecordBytes record) {
            return record.subspan(field.offset, field.size);
        };
        if (std::ranges::equal(part(ancienne), part(nouvelle)))
            continue;
        const QString title = notes.titleOf(field);
        if (!title.isEmpty())
            remplace(title, {texteDuChamp(field, ancienne)}, {texteDuChamp(field, nouvelle)});
        else if (!field.counter && !field.name.starts_with("ZR_") &&
                 field.name.find("ModiFiche") == std::string_view::npos)
            autres = true;
    }
    if (autres)
        remplace(programText(u"TRFAUT"), {programText(u"TRFSIE")}, {programText(u"TRFNOU")});
}

QString Copieur::texteDeLaLigne(const TableNotes& notes, RecordBytes ligne)
{
    QStringList valeurs;
    for (const FieldDescription& field : notes.table.fields) {
        if (!notes.titleOf(field).isEmpty())
            valeurs << texteDuChamp(field, ligne);
    }
    valeurs.removeAll(QString());
    return valeurs.join(' ');
}

void Copieur::compareLignes(const TableNotes& notes, const QStringList& anciennes,
                            const QStringList& nouvelles)
{
    // The rows of a constant are part of its definition.
    if (fiche_.categorie.genre != GenreTransfert::Constantes)
        remplace(QString::fromUtf8(notes.table.title), anciennes, nouvelles);
}

QStringList Copieur::nomsDesCumuls(const EnsembleCumuls& ensemble)
{
    QStringList noms;
    for (int classe = 0; classe < int(ensemble.size()); ++classe) {
        for (int indice = 0; indice < CumulsParClasse; ++indice) {
            if (ensemble[classe].test(indice))
                noms << nomDuCumul(BSEL_D_NumeroCumul(classe, indice));
        }
    }
    return noms;
}

QString Copieur::nomDuCumul(int numero)
{
    BSEL_D_PoseCleTypeNumero(constantesCible_, ConstanteCumul, numero);
    return found(SCHERCHER(constantesCible_, 2)) ? constantesCible_->CT_Code.text()
                                                 : QString::number(numero);
}

} // namespace ravo
