#include "toolkit/launcher/progress.h"

#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/printing/print_job.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/screens/standard/standard_screen.h"

namespace ravo {

namespace {

constexpr int groupeProgression = 208;
constexpr int intervalInMs = 100;

} // namespace

Progression::Progression(ContexteEcran& contexte) : contexte_(contexte)
{
    contexte.bind(groupeProgression, 1, name_);
    contexte.bind(groupeProgression, 2, count_);
    contexte.bind(groupeProgression, 3, percent_);
}

void Progression::pendant(const std::function<void()>& travail, int ecran)
{
    name_.clear();
    count_.clear();
    done_ = percent_ = page_ = 0;
    shown_.invalidate();

    const QString title = contexte_.ecran().title();
    const auto declareWork = [&] {
        WINSTD_FixeTitreEcranActif(title);
        SAISVARS_AjouteProcChamp(champTravail, [&](FieldCall& call) {
            if (!call.entering())
                return Answer::Yes;
            travail();
            return Answer::CloseScreen;
        });
    };
    WINSTD_OuvreEcranStandard(contexte_, ecran, {.init = declareWork});
}

bool Progression::avance(const F_SAL& courant, int total)
{
    countOneOf(total);
    return show(&courant, total);
}

bool Progression::avance(int faits, int total, const QString& travail)
{
    name_ = travail;
    done_ = faits;
    return show(nullptr, total);
}

SuiviEdition Progression::suivi(int ecran, const F_SAL* courant, int total)
{
    const auto around = [this, ecran](const std::function<void()>& pages) {
        pendant(pages, ecran);
    };
    const auto step = [this, courant, total, last = -1](int page) mutable {
        page_ = page;
        if (courant && std::exchange(last, courant->SA_No_Salarie) != courant->SA_No_Salarie)
            countOneOf(total);
        return show(courant, total);
    };
    return {around, step};
}

SuiviEdition Progression::suivi(const int& faits, int total)
{
    SuiviEdition suivi = this->suivi();
    suivi.avance = [this, &faits, total](int page) {
        page_ = page;
        return avance(faits, total);
    };
    return suivi;
}

// A second pass starts again from 1.
void Progression::countOneOf(int total)
{
    done_ = done_ % std::max(total, 1) + 1;
}

bool Progression::show(const F_SAL* courant, int total)
{
    // Showing each employee would cost more than processing him.
    if (shown_.isValid() && !shown_.hasExpired(intervalInMs))
        return true;
    shown_.start();
    QStringList counts;
    if (courant)
        name_ = identiteSalarie(*courant);
    if (done_ > 0)
        counts << programText(u"PROGRE").arg(done_).arg(total);
    if (page_ > 0)
        counts << programText(u"PROPAG").arg(page_);
    count_ = counts.join(", ");
    percent_ = 100 * done_ / std::max(total, 1);
    if (TMDIChildDeBase* shown = EcranCourant())
        shown->Reaffiche();
    return interaction().showProgress(name_, done_, total);
}

} // namespace ravo
