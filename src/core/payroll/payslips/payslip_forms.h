// Which form a payslip takes: its model's choice, else the company's.
#pragma once

#include <QString>

#include <functional>

namespace ravo {

class SalarieEnPaie;
struct F_SAL;

// BM_ChoixTypeBulletin, PP_TypeBulletin and their twins for PDF files. Any other value leaves the
// choice to the company or, for a PDF file, to what is chosen for paper.
enum class FormeBulletin { Officielle = 12, Detaillee = 13, Dessinee = 25 };

struct PresentationBulletin {
    FormeBulletin forme = FormeBulletin::Officielle;
    QString formulaire = {}; // the document of the report generator, when it is drawn
};

PresentationBulletin presentationDuBulletin(SalarieEnPaie& salarie, bool pdf);
// What has payslips of the open company drawn with that form, as the user knows it.
QStringList utilisateursDuFormulaire(const QString& formulaire);

// The payslips drawn with the report generator, which fills this.
struct BulletinsDessines {
    std::function<bool(const QString& code)> existe;
    std::function<bool(QString& code)> choisit; // modal; true when the user chose one
    // The pages of that employee's open payslip; false when the form is missing or damaged.
    std::function<bool(const F_SAL& salarie, const QString& code, const QString& spool)> ecrit;
};
extern BulletinsDessines bulletinsDessines;

} // namespace ravo
