// Shows the document, in rich, Markdown or plain text, whose file name is the field's value. In its
// text, HPLNK{words,target} makes the words a link.
#pragma once

#include "toolkit/windows/field_control.h"

class QTextBrowser;

namespace ravo {

class TQNRichEdit : public TEditChamps {
public:
    TQNRichEdit(TMyMDIChild& ecran, const ScreenItem& item);

    void AfficheDonnee() override;
    bool AccepteFocus() const override { return true; }

    // A target is a mail address led by "mailto:", a file beside the document, or a web page, whose
    // address begins with "www." or a scheme.
    void openLink(const QString& target);

protected:
    void setEditable(bool) override {}

private:
    void load();
    void makeLinks();

    QTextBrowser* browser_;
    QString file_;
    QStringList targets_;
};

} // namespace ravo
