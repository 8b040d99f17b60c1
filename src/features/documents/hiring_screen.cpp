#include "features/documents/hiring_screen.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/helpers/identifiers.h"
#include "core/datamodel/tables/table_types.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/documents/hiring_transmission.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/screens/standard/standard_screen.h"

namespace ravo {
namespace {

constexpr int ecranSortie = 1353;
constexpr int continuer = 201;
constexpr int messageBilan = 6213;

enum Sortie : Byte { Imprimer = 0, Transmettre = 1, Conserver = 2 };

// The code tables that the declaration refers to, by the number of the label beside the code.
constexpr int tablesDesCodes[] = {TypeTable::CodeCerfa,      TypeTable::CodeUrssaf,
                                  TypeTable::CodeUrssaf,     TypeTable::Pays,
                                  TypeTable::FormeJuridique, TypeTable::NiveauFormation};

// His record may have been corrected since the declaration was prepared.
bool confirmDate(const DeclarationEmbauche& declaration)
{
    const DossierSalarie& dossier = declaration.dossier;
    const Day hired = dossier.fiche().FP_Societe_.DateDEmbauche;
    const Day declared = declaration.image.EM_.DUE_DatePrevisibleEmbauche;
    return hired == declared ||
           MAIN_AfficheBoite(Boite::Question,
                             programText(u"DOCEMB").arg(identiteSalarie(dossier.salarie()),
                                                        FormateDate(hired),
                                                        FormateDate(declared))) == Reponse::Oui;
}

class EcranDeclaration : public EcranDuDocument<DeclarationEmbauche> {
public:
    explicit EcranDeclaration(const F_SAL& salarie) : EcranDuDocument(salarie)
    {
        bind("sortie", sortie_);
        declareEmployee();
        declareContract();
        declareCodes();
        declareContact();
        declareValeurs(valeurs_,
                       [this](const QString& name, ValueRef value) { bind(name, value); });
    }

private:
    static constexpr int siMedecineExterne = 30;
    static constexpr int groupeLibelles = 222;

    int masque() const override { return 16; }
    QStringList manques() const override { return zonesManquantes(document_.image); }
    QString numeroDAssure() const override { return document_.image.EM_.DUE_SecuSociale; }
    void prepareMasque() override { valeurs_ = ValeursDeclaration(document_); }
    std::vector<Blocs> parties() const override;
    Check prepareImpression(CommandCall& call) override;

    void declareEmployee();
    void declareContract();
    void declareCodes();
    void declareContact();

    // After a choice on which other zones depend: `clear` empties those that no longer apply.
    void onChoice(const FieldKey& champ, std::function<void(int)> clear)
    {
        onValidate(champ, [clear = std::move(clear)](FieldCall& call) {
            if (!call.changed())
                return Answer::Yes;
            clear(int(call.value.integer()));
            return Answer::YesRedisplay;
        });
    }

    QString nomAbrege_ = programText(u"DUENOM");
    Byte sortie_ = Imprimer;
    ValeursDeclaration valeurs_{document_};
};

// Without the lines that have nothing to say for him.
std::vector<Blocs> EcranDeclaration::parties() const
{
    enum Bloc {
        Employeur = 1,
        NomDEpouse,
        Embauche,
        FinDuContrat,
        Essai,
        Formation,
        Reponse,
        Signature
    };
    const auto& zones = document_.image.EM_;
    Blocs blocs{Employeur, Embauche, Signature};
    blocs.set(NomDEpouse, !zones.DUE_NomMarital.isBlank());
    blocs.set(FinDuContrat, zones.DUE_DateFinContrat != 0);
    blocs.set(Essai, zones.DUE_DureePeriodeDEssai != 0);
    blocs.set(Formation,
              !zones.DUE_NiveauFormation.isBlank() || !zones.DUE_SituationSalarieAvant.isBlank());
    blocs.set(Reponse, !zones.DUE_Corresp_.nom.isBlank() || !zones.DUE_ZoneLibre.isBlank() ||
                           zones.DUE_AccuseReception != 0);
    return {blocs};
}

void EcranDeclaration::declareEmployee()
{
    auto& zones = document_.image.EM_;
    bind("nomAbrege", nomAbrege_);
    visibleIf(nomAbrege_, [this, &zones] {
        const auto whole = document_.textesEntiers();
        return zones.DUE_NomDeNaissance != whole.nomDeNaissance ||
               zones.DUE_NomMarital != whole.nomDEpouse;
    });
    onChoice(zones.DUE_CatNationalite, [&zones](int categorie) {
        if (categorie == 0)
            zones.DUE_NomNationalite.clear();
    });
    enabledIf(zones.DUE_NomNationalite, [&zones] { return zones.DUE_CatNationalite != 0; });
    onChoice(zones.DUE_MedecineTravExterne, [&zones](int externe) {
        if (!externe) {
            zones.DUE_CodeMedecineTrav.clear();
            zones.DUE_NomMedecineTrav.clear();
            zones.DUE_AdrMedecineTrav.clear();
        }
    });
    enabledIf(siMedecineExterne, [&zones] { return zones.DUE_MedecineTravExterne != 0; });
    onChoice(zones.DUE_1erSalarieEtab, [this, &zones](int premier) {
        zones.DUE_EffEtab_AvantLEmbauche = premier ? 0 : document_.effectifAvantEmbauche();
    });
}

void EcranDeclaration::declareContract()
{
    auto& zones = document_.image.EM_;
    const std::array durations{&zones.DUE_DureeTravailHebdo, &zones.DUE_DureeTravailMensuelle,
                               &zones.DUE_DureeTravailAnnuelle};
    onChoice(zones.DUE_ChoixDureeDuTravail, [durations](int choice) {
        for (int each = 0; each < int(durations.size()); ++each)
            *durations[each] = each == choice ? durations[each]->get() : 0;
    });
    for (int each = 0; each < int(durations.size()); ++each)
        enabledIf(*durations[each],
                  [&zones, each] { return zones.DUE_ChoixDureeDuTravail == each; });
    const auto hasEnd = [](int contrat) { return contrat == 1 || contrat == 3; };
    onChoice(zones.DUE_ContratCDD, [&zones, hasEnd](int contrat) {
        if (!hasEnd(contrat))
            zones.DUE_DateFinContrat = 0;
    });
    enabledIf(zones.DUE_DateFinContrat, [&zones, hasEnd] { return hasEnd(zones.DUE_ContratCDD); });
    onValidate(zones.DUE_DateFinContrat, [&zones](FieldCall& call) {
        return yesIf(dateInOrder(typedDate(call), zones.DUE_DatePrevisibleEmbauche));
    });
    onValidate(zones.DUE_SituationSalarieAvant, [](FieldCall& call) {
        const QString code = call.value.text().trimmed();
        return yesIf(code.isEmpty() || (code >= "1" && code <= "9"));
    });
    onValidate(zones.DUE_SalaireBrutMensuel,
               [](FieldCall& call) { return controlCode(call, NatureCode::Constante); });
    onChoice(zones.DUE_TypeDeclarant, [](int) {});
    enabledIf(zones.DUE_NomDeclarant, [&zones] { return zones.DUE_TypeDeclarant == 1; });
}

void EcranDeclaration::declareCodes()
{
    auto& zones = document_.image.EM_;
    const std::array<ValueRef, std::size(tablesDesCodes)> codes{
        zones.DUE_NatureEmploiQualif, zones.DUE_URSSAFDest,     zones.DUE_URSSAFRec,
        zones.DUE_PaysNaissance,      zones.DUE_FormeJuridique, zones.DUE_NiveauFormation};
    for (int each = 0; each < int(codes.size()); ++each)
        onValidate(FieldKey::value(codes[each]), [each](FieldCall& call) {
            return controlCode(call, NatureCode::CodeTable, tablesDesCodes[each]);
        });
    bindTexts(*this, groupeLibelles, [codes](int number) {
        return libelleCode(NatureCode::CodeTable, codes[number - 1].text(),
                           tablesDesCodes[number - 1]);
    });
}

void EcranDeclaration::declareContact()
{
    auto& zones = document_.image.EM_;
    onValidate(zones.DUE_Contact, [this, &zones](FieldCall& call) {
        const Answer answer = controlCode(call, NatureCode::Contact);
        if (!accepts(answer) || !call.changed())
            return answer;
        const F_CONTACT chosen = readContact(call.value.text()).value_or(F_CONTACT());
        const F_CONTACT former = readContact(zones.DUE_Contact).value_or(F_CONTACT());
        valeurs_.contact = (nomDuContact(chosen) + ' ' + chosen.CNT_Prenom.text()).trimmed();
        valeurs_.telephone = chosen.CNT_Adr.Telephone1;
        if (zones.DUE_EMail == former.CNT_Mel)
            zones.DUE_EMail = chosen.CNT_Mel;
        return Answer::YesRedisplay;
    });
}

// On paper, to the portal, or kept for later.
Check EcranDeclaration::prepareImpression(CommandCall& call)
{
    if (WINSTD_OuvreEcranStandard(*this, ecranSortie) != continuer)
        return call.stay();
    auto& zones = document_.image.EM_;
    PRG_X_ControleSIRET(zones.DUE_SiretEtab, zones.DUE_NomEtab);
    const bool sentAgainAsItWas = sortie_ == Transmettre && !isModified() &&
                                  zones.DUE_Version == DeclarationEmbauche::Transmise;
    if (sortie_ != Imprimer && !sentAgainAsItWas)
        zones.DUE_Version = DeclarationEmbauche::ATransmettre;
    if (!save())
        return call.stay();
    if (sortie_ == Imprimer) {
        if (!acceptManques() || !confirmDate(document_))
            return call.stay();
        chooseMasque();
        return Check::GoOn;
    }
    if (const QStringList missing = zonesManquantes(document_.image); !missing.isEmpty()) {
        printZonesManquantes({{identiteSalarie(dossier_.salarie()), missing}});
        return call.stay();
    }
    if (sortie_ == Transmettre) {
        if (!confirmDate(document_))
            return call.stay();
        const ReponseEnLigne reponse = EnvoieDPAE(document_);
        keep();
        showReponse(reponse);
        if (!reponse)
            return call.stay();
    }
    return Check::Skip;
}

} // namespace

std::shared_ptr<EcranDocument> ecranDeclarationEmbauche(const F_SAL& salarie)
{
    return std::make_shared<EcranDeclaration>(salarie);
}

void transmetDeclarations(const std::vector<int>& salaries)
{
    std::vector<DeclarationIncomplete> incomplete;
    int accepted = 0;
    int sent = 0;
    for (const int numero : salaries) {
        DossierSalarie dossier;
        DeclarationEmbauche declaration(dossier);
        if (!dossier.readNumero(numero) || !declaration.load())
            continue;
        if (const QStringList missing = zonesManquantes(declaration.image); !missing.isEmpty()) {
            incomplete.push_back({identiteSalarie(dossier.salarie()), missing});
            continue;
        }
        if (!confirmDate(declaration))
            continue;
        const ReponseEnLigne reponse = EnvoieDPAE(declaration);
        ++sent;
        accepted += reponse ? 1 : 0;
        if (!reponse)
            showReponse(reponse);
        // Without an answer, the next ones would fare no better.
        if (!reponse && reponse.issue != IssueEnvoi::Refuse)
            break;
    }
    if (sent > 0)
        MAIN_AfficheMessage(Boite::Information, messageBilan,
                            QString("%1 sur %2").arg(accepted).arg(sent));
    if (!incomplete.empty())
        printZonesManquantes(incomplete);
}

} // namespace ravo
