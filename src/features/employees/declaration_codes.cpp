#include "features/employees/declaration_codes.h"

#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/code_tables.h"
#include "features/company/tables/code_table_screens.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/screens/lists/xml_zoom.h"

namespace ravo {
namespace {

// TA_TypeMotifPeriodeDASU, between "start" and "end".
constexpr Byte motifDeDebutEtDeFin = 1;

const DemandeZoom zoomDNA{"ZOOM\\S41_G01_00_006.xml"};

TableDeCodes classificationsOf(const F_RENSSAL& fiche)
{
    return {TypeTable::Classification,
            fiche.FP_Convention != 0 ? int(fiche.FP_Convention) : TableDeCodes::tous};
}

std::optional<F_TAB> readClassification(const F_RENSSAL& fiche, const QString& code)
{
    const TableDeCodes table = classificationsOf(fiche);
    const auto tables = openFile<F_TAB>();
    table.prepareCle(*tables, code);
    const bool known = !code.trimmed().isEmpty() && found(SCHERCHER(tables, table.index()));
    return known ? std::optional(*tables) : std::nullopt;
}

} // namespace

IssueCode enterMotifDePeriode(FieldCall& call)
{
    FileOwner apart;
    const File<F_TAB> motifs = apart.files().add<F_TAB>();
    const bool known = TABLE_ChercheCode(motifs, TypeTable::MotifPeriode, call.value.text());
    const Byte genre = known ? motifs->TA_TypeMotifPeriodeDASU : motifDeDebutEtDeFin;
    const auto sameKind = [&] {
        const Byte autre = motifs->TA_TypeMotifPeriodeDASU;
        return autre == genre || autre == motifDeDebutEtDeFin || genre == motifDeDebutEtDeFin;
    };
    return ChoisitCodeParNature({.owner = apart,
                                 .nature = NatureCode::CodeTable,
                                 .code = call.value,
                                 .liste = call.zoom(),
                                 .type = TypeTable::MotifPeriode,
                                 .accepte = sameKind});
}

std::optional<QString> titreDuCodeDNA(const QString& code)
{
    const auto ligne =
        code.trimmed().isEmpty() ? std::nullopt : ChercheValeurListeXML(zoomDNA, code);
    return ligne ? std::optional(ligne->value(1)) : std::nullopt;
}

Answer enterCodeDNA(FieldCall& call, QString& libelle, const QString& titreDeLaListe)
{
    if (call.zoom())
        return ZoomCodeLibelleXML(call, {zoomDNA.fichier, titreDeLaListe}, libelle);
    const std::optional<QString> titre = titreDuCodeDNA(call.value.text());
    const Answer answer = checkCode(call, [&] { return titre.has_value(); });
    if (accepts(answer))
        libelle = titre.value_or("");
    return answer;
}

Answer enterClassification(FieldCall& call, F_RENSSAL& fiche)
{
    const QString code = call.value.text();
    const std::optional<F_TAB> choisie = call.zoom()
                                             ? TAB_L_ChoisitCode(classificationsOf(fiche), code)
                                             : readClassification(fiche, code);
    if (!choisie || !(call.zoom() || call.changed()))
        return call.zoom() ? Answer::No : checkCode(call, [] { return false; });
    call.value.setText(choisie->TA_Code.text());
    fiche.FP_Convention = choisie->TA_Caisse;
    return Answer::YesRedisplay;
}

QString titreDeLaClassification(const F_RENSSAL& fiche)
{
    return readClassification(fiche, fiche.FP_CodeClassification).value_or(F_TAB()).TA_Intitule;
}

} // namespace ravo
