#include "features/ducs/screens/ducs_generation.h"

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/company/shared_identity.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/pushed_end.h"
#include "core/printing/output/printers.h"
#include "core/report-objects/report.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/company/establishments/banks.h"
#include "features/ducs/rules/ducs_form.h"
#include "features/ducs/rules/ducs_next_period.h"
#include "features/ducs/rules/ducs_output.h"
#include "features/ducs/rules/ducs_records.h"
#include "features/ducs/screens/ducs_assistant.h"
#include "features/ducs/screens/ducs_fields.h"
#include "features/ducs/screens/ducs_screens.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

constexpr int messageAucuneDeclaration = 6406;
constexpr int messageInachevees = 6435;
constexpr int messageEnvoyees = 6436;
constexpr int messageNonNotees = 6417;
constexpr int messageChangeesDepuisLApercu = 6442;
constexpr int messageDejaImprimees = 6444;
constexpr int tableMasques = 38;
constexpr int tableMotifs = 6404;
constexpr int tableVersions = 231;
enum Masque { Formulaire = 0, Preimprime = 1, ControleEDI = 3, Exporte = 4 };
// The blocks of the forms.
enum Bloc { Lignes = 1, Totaux = 2, Suite = 3, Neant = 4 };
enum Champ { SaufEDI = 8, AnnuelleEDI = 17, DejaFaites };

std::vector<F_DUCS1> entetesDe(const std::vector<DeclarationDUCS>& declarations)
{
    std::vector<F_DUCS1> entetes;
    for (const DeclarationDUCS& declaration : declarations)
        std::ranges::transform(declaration.parties, std::back_inserter(entetes),
                               &PartieDUCS::entete);
    return entetes;
}

// The fund may have what is on paper. From the preview it may be printed later, when others have
// calculated it again.
FabriqueImpression noteFormulaires(const std::vector<DeclarationDUCS>& declarations)
{
    std::vector<PartieDUCS> formulaires;
    for (const DeclarationDUCS& declaration : declarations)
        std::ranges::copy(declaration.parties, std::back_inserter(formulaires));
    return [formulaires, societe = GSOC_CheminBase(),
            printed = false](NotificationImpression& news) mutable {
        if (news.code != CodeNotification::Imprime || std::exchange(printed, true) ||
            GSOC_CheminBase() != societe)
            return;
        std::vector<F_DUCS1> same, changed;
        for (const PartieDUCS& partie : formulaires) {
            const std::optional<F_DUCS1> stored = findDUCS(partie.entete);
            const bool asPrinted =
                stored && memesMontants(partie.entete, partie.lignes, *stored, lignesDUCS(*stored));
            (asPrinted ? same : changed).push_back(partie.entete);
        }
        if (!markImprimees(same))
            MAIN_AfficheMessage(Boite::Information, messageNonNotees);
        if (!changed.empty())
            MAIN_AfficheMessage(Boite::Information, messageChangeesDepuisLApercu,
                                listeAbregee(parPeriode(changed)));
    };
}

class EcranGeneration : public ContexteStandard {
public:
    explicit EcranGeneration(GenerationDUCS genre) : generation_(genre)
    {
        selection_.plage = PlageDUCS::entiere();
        selection_.sortie =
            genre == GenerationDUCS::Formulaires ? SelectionDUCS::Papier : SelectionDUCS::EDI;
        declarePlage(*this, selection_.plage);
        declarePeriod();
        bind("toutes", toutes_);
        bind("preimprime", preimprime_);
        bind("export", export_);
        bind("annuelleUrssaf", selection_.annuelleUrssaf);
        bind("annuelleAssedic", selection_.annuelleAssedic);
        bind("inachevees", selection_.inachevees);
        bind("envoyees", selection_.envoyees);
        bind("imprimees", imprimees_);
        visibleIf(SaufEDI, [this] { return generation_ == GenerationDUCS::Formulaires; });
        visibleIf(DejaFaites, [this] { return generation_ == GenerationDUCS::EDI; });
        bindPage();
        edition_.onLevel(
            0, [this](DemandeFiche demande) { return readPage(demande); },
            [this] { return blocksOfPage(); });
        edition_.onLevel(
            1, [this](DemandeFiche demande) { return readLine(demande); },
            [this] { return Blocs{ligne_.sousTotal ? 2 : 1}; });
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return printForms(); });
        changing_.erase(Commande::Valider);
    }

private:
    void declarePeriod()
    {
        bind("genre", genre_);
        bind("debut", debut_);
        bind("fin", fin_);
        followKind();
        onValidate(debut_, [this, poussee = PushedEnd()](FieldCall& call) mutable {
            poussee.follow(typedDate(call), fin_);
            return Answer::YesRedisplay;
        });
        onValidate(fin_,
                   [this](FieldCall& call) { return yesIf(dateInOrder(typedDate(call), debut_)); });
        const auto annual = [this] {
            return selection_.annuelleUrssaf || selection_.annuelleAssedic;
        };
        onField(
            genre_,
            {.display = [annual](FieldCall&) { return annual() ? Answer::Disabled : Answer::Yes; },
             .validate =
                 [this](FieldCall& call) {
                     genre_ = Byte(call.value.integer());
                     followKind();
                     return Answer::YesRedisplay;
                 }});
        onField(AnnuelleEDI, {.display =
                                  [this](FieldCall&) {
                                      return generation_ == GenerationDUCS::Formulaires
                                                 ? Answer::Hidden
                                                 : Answer::Yes;
                                  },
                              .validate =
                                  [this](FieldCall& call) {
                                      const bool urssaf =
                                          call.field.donnee == ValueRef(selection_.annuelleUrssaf);
                                      const bool autre = urssaf ? selection_.annuelleAssedic
                                                                : selection_.annuelleUrssaf;
                                      if (remplacee_.follow(call.value.integer() != 0 || autre,
                                                            genre_, debut_, fin_))
                                          proposePeriod();
                                      return Answer::YesRedisplay;
                                  }});
    }

    // Whole periods: a declaration is taken when it lies within these dates. The last one that is
    // over comes with the current one. A file goes back further, as it knows what others had.
    Periode proposedPeriod() const
    {
        const GenreDUCS genre = GenreDUCS(genre_);
        const Class_PAI& paie = SocieteCourante->DonnePAI();
        const Periode periode = DUCS_E_PeriodeEntiere(genre);
        const DayNumber debut = genre != GenreDUCS::SelonCaisse
                                    ? std::min(periode.debut, dernierePeriodeFinie(genre).debut)
                                : generation_ == GenerationDUCS::EDI
                                    ? paie.DonneDatesPeriode(-1).debut
                                    : anneeClose().debut;
        return {debut, periode.fin};
    }

    void proposePeriod()
    {
        const Periode periode = proposedPeriod();
        debut_ = periode.debut;
        fin_ = periode.fin;
    }

    void followKind()
    {
        const auto around = [genre = GenreDUCS(genre_)](const Periode& typed) {
            return genre == GenreDUCS::SelonCaisse
                       ? typed
                       : Periode{periodeContenant(typed.debut, genre).debut,
                                 periodeContenant(typed.fin, genre).fin};
        };
        typed_.follow(proposedPeriod(), around, debut_, fin_);
    }

    ScreenAnswer printForms()
    {
        selection_.genre = GenreDUCS(genre_);
        selection_.periode = {debut_, fin_};
        if (generation_ == GenerationDUCS::Formulaires)
            selection_.sortie = toutes_ ? SelectionDUCS::Toutes : SelectionDUCS::Papier;
        selection_.imprimees = imprimees_ || export_;
        if (!gather())
            return ScreenAnswer::Stay;
        if (const QStringList orphelines = declarationsOrphelines(selection_);
            !orphelines.isEmpty())
            MAIN_AfficheBoite(Boite::Information, programText(u"DUCSAN"), listeAbregee(orphelines));
        const LaisseesDUCS laissees = declarationsLaissees(selection_);
        if (!laissees.inachevees.empty())
            MAIN_AfficheMessage(Boite::Information, messageInachevees,
                                listeAbregee(parPeriode(laissees.inachevees)));
        if (declarations_.empty() && nameDejaImprimees())
            return ScreenAnswer::Stay;
        if (declarations_.empty()) {
            MAIN_AfficheMessage(Boite::Information,
                                laissees.envoyees.empty() ? messageAucuneDeclaration
                                                          : messageEnvoyees,
                                listeAbregee(parPeriode(laissees.envoyees)));
            return ScreenAnswer::Stay;
        }
        if (generation_ == GenerationDUCS::EDI) {
            assisteDeclarationEDI(declarations_, [this] { printControl(); });
            return ScreenAnswer::Close;
        }
        edition_.output.code = export_ ? destination_code::Export : QString();
        edition_.setMasque(tableMasques, generation_ == GenerationDUCS::Controle ? ControleEDI
                                         : export_                               ? Exporte
                                         : preimprime_ && !toutes_               ? Preimprime
                                                                                 : Formulaire);
        const bool forms = generation_ == GenerationDUCS::Formulaires && !export_;
        edition_.ecoute = forms ? noteFormulaires(declarations_) : FabriqueImpression();
        edition_.execute();
        return edition_.reponse;
    }

    // False once the user has been told that a record cannot be read.
    bool gather()
    {
        const ReadGuard reads;
        declarations_ = declarationsRetenues(selection_);
        pages_ = pagesDuFormulaire(declarations_);
        return !reads.failed();
    }

    // False when there are none.
    bool nameDejaImprimees() const
    {
        if (generation_ != GenerationDUCS::Formulaires)
            return false;
        SelectionDUCS toutes = selection_;
        toutes.imprimees = true;
        const std::vector<F_DUCS1> imprimees = entetesDe(declarationsRetenues(toutes));
        if (!imprimees.empty())
            MAIN_AfficheMessage(Boite::Information, messageDejaImprimees,
                                listeAbregee(parPeriode(imprimees)));
        return !imprimees.empty();
    }

    // The same selection, as a list to read before the file is made.
    void printControl()
    {
        EcranGeneration controle(GenerationDUCS::Controle);
        controle.selection_ = selection_;
        controle.genre_ = genre_;
        controle.debut_ = debut_;
        controle.fin_ = fin_;
        controle.printForms();
    }

    // --- What the masks print

    void bindPage()
    {
        for (const auto& [name, text] : std::initializer_list<std::pair<const char*, QString*>>{
                 {"titre", &page_.titre},
                 {"periode", &page_.periode},
                 {"numeroPage", &page_.numero},
                 {"nombrePages", &page_.total},
                 {"employeur", &page_.employeur},
                 {"caisse", &page_.caisse},
                 {"destinataire", &page_.destinataire},
                 {"affiliation", &page_.affiliation},
                 {"siret", &page_.siret},
                 {"ape", &page_.ape},
                 {"identite", &page_.identite},
                 {"monnaie", &page_.monnaie},
                 {"moisOuvert", &page_.moisOuvert},
                 {"declarant", &page_.declarant},
                 {"cotisations", &page_.cotisations},
                 {"acomptes", &page_.acomptes},
                 {"regularisations", &page_.regularisations},
                 {"aPayer", &page_.aPayer},
                 {"titrePaiements", &page_.titrePaiements},
                 {"paiements", &page_.paiements},
                 {"paiementsEnLigne", &page_.paiementsEnLigne},
                 {"motifs", &page_.motifs},
                 {"optique", &page_.optique},
                 {"effectifs", &page_.effectifs},
                 {"ligneCode", &ligne_.code},
                 {"ligneLibelle", &ligne_.libelle},
                 {"ligneTaux", &ligne_.taux},
                 {"ligneAssures", &ligne_.assures},
                 {"ligneBase", &ligne_.base},
                 {"ligneMontant", &ligne_.montant}})
            bind(name, *text);
        bind("limite", page_.limite);
        bind("exigible", page_.exigible);
        bind("paiement", page_.paiement);
        bind("assures", page_.assures);
    }

    int readPage(DemandeFiche demande)
    {
        if (demande == DemandeFiche::NouvellePage)
            return ReponseFiche::Prete;
        rank_ = demande == DemandeFiche::Premiere ? 0 : rank_ + 1;
        if (rank_ >= pages_.size())
            return ReponseFiche::Fin;
        showPage(pages_[rank_]);
        const bool continued = generation_ == GenerationDUCS::Controle;
        return demande == DemandeFiche::Premiere || continued ? ReponseFiche::Prete
                                                              : ReponseFiche::SurNouvellePage;
    }

    Blocs blocksOfPage() const
    {
        const PageFormulaire& page = pages_[rank_];
        const bool neant = page.declaration->entete().D1_DeclarationNeant;
        return {neant ? Neant : Lignes, page.derniere() ? Totaux : Suite};
    }

    int readLine(DemandeFiche demande)
    {
        if (demande == DemandeFiche::NouvellePage)
            return ReponseFiche::Prete;
        line_ = demande == DemandeFiche::Premiere ? 0 : line_ + 1;
        if (line_ >= pages_[rank_].lignes.size())
            return ReponseFiche::Fin;
        ligne_ = pages_[rank_].lignes[line_];
        return ReponseFiche::Prete;
    }

    static QString paysEtranger(const QString& pays)
    {
        const bool france = pays.trimmed().isEmpty() || pays.trimmed() == "FRA";
        return france ? QString() : libelleCode(NatureCode::CodeTable, pays, TypeTable::Pays);
    }

    template <typename Address>
    static QString addressText(const QStringList& noms, const Address& adresse)
    {
        QStringList lines =
            noms + QStringList{adresse.Rue1, adresse.Rue2,
                               adresse.CodePostal.text() + ' ' + adresse.Commune.text(),
                               paysEtranger(adresse.Pays)};
        lines.removeIf([](const QString& line) { return line.trimmed().isEmpty(); });
        return lines.join(u'\n');
    }

    // The company, at the address of the establishment.
    static QString employerText(const F_ETA& site)
    {
        QStringList names{parametresSociete().PS_Raison.text(), site.ET_Intitule};
        names.removeDuplicates();
        return addressText(names, site.ET_Adr);
    }

    // "Prélèvement de 1 234,56 EUR le 15/03/2026", then its account.
    static QStringList paymentsOf(const DeclarationDUCS& declaration, const QString& separateur)
    {
        QStringList payments;
        for (const PaiementDUCS& paiement : declaration.paiements)
            payments << programText(u"DUCLIG").arg(titreTypePaiement(paiement.type),
                                                   montantDuFormulaire(paiement.montant),
                                                   paiement.devise, FormateDate(paiement.date)) +
                            separateur + programText(u"DUCCPT").arg(paiement.iban);
        return payments;
    }

    // What tells it from another one of the same fund and period.
    static QString identityOf(const DeclarationDUCS& declaration)
    {
        const F_DUCS1& entete = declaration.entete();
        QStringList parts{entete.D1_GroupeInterne.text().trimmed()};
        if (entete.D1_DUCSVersion != 0)
            parts << LibelleCodeTable(tableVersions, entete.D1_DUCSVersion + 1).trimmed()
                  << declaration.rattachement.EC_PDucsV2_.LibelleNormalise.text().trimmed();
        parts.removeAll(QString());
        return parts.join(", ");
    }

    static QString reasonsOf(const F_DUCS1& entete)
    {
        QStringList reasons;
        for (int motif = 1; motif <= 4; ++motif) {
            if (!(entete.D1_Neant_.Explication >> motif & 1))
                continue;
            const DayNumber date = motif == 1   ? entete.D1_Neant_.DateCessation.get()
                                   : motif == 2 ? entete.D1_Neant_.DateSansPersonnel.get()
                                                : DayNumber(0);
            reasons
                << (LibelleCodeTable(tableMotifs, motif + 1) + ' ' + FormateDate(date)).trimmed();
        }
        return reasons.join(u'\n');
    }

    void showPage(const PageFormulaire& page)
    {
        const DeclarationDUCS& declaration = *page.declaration;
        const F_DUCS1& entete = declaration.entete();
        const F_ETA& site = declaration.declarant;
        page_.titre = titreDuFormulaire(declaration);
        page_.periode = libellePeriodeDUCS(entete);
        page_.numero = QString::number(page.numero);
        page_.total = QString::number(page.total);
        page_.employeur = employerText(site);
        page_.caisse = declaration.caisse.KE_Intitule2;
        page_.destinataire =
            addressText({declaration.caisse.KE_Intitule2}, declaration.rattachement.EC_Adr);
        page_.affiliation = entete.D1_NumeroInterne;
        page_.siret = QString(site.ET_SIREN) + site.ET_NIC;
        page_.ape = codeAPE(site);
        page_.identite = identityOf(declaration);
        page_.monnaie = entete.D1_UniteMonetaire.text().trimmed();
        const Periode periode = PeriodeDUCS(entete);
        page_.moisOuvert =
            parametresPaie().PP_Mois_Ouvert && EstDansMoisDePaie(periode.debut, periode.fin)
                ? programText(u"DUCOUV")
                : QString();
        page_.declarant = site.ET_Intitule;
        page_.limite = entete.D1_.DateLimiteDepot;
        page_.exigible = entete.D1_.DateExigible;
        page_.paiement = entete.D1_.DatedePaiement;
        page_.assures = 0;
        for (const PartieDUCS& partie : declaration.parties)
            page_.assures += partie.entete.D1_Effectifs_.NbAssures;
        page_.effectifs = effectifsDuFormulaire(declaration);
        const bool amounts = declaration.avecMontants();
        page_.cotisations = amounts ? montantDuFormulaire(declaration.cotisations) : QString();
        page_.acomptes = amounts ? montantDuFormulaire(declaration.acomptes) : QString();
        page_.regularisations =
            amounts ? montantDuFormulaire(declaration.regularisations) : QString();
        page_.aPayer = entete.D1_DeclarationNeant ? QString("NÉANT")
                       : amounts                  ? montantDuFormulaire(declaration.aPayer)
                                                  : QString();
        page_.paiements = paymentsOf(declaration, "\n").join(u'\n');
        page_.titrePaiements = page_.paiements.isEmpty() ? QString() : programText(u"DUCPMT");
        page_.paiementsEnLigne = paymentsOf(declaration, ", ").join(" ; ");
        page_.motifs = reasonsOf(entete);
        page_.optique = ligneOptique(declaration);
    }

    struct Page {
        QString titre, periode, numero, total, employeur, caisse, destinataire, affiliation, siret,
            ape, declarant, cotisations, acomptes, regularisations, aPayer, paiements,
            paiementsEnLigne, titrePaiements, motifs, optique, effectifs, identite, monnaie,
            moisOuvert;
        Day limite, exigible, paiement;
        Int16 assures;
    };

    GenerationDUCS generation_;
    SelectionDUCS selection_;
    Byte genre_ = 0;
    Day debut_;
    Day fin_;
    PeriodeRemplacee remplacee_;
    PeriodeTapee typed_;
    bool imprimees_ = false; // again
    bool toutes_ = false;
    bool preimprime_ = false;
    bool export_ = false;

    std::vector<DeclarationDUCS> declarations_;
    std::vector<PageFormulaire> pages_;
    std::size_t rank_ = 0;
    std::size_t line_ = 0;
    Page page_;
    LigneFormulaire ligne_;
    TObjetEdition edition_{*this};
};

} // namespace

void DUCS_X1_LanceGenerationDUCS(GenerationDUCS genre)
{
    OuvreEcran(EcranDUCS::Generation, std::make_shared<EcranGeneration>(genre));
}

void declareDucsGenerationSamples()
{
    declareScreenSample(EcranDUCS::Generation,
                        [] { DUCS_X1_LanceGenerationDUCS(GenerationDUCS::Formulaires); });
    declareAssistantSamples();
}

} // namespace ravo
