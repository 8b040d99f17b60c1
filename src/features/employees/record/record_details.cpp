// What the buttons of the employee record open: a part of it, his team, his photograph.
#include "core/datamodel/employee/employee_access.h"
#include "core/forms/handler_tables.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/dadsu/rules/file/rubric_rules.h"
#include "features/employees/hierarchy/hierarchy_screen.h"
#include "features/employees/record/employee_record.h"
#include "toolkit/fields/displays/picture.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/layout/pages.h"
#include "toolkit/windows/screen_window.h"

#include <QBuffer>
#include <QDir>
#include <QFileInfo>

namespace ravo {
namespace {

using namespace CommandeFiche;

constexpr int messagePhotoRefusee = 915;
constexpr QSize largestPhoto(480, 640);

QImage readPhoto(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? readWholePicture(file.readAll()) : QImage();
}

} // namespace

bool savePhoto(const QString& source, const F_SAL& salarie)
{
    QImage photo = readPhoto(source);
    if (photo.size().boundedTo(largestPhoto) != photo.size())
        photo = photo.scaled(largestPhoto, Qt::KeepAspectRatio, Qt::SmoothTransformation);

    const QString cible = DonneNomFichierPhoto(salarie);
    QBuffer contenu;
    const bool saved = !photo.isNull() && photo.save(&contenu, "BMP") &&
                       QDir().mkpath(QFileInfo(cible).path()) && replaceFile(cible, contenu.data());
    if (!saved)
        MAIN_AfficheMessage(Boite::Information, messagePhotoRefusee);
    return saved;
}

// A field that the annual declaration takes up says for which rubric.
void SAL_G_InfoChamps(TMyMDIChild& ecran)
{
    const TXMLTableRubrique rubriques;
    for (TEditChamps* const champ : ecran.fields()) {
        const DescripteurChamp& descripteur = champ->descripteur();
        if (champ->toolTip().isEmpty())
            champ->setToolTip(rubriques.InfoChamp(descripteur.CodeFile, descripteur.CodeChamp));
    }
}

void FicheSalarie::init()
{
    Fiche::init();
    SAL_G_InfoChamps(static_cast<TMyMDIChild&>(ecran()));
}

// What the user typed there is put back unless he validates.
ScreenAnswer FicheSalarie::openDetail(const DetailDeFiche& detail)
{
    if (!exigeMatricule())
        return ScreenAnswer::Stay;
    if (detail.page && !canSee(*detail.page)) {
        reportMissingRight();
        return ScreenAnswer::Stay;
    }
    const F_RENSSAL avant = personnel_;
    auto& risques = personnel_.FP_AutresDADSU_;
    for (auto* code : {&risques.CodeRisqueMalad, &risques.CodeRisqueAT, &risques.CodeRisqueVPat,
                       &risques.CodeRisqueVSal}) {
        if (detail.commande == Risques && code->isBlank())
            *code = codeRegimeGeneral;
    }
    const bool modifiable = FIN_STD_FicheModifiable();
    // Its own buttons are commands of the record, which it must neither save nor close.
    const auto repond = [this](ScreenCall& call) {
        const bool ends = call.request == Commande::Valider || call.request == Commande::Fermer;
        return ends ? ScreenAnswer::Close : FIN_STD_ExecuteCommande(call);
    };
    const auto init = [&] {
        EcranCourant()->FixeEnConsultation(!modifiable);
        SAISVARS_AjouteProcEcran(1, repond);
        SAL_G_InfoChamps(*TMyMDIChild::current());
    };
    const int reponse = WINSTD_OuvreEcranStandard(*this, detail.ecran, {.init = init});
    if (!modifiable || (detail.annulable && reponse != Commande::Valider))
        personnel_ = avant;
    return ScreenAnswer::Redisplay;
}

void FicheSalarie::declareDetails()
{
    for (const DetailDeFiche& detail : detailsDeLaFiche)
        FIN_STD_DeclareCommande(detail.commande, [this, &detail] { return openDetail(detail); });

    FIN_STD_DeclareCommande(Subordonnes, [this] {
        if (exigeMatricule())
            openHierarchieDeLaFiche(*this, personnel_);
        return ScreenAnswer::Redisplay;
    });

    texte("photo", [this] { return creating() ? photoChoisie_ : DonneNomFichierPhoto(fiche); });
    FIN_STD_DeclareCommande(Photo, [this] {
        choosePhoto();
        return ScreenAnswer::Redisplay;
    });
}

// One command for each of its subjects.
void FicheSalarie::declareAideMemoire()
{
    constexpr int sujets = 6;
    for (int sujet = 0; sujet < sujets; ++sujet) {
        FIN_STD_DeclareCommande(PremiereAide + sujet, [sujet] {
            const auto montre = [sujet] {
                TMyMDIChild::current()->onglets()->SelectionneOnglet(sujet);
            };
            WINSTD_OuvreEcranStandard(EcranAideMemoire, {.init = montre});
            return ScreenAnswer::Stay;
        });
    }
}

// The photograph is named after his number, which a new employee only gets when he is saved.
void FicheSalarie::choosePhoto()
{
    if (!FIN_STD_FicheModifiable())
        return bip_erreur();
    const std::optional<QString> source = interaction().chooseFile(
        {.title = programText(u"SALPHO"), .filter = programText(u"SALIMG")});
    if (!source)
        return;
    if (!creating())
        savePhoto(*source, fiche);
    else if (!readPhoto(*source).isNull())
        photoChoisie_ = *source;
    else
        MAIN_AfficheMessage(Boite::Information, messagePhotoRefusee);
}

} // namespace ravo
