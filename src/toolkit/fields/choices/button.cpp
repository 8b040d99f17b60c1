#include "toolkit/fields/choices/button.h"

#include "core/forms/key_texts.h"
#include "core/forms/user_settings.h"
#include "toolkit/windows/icons.h"
#include "toolkit/windows/screen_window.h"

#include <QPushButton>

namespace ravo {
namespace {

// Values of Ttype.
constexpr int boutonDeChamp[] = {1, 42};
constexpr int boutonSansTexte[] = {2, 63};

constexpr std::pair<int, const char*> standardIcons[] = {
    {1, "dialog-ok"},        {2, "dialog-cancel"},     {3, "dialog-cancel"},
    {6, "go-previous"},      {7, "go-next"},           {10, "edit-find"},
    {15, "dialog-ok"},       {16, "dialog-cancel"},    {110, "dialog-ok"},
    {111, "document-print"}, {112, "document-import"}, {113, "list-add"},
    {114, "document-edit"},  {115, "edit-delete"},     {116, "document-preview"},
    {130, "edit-copy"},
};

QString captionOf(const ScreenItem& item)
{
    if (std::ranges::count(boutonSansTexte, item.champ.Ttype) > 0)
        return {};
    return item.text.isEmpty() ? STRACCEL_TexteBouton(item.champ.Message) : item.text;
}

// An icon that the screen names always shows; a standard one, as the user prefers.
QIcon iconOf(const ScreenItem& item)
{
    if (item.has("Icone"))
        return icon(item.attribute("Icone"));
    if (!interfaceSettings().BitMapBouton && !captionOf(item).isEmpty())
        return {};
    for (const auto& [number, name] : standardIcons) {
        if (number == item.champ.Message)
            return icon(name);
    }
    return {};
}

} // namespace

TButton2::TButton2(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), button_(new QPushButton(iconOf(item), {}))
{
    button_->setAutoDefault(false);
    button_->setFocusPolicy(Qt::TabFocus);
    button_->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
    if (!key().isEmpty() && !item.has("Aide"))
        button_->setToolTip(key().toString(QKeySequence::NativeText));
    setEditor(button_);
    TButton2::setCaption(captionOf(item));
    connect(button_, &QPushButton::clicked, this, [this] { Clic(); });
}

void TButton2::Actualise()
{
    // The screen looks for a key named by Touche among the buttons of the page shown.
    const Command command{isFieldButton() ? Command::Field : Command::Screen,
                          descripteur().Message};
    if (!key().isEmpty() && !item().has("Touche"))
        ecran().DeclareTouche(key(), command);
    if (caption().remove(u'&') == "Enregistrer")
        ecran().DeclareTouche(QKeySequence::Save, command);
}

Answer TButton2::PeutQuitter(int)
{
    FieldCall call{.event = FieldEvent::Validate,
                   .field = descripteur(),
                   .value = donnee(),
                   .key = descripteur().Message};
    return plainAnswer(AppelleProcedure(call));
}

void TButton2::Clic()
{
    if (isFieldButton())
        ecran().fieldCommandFromButton(*this);
    else
        ecran().TraiteCommande({Command::Screen, descripteur().Message});
}

void TButton2::setDefaultLook(bool isDefault)
{
    button_->setDefault(isDefault);
}

void TButton2::setCaption(const QString& caption)
{
    TEditChamps::setCaption(caption);
    button_->setText(caption);
}

bool TButton2::isFieldButton() const
{
    return std::ranges::count(boutonDeChamp, descripteur().Ttype) > 0;
}

QKeySequence TButton2::key() const
{
    if (item().has("Touche"))
        return QKeySequence(item().attribute("Touche"));
    Touche touche{descripteur().CarAppel, descripteur().FctAppel};
    if (touche == Touche())
        touche = STRACCEL_Touche(descripteur().Message);
    // Esc always sends the screen's close command.
    const QKeyCombination combination = keyCombination(touche);
    const bool usable = combination.key() != Qt::Key_unknown && combination.key() != Qt::Key_Escape;
    return usable ? QKeySequence(combination) : QKeySequence();
}

} // namespace ravo
