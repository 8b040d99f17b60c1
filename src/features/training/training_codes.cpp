#include "features/training/training_codes.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_COMPETENCESDEMANDEES.h"
#include "core/datamodel/records/F_ENTREVAL.h"
#include "core/datamodel/records/F_SOUHAIT.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/input_masks.h"
#include "core/payroll/training/cost_lines.h"
#include "core/runtime/dates.h"
#include "toolkit/common/code_fields.h"

namespace ravo {

namespace {

constexpr int masqueDesCodes = 9;

QString sousMasque(const auto& forme, int cadrage, char numerique, char lettre, char deux,
                   const QString& code)
{
    if (!forme.isBlank())
        DefinitMasqueCodeFormation(forme, cadrage, numerique, lettre, deux);
    return forme.isBlank() ? code : MASQUE_Applique(masqueDesCodes, false, code).trimmed();
}

} // namespace

QString codeDeFormation(NatureCode nature, int type, const QString& code)
{
    if (code.trimmed().isEmpty() || !SocieteCourante)
        return code.trimmed();
    const auto& p = SocieteCourante->DonneParforPG().fiche().PF_.FORM_;
    switch (nature) {
    case NatureCode::CodeTableGRH:
        return codeGRHComplet(type, code.trimmed());
    case NatureCode::Stage:
        return sousMasque(p.FormatCodeStage, p.CadrageCodeStage, p.CodeStage_numerique,
                          p.CodeStage_alphabetique, p.CodeStage_alphanumerique, code);
    case NatureCode::SessionFormation:
        return sousMasque(p.FormatCodeFormation, p.CadrageCodeFormation, p.CodeForm_numerique,
                          p.CodeForm_alphabetique, p.CodeForm_alphanumerique, code);
    default:
        return code;
    }
}

Answer checkCodeDeFormation(FieldCall& call, NatureCode nature, int type)
{
    if (call.validating() && (call.changed() || call.zoom()))
        call.value.setText(codeDeFormation(nature, type, call.value.text()));
    return controlCode(call, nature, type);
}

QString libelleDeFormation(NatureCode nature, const QString& code, int type)
{
    return libelleCode(nature, codeDeFormation(nature, type, code), type);
}

QString libelleDeCompetenceDemandee(int numero)
{
    const auto demandees = openFile<F_COMPETENCESDEMANDEES>();
    demandees->CD_CompteurCompDemandee = numero;
    if (numero == 0 || !found(SCHERCHER(demandees, 2)))
        return {};
    const QString competence =
        libelleDeFormation(NatureCode::Competence, demandees->TCC_CodeCompetence);
    const auto entretiens = openFile<F_ENTREVAL>();
    entretiens->ECC_CompteurNumero = demandees->ECC_CompteurEntretien;
    return found(SCHERCHER(entretiens, 3))
               ? competence + " (" + FormateDate(entretiens->ECC_DateEntretien) + ')'
               : competence;
}

QString objetDuSouhait(const F_SOUHAIT& souhait)
{
    using namespace TypeTableGRH;
    const QString known[] = {libelleDeFormation(NatureCode::Stage, souhait.ST_Stage),
                             intituleGRH(Theme, souhait.TG_ThemeSouhait),
                             intituleGRH(Domaine, souhait.TG_DomaineSouhait),
                             intituleGRH(Objectif, souhait.TG_Objectif),
                             libelleDeCompetenceDemandee(souhait.SO_CompDemandeeLiee),
                             souhait.SO_Justificatif1};
    const auto first =
        std::ranges::find_if(known, [](const QString& text) { return !text.trimmed().isEmpty(); });
    return first == std::end(known) ? QString() : *first;
}

void CodesDeFormation::declare(const char* nom, NatureCode nature, ValueRef code, int type,
                               std::function<void()> suite)
{
    Code& declared = codes_.emplace_back(Code{nature, type, code, std::move(suite), {}});
    ecran_.bind(nom, declared.libelle);
    const auto etat = [this, &declared](FieldCall&) {
        const Answer own = declared.restriction ? declared.restriction() : Answer::Yes;
        return own == Answer::Yes && !modifiable_() ? Answer::Disabled : own;
    };
    ecran_.onField(FieldKey::value(code),
                   {.display = etat, .enter = etat, .validate = [this, &declared](FieldCall& call) {
                        return validate(call, declared);
                    }});
}

void CodesDeFormation::declareDescription(const std::array<ValueRef, 7>& codes,
                                          std::function<void()> autreConvention)
{
    using namespace TypeTableGRH;
    constexpr std::pair<const char*, int> tables[] = {
        {"domaine", Domaine},
        {"theme", Theme},
        {"objectif", Objectif},
        {"typeAction", TypeAction},
        {"classification", ActionFormation},
        {"cadre", CadreFonctionnement},
        {"convention", TypeConvention},
    };
    for (std::size_t i = 0; i < codes.size(); ++i)
        declare(tables[i].first, NatureCode::CodeTableGRH, codes[i], tables[i].second,
                i + 1 == codes.size() ? autreConvention : nullptr);
    linkThemeAuDomaine(codes[0], codes[1]);
}

CodesDeFormation::Code& CodesDeFormation::codeAt(ValueRef code)
{
    return *std::ranges::find(codes_, code, &Code::code);
}

Answer CodesDeFormation::validate(FieldCall& call, Code& code)
{
    // Once completed: who types the same code again, without its blanks, changes nothing.
    const Answer answer = checkCodeDeFormation(call, code.nature, code.type);
    if (!accepts(answer) || !(call.changed() || call.zoom()))
        return answer;
    code.code.setText(call.value.text());
    reread(code);
    if (code.suite)
        code.suite();
    call.value.setText(code.code.text());
    return Answer::YesRedisplay;
}

void CodesDeFormation::linkThemeAuDomaine(ValueRef domaine, ValueRef theme)
{
    Code& leDomaine = codeAt(domaine);
    Code& leTheme = codeAt(theme);
    const auto domaineDuTheme = [&leTheme] {
        return codeGRH(TypeTableGRH::Theme, leTheme.code.text()).TG_.Domaine;
    };
    leDomaine.suite = [=, &leDomaine, &leTheme] {
        const auto sien = domaineDuTheme();
        if (!sien.isBlank() && sien.text() != leDomaine.code.text()) {
            leTheme.code.clear();
            reread(leTheme);
        }
    };
    leTheme.suite = [=, &leDomaine] {
        const auto sien = domaineDuTheme();
        if (!sien.isBlank()) {
            leDomaine.code.setText(sien.text());
            reread(leDomaine);
        }
    };
}

void CodesDeFormation::restreins(ValueRef code, std::function<Answer()> etat)
{
    codeAt(code).restriction = std::move(etat);
}

void CodesDeFormation::reread(Code& code)
{
    code.libelle = libelleDeFormation(code.nature, code.code.text(), code.type);
}

void CodesDeFormation::reread()
{
    for (Code& code : codes_)
        reread(code);
}

} // namespace ravo
