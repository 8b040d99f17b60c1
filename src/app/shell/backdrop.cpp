#include "app/shell/backdrop.h"

#include "app/shell/company/company_content.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/forms/user_settings.h"
#include "core/payroll/constants/period_totals.h"
#include "core/platform/paths.h"
#include "core/session/installation_settings.h"
#include "core/session/run_mode.h"
#include "toolkit/windows/look/colours.h"

#include <QEvent>
#include <QLocale>
#include <QMdiArea>
#include <QPainter>

namespace ravo {
namespace {

constexpr int lineGap = 12;

// The first thing that some payslips of the open month still wait for.
QString stepOfTheMonth()
{
    struct Step {
        Byte state;
        const char* one;
        const char* several;
    };
    static constexpr Step steps[] = {
        {EtatPaie::ACalculer, "1 bulletin à calculer", "%1 bulletins à calculer"},
        {EtatPaie::Calcule, "1 bulletin à éditer", "%1 bulletins à éditer"},
        {EtatPaie::ACloturer, "1 bulletin prêt : clôturez le mois une fois le salaire payé",
         "%1 bulletins prêts : clôturez le mois une fois les salaires payés"},
    };
    const std::map<int, int> counts = salariesParEtat();
    for (const Step& step : steps) {
        if (const auto waiting = counts.find(step.state); waiting != counts.end())
            return waiting->second == 1 ? QString(step.one)
                                        : QString(step.several).arg(waiting->second);
    }
    return "Clôturez le mois, puis ouvrez le suivant";
}

} // namespace

Backdrop::Backdrop(QMdiArea& workspace) : QObject(&workspace), workspace_(workspace)
{
    workspace.viewport()->installEventFilter(this);
}

void Backdrop::refresh()
{
    const QString picture = modePortail()                   ? "illustration-fond-fenetre-widget"
                            : interfaceSettings().ImageFond ? "fond-start-paie"
                                                            : QString();
    if (std::exchange(picture_, picture) != picture)
        illustration_ = QPixmap(productPath("rsc/images/" + picture + ".svg"));
    title_ = SocieteCourante ? parametresSociete().PS_Raison.text() : QString();
    period_ = periodText();
    advice_ = SocieteCourante ? nextStep() : QString();
    workspace_.viewport()->update();
}

QString Backdrop::nextStep()
{
    if (modeExecution() != ModeExecution::Normal)
        return "Ce plan sert de modèle aux nouvelles sociétés ; il se modifie par le menu "
               "Paramètres.\nPour en sortir : Fichier › Quitter le plan de paie.";
    if (staffedCompany_ != GSOC_CheminBase() && companyHasNoEmployee())
        return companyHasNoModel()
                   ? "Pour commencer, créez un bulletin modèle : Paramètres › Bulletins modèles."
                   : "Enregistrez votre premier salarié : Salariés › Nouveau salarié.\n"
                     "Vous pouvez aussi importer une liste de salariés (Outils › Importer des "
                     "données)\nou une ancienne déclaration (Déclarations › DADS-U › Importer une "
                     "déclaration).";
    staffedCompany_ = GSOC_CheminBase();
    if (!parametresPaie().PP_Mois_Ouvert)
        return "Passez la paie en comptabilité et déclarez-la, puis ouvrez le mois suivant : tout "
               "est à gauche, dans l'ordre.";
    // Counting takes a while in a large company, and nobody looks here while a window is open.
    return workspace_.subWindowList().isEmpty() ? stepOfTheMonth() : QString();
}

bool Backdrop::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::Paint)
        return false;
    auto* viewport = static_cast<QWidget*>(watched);
    QPainter painter(viewport);
    painter.fillRect(viewport->rect(), workspace_.background());
    const QSize corner = viewport->size() - illustration_.size();
    painter.drawPixmap(corner.width(), corner.height(), illustration_);

    QRect room = viewport->rect().adjusted(0, viewport->height() * 3 / 8, 0, 0);
    const auto write = [&](const QString& text, double scale, const QColor& colour) {
        if (text.isEmpty())
            return;
        QFont font = workspace_.font();
        font.setPointSizeF(font.pointSizeF() * scale);
        painter.setFont(font);
        painter.setPen(colour);
        QRect taken;
        painter.drawText(room, Qt::AlignHCenter | Qt::TextWordWrap, text, &taken);
        room.setTop(taken.bottom() + lineGap);
    };
    write(title_, 2.5, Colour::heading);
    write(period_, 1.5, Colour::quietText);
    room.setTop(room.top() + lineGap);
    write(advice_, 1.1, Colour::text);
    return true;
}

QString periodText()
{
    if (!SocieteCourante || modeExecution() != ModeExecution::Normal)
        return {};
    const F_PAI& paie = parametresPaie();
    const QString month = QLocale(QLocale::French).monthName(paie.PP_MoisEnCours);
    return QString("Paie : %1 %2%3")
        .arg(month, QString::number(paie.PP_AnneeEnCours), paie.PP_Mois_Ouvert ? "" : " (clôturé)");
}

} // namespace ravo
