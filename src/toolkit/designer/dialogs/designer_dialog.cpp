#include "toolkit/designer/dialogs/designer_dialog.h"

#include "core/platform/code_pages.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {

DesignerDialog::DesignerDialog()
{
    FIN_STD_DeclareCommande(Commande::Valider, [this] {
        return withinBounds() && accept() ? ScreenAnswer::Close : ScreenAnswer::Stay;
    });
}

void DesignerDialog::init()
{
    ContexteStandard::init();
    if (!title.isEmpty())
        ecran().setTitle(title);
}

void DesignerDialog::bindNumber(const QString& name, int& value, int lowest, int highest)
{
    bind(name, value);
    bounded_.push_back({name, &value, value, lowest, highest});
}

void DesignerDialog::bindLength(const QString& name, TypedLength& length, int highest)
{
    bindNumber(name, length.tenths, 0, highest);
}

bool DesignerDialog::withinBounds()
{
    const auto wrong = std::ranges::find_if(bounded_, [](const Bounded& each) {
        return *each.value != each.first &&
               (*each.value < each.lowest || *each.value > each.highest);
    });
    if (wrong == bounded_.end())
        return true;
    MAIN_AfficheBoite(Boite::Information, programText(u"FORINV"),
                      programText(u"FORBOR").arg(wrong->lowest).arg(wrong->highest));
    auto& window = static_cast<TMyMDIChild&>(ecran());
    for (TEditChamps* field : window.fields()) {
        if (field->descripteur().NomDonnee == wrong->name && field->shown())
            window.moveFocusTo(*field);
    }
    return false;
}

void DesignerDialog::onButton(int command, const std::function<void()>& action)
{
    FIN_STD_DeclareCommande(command, [action] {
        action();
        return ScreenAnswer::Redisplay;
    });
}

bool runDialog(int screen, std::shared_ptr<DesignerDialog> dialog, const JeuModes& modes)
{
    return OuvreEcran(screen, std::move(dialog), {.modes = modes, .alwaysModal = true}) ==
           Commande::Valider;
}

QString numberedTitle(const QString& caption, int number, const FormObject& object)
{
    return caption + QString("%1 ").arg(number, 5) + fromCp1252(object.text);
}

} // namespace ravo
