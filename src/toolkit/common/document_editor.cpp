#include "toolkit/common/document_editor.h"

#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "toolkit/fields/word-processor/word_processor.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

#include <QFile>

namespace ravo {

namespace {

class EditeurDeDocument : public ContexteStandard {
public:
    explicit EditeurDeDocument(QString fichier)
        : fichier_(std::move(fichier)), ouvert_(readOneDocument(fichier_))
    {
        constexpr int fermer = 5, enregistrer = 84;
        for (const int commande : TTraitementTexte::commandes())
            FIN_STD_DeclareCommande(commande, [this, commande] {
                champ().Commande(commande);
                if (const std::optional<bool> checked = champ().cochee(commande))
                    fenetre().commands().setChecked(commande, *checked);
                return ScreenAnswer::Stay;
            });
        FIN_STD_DeclareCommande(enregistrer, [this] {
            save();
            return ScreenAnswer::Stay;
        });
        FIN_STD_DeclareCommande(fermer, [this] {
            const int answer = champ().lettre().isModified() ? MAIN_AfficheBoite(Boite::Enregistrer)
                                                             : int(Reponse::Abandonner);
            return answer == Reponse::Abandonner || (answer == Reponse::Enregistrer && save())
                       ? ScreenAnswer::Close
                       : ScreenAnswer::Stay;
        });
    }

    void init() override
    {
        ContexteStandard::init();
        if (ouvert_)
            champ().display(std::move(ouvert_));
    }

private:
    TMyMDIChild& fenetre() const { return static_cast<TMyMDIChild&>(ecran()); }
    TTraitementTexte& champ() const { return *fenetre().find<TTraitementTexte>(); }

    bool save()
    {
        QTextDocument& document = champ().lettre();
        const bool empty = document.toPlainText().trimmed().isEmpty(); // a picture is a character
        const bool done = empty ? !QFile::exists(productPath(fichier_)) || DeleteF(fichier_)
                                : replaceFile(fichier_, writeLettre(document));
        if (done)
            document.setModified(false);
        else
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
        return done;
    }

    const QString fichier_;
    std::unique_ptr<QTextDocument> ouvert_; // until the screen shows it
};

} // namespace

std::unique_ptr<QTextDocument> readOneDocument(const QString& fichier)
{
    constexpr qint64 largest = 64 << 20;
    QFile file(productPath(fichier));
    const QByteArray bytes = file.open(QIODevice::ReadOnly) ? file.read(largest) : QByteArray();
    if (std::unique_ptr<QTextDocument> letter = readLettre(bytes))
        return letter;
    std::unique_ptr<QTextDocument> text = nouvelleLettre();
    text->setPlainText(fromCp1252(bytes).remove(u'\r'));
    text->setModified(false);
    return text;
}

void editDocument(int ecran, const QString& fichier)
{
    OuvreEcran(ecran, std::make_shared<EditeurDeDocument>(fichier), {.alwaysModal = true});
}

} // namespace ravo
