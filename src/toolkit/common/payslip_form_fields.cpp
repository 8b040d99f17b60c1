#include "toolkit/common/payslip_form_fields.h"

#include "core/forms/screen_context.h"
#include "core/payroll/payslips/payslip_forms.h"
#include "toolkit/fields/choices/choice_fields.h"

namespace ravo {

namespace {

// Several values leave the choice to the company: only one is offered.
void offerOne(const DescripteurChamp& field, int current)
{
    constexpr std::uint32_t same = 1u << 0 | 1u << 11 | 1u << 23 | 1u << 24;
    const std::uint32_t own = current < 32 ? 1u << current : 0;
    AjouteCodes(field, ~0u);
    RetireCodes(field, same & ~(same & own ? own : 1u));
}

Answer takeForm(FieldCall& call)
{
    QString code = call.validating() ? call.value.text().trimmed() : QString();
    const bool unknown = !code.isEmpty() && call.changed() && !bulletinsDessines.existe(code);
    if (!call.validating() || (!call.zoom() && !unknown))
        return Answer::Yes;
    if (!bulletinsDessines.choisit(code))
        return unknown ? Answer::No : Answer::Yes;
    call.value.setText(code);
    return Answer::YesRedisplay;
}

} // namespace

void declareFormeDesBulletins(ContexteEcran& contexte, Byte& type, ShortString<8>& formulaire)
{
    constexpr int drawn = int(FormeBulletin::Dessinee);
    contexte.onField(type, [&](FieldCall& call) {
        if (call.displaying())
            offerOne(call.field, type);
        if (!call.validating() || !call.changed())
            return Answer::Yes;
        if (call.value.integer() != drawn)
            formulaire = "";
        return Answer::YesRedisplay;
    });
    contexte.onField(formulaire, [&](FieldCall& call) {
        return type == drawn ? takeForm(call) : Answer::Disabled;
    });
}

} // namespace ravo
