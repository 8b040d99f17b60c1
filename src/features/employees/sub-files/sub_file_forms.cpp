// The forms of the five sub-files.
#include "core/database/audit/audit_trail.h"
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_DESCOMP.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_LANGUE_SALARIE.h"
#include "core/datamodel/records/F_MUL.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_TABGCC.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/pushed_end.h"
#include "core/payroll/staff/skill_lines.h"
#include "core/payroll/staff/sub_files.h"
#include "core/runtime/interaction.h"
#include "features/employees/sub-files/sub_file_screens.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

constexpr int groupeEcran = 200;
constexpr int messageSupprimerCompetence = 423;

enum GenreCompetence : Byte { Langue = 1, Permis = 2, Diplome = 3 };

struct Demande {
    int genre;
    F_RENSSAL& personnel;
    OptionsFiche options;
    QString competence;
    bool& enAttente; // set once a record bears the mark of an addition
};

template <DictionaryRecord R>
class FicheAnnexe : public Fiche<R> {
protected:
    // `evenement` is that of a modification in the audit trail; 0 for none.
    FicheAnnexe(const Demande& demande, Byte R::*ordre, Byte R::*marque, int evenement)
        : Fiche<R>(demande.options), demande_(demande), ordre_(ordre), marque_(marque)
    {
        this->afterClosing([this, evenement](CommandCall& call) {
            if (call.outcome != Outcome::Done)
                return;
            demande_.enAttente |= this->creating();
            if (this->creating())
                recompteAnnexes(demande_.genre, demande_.personnel);
            else if (evenement != 0)
                SUIVI_Evenement({.code = evenement,
                                 .cle = this->fiche.SA_Matricule,
                                 .element = QString::number(this->fiche.*ordre_)});
            saved();
        });
    }

    // An override calls it.
    void newRecord() override
    {
        FileOwner apart;
        this->fiche.SA_Matricule = demande_.personnel.SA_Matricule;
        this->fiche.*ordre_ =
            Byte(prochainOrdreAnnexe(apart, demande_.genre, demande_.personnel.SA_Matricule));
        this->fiche.*marque_ = MarqueAnnexe::Ajoutee;
    }

    Neighbour filter() override
    {
        if (this->fichier->SA_Matricule != demande_.personnel.SA_Matricule)
            return Neighbour::Stop;
        return *this->fichier.*marque_ & MarqueAnnexe::Supprimee ? Neighbour::Skip
                                                                 : Neighbour::Take;
    }

    virtual void saved() {}

    const Demande demande_;

private:
    Byte R::*ordre_;
    Byte R::*marque_;
};

std::optional<F_TABGCC> readCompetence(const QString& code, GenreCompetence genre)
{
    constexpr int tableDesCompetences = 0;
    const auto competences = openFile<F_TABGCC>();
    PrepareCleTableCompetences(competences, tableDesCompetences, code);
    const bool known = found(SCHERCHER(competences, 1)) && competences->TCC_TypeCompetence == genre;
    return known ? std::optional(*competences) : std::nullopt;
}

// The description of one of his skills; blank but for its key when he has none.
struct DescriptionCompetence {
    DescriptionCompetence(const QString& matricule, const QString& code)
    {
        constexpr int competencesAcquises = 0;
        constexpr int entiteSalarie = 2;
        PrepareCleDescriptionCompetence(file, competencesAcquises, entiteSalarie, matricule, code);
        const F_DESCOMP cle = *file;
        exists = found(SCHERCHER(file, 1));
        if (!exists)
            *file = cle;
    }

    const File<F_DESCOMP> file = openFile<F_DESCOMP>();
    bool exists;
};

// A record that may stand for a skill, whose description it keeps in step.
template <DictionaryRecord R>
class FicheCompetence : public FicheAnnexe<R> {
protected:
    using FicheAnnexe<R>::FicheAnnexe;

    // `obtention` is null for a skill that has no date.
    void declareCompetence(GenreCompetence genre, const Day* obtention,
                           std::function<void(const F_TABGCC&)> choisie = {})
    {
        bindTexts(*this, groupeEcran, [this, genre](int) {
            return readCompetence(code(), genre).value_or(F_TABGCC()).TCC_Intitule.text();
        });
        this->onField(this->fiche.TCC_CodeCompetence, [=, this](FieldCall& call) {
            if (!call.validating() && !hasSkill() && !hasRecord(SPREMIERE(openFile<F_TABGCC>(), 1)))
                return Answer::Disabled; // the company has no skills
            if (!call.validating()) {
                definitMasqueCompetences(TableCompetences::Competences);
                ReformateChamp(call.field);
                return imposee() ? Answer::Disabled : Answer::Yes;
            }
            constexpr int unGenre = 10;
            const Answer answer = controlCode(call, NatureCode::Competence, unGenre + genre);
            const std::optional<F_TABGCC> competence = readCompetence(call.value.text(), genre);
            if (answer == Answer::YesRedisplay && competence && choisie)
                choisie(*competence);
            return answer;
        });
        this->whileSaving([=, this] { return decrit(genre, obtention); });
    }

    void newRecord() override
    {
        FicheAnnexe<R>::newRecord();
        this->fiche.TCC_CodeCompetence = this->demande_.competence;
    }

    bool hasSkill() const { return !this->fiche.TCC_CodeCompetence.isBlank(); }

private:
    QString code() const { return this->fiche.TCC_CodeCompetence; }
    bool imposee() const { return !this->demande_.competence.isEmpty(); }

    void recordLoaded() override
    {
        avant_ = this->creating() ? QString() : code();
        if (imposee()) {
            MENU_ActiveCommande(false, Commande::Precedente);
            MENU_ActiveCommande(false, Commande::Suivante);
        }
    }

    bool decrit(GenreCompetence genre, const Day* obtention) const
    {
        if (imposee() || !hasSkill() || code() == avant_)
            return true;
        const bool exists = DescriptionCompetence(this->fiche.SA_Matricule, code()).exists;
        const bool proved =
            proveCompetence(this->fiche.SA_Matricule, code(), genre,
                            obtention ? obtention->get() : DayNumber(0), MarqueAnnexe::Ajoutee);
        this->demande_.enAttente |= proved && !exists;
        return proved;
    }

    void saved() override
    {
        const QString ancienne = std::exchange(avant_, code());
        if (imposee() || ancienne.trimmed().isEmpty() || ancienne == code())
            return;
        const DescriptionCompetence description(this->fiche.SA_Matricule, ancienne);
        if (description.exists &&
            MAIN_AfficheMessage(Boite::Question, messageSupprimerCompetence, ancienne.trimmed()) ==
                Reponse::Oui &&
            !written(SDETRUIRE(description.file)))
            bip_erreur();
    }

    QString avant_; // the skill that it was read with
};

struct FicheEnfant : FicheAnnexe<F_ENF> {
    explicit FicheEnfant(const Demande& demande)
        : FicheAnnexe(demande, &F_ENF::EF_Numero, &F_ENF::ZR_EF_FlagInfosGenerales, 39)
    {
    }

    void newRecord() override
    {
        FicheAnnexe::newRecord();
        commenceEnfant(fiche, demande_.personnel.FP_Identite_.Nom);
    }
};

struct FicheEmployeur : FicheAnnexe<F_MUL> {
    explicit FicheEmployeur(const Demande& demande)
        : FicheAnnexe(demande, &F_MUL::MU_Numero, &F_MUL::ZR_MU_FlagInfosGenerales, 48)
    {
        onValidate(fiche.MU_Adr.Commune, [this](FieldCall& call) {
            auto& bureau = fiche.MU_Adr.BureauDistributeur;
            if (bureau.isBlank() ? creating() : bureau == fiche.MU_Adr.Commune)
                bureau = call.value.text();
            return Answer::YesRedisplay;
        });
        bind("pays", pays_);
        onField(fiche.MU_Adr.Pays, [this](FieldCall& call) {
            if (call.displaying())
                pays_ = libelleCode(NatureCode::CodeTable, fiche.MU_Adr.Pays, TypeTable::Pays);
            return controlCode(call, NatureCode::CodeTable, TypeTable::Pays);
        });
        onValidate(fiche.MU_FinPeriodeEmploi, [this](FieldCall& call) {
            return yesIf(dateInOrder(typedDate(call), fiche.MU_DebutPeriodeEmploi));
        });
        onValidate(fiche.MU_DebutPeriodeEmploi,
                   [this, poussee = PushedEnd()](FieldCall& call) mutable {
                       if (call.changed() && typedDate(call) == 0)
                           fiche.MU_FinPeriodeEmploi = 0;
                       else if (call.changed() && fiche.MU_FinPeriodeEmploi != 0)
                           poussee.follow(typedDate(call), fiche.MU_FinPeriodeEmploi);
                       return Answer::YesRedisplay;
                   });
    }

    QString pays_;
};

struct FichePermis : FicheCompetence<F_PER> {
    explicit FichePermis(const Demande& demande)
        : FicheCompetence(demande, &F_PER::PE_Numero, &F_PER::ZR_PE_FlagInfosGenerales, 42)
    {
        declareCompetence(Permis, &fiche.PE_DateDObtention);
        onValidate(fiche.PE_Permanent, [this](FieldCall& call) {
            if (call.value.integer() != 0)
                fiche.PE_DateDExpiration = 0;
            return Answer::YesRedisplay;
        });
        onField(fiche.PE_DateDExpiration, [this](FieldCall& call) {
            if (call.validating())
                return yesIf(dateInOrder(typedDate(call), fiche.PE_DateDObtention));
            return fiche.PE_Permanent ? Answer::Disabled : Answer::Yes;
        });
    }

    void newRecord() override
    {
        FicheCompetence::newRecord();
        commencePermis(fiche);
    }
};

struct FicheDiplome : FicheCompetence<F_DIP> {
    explicit FicheDiplome(const Demande& demande)
        : FicheCompetence(demande, &F_DIP::DI_Numero, &F_DIP::ZR_DI_FlagInfosGenerales, 45)
    {
        declareCompetence(Diplome, &fiche.DI_DateObtention, [this](const F_TABGCC& choisie) {
            fiche.DI_Intitule = choisie.TCC_Intitule;
        });
        enabledIf(fiche.DI_Intitule, [this] { return !hasSkill(); });
    }

    void newRecord() override
    {
        FicheCompetence::newRecord();
        if (const auto competence = readCompetence(demande_.competence, Diplome))
            fiche.DI_Intitule = competence->TCC_Intitule;
    }
};

struct FicheLangue : FicheCompetence<F_LANGUE_SALARIE> {
    explicit FicheLangue(const Demande& demande)
        : FicheCompetence(demande, &F_LANGUE_SALARIE::LA_Numero,
                          &F_LANGUE_SALARIE::ZR_LA_FlagInfosGenerales, 0)
    {
        declareCompetence(Langue, nullptr);
        enabledIf(fiche.LA_Pratique, [this] { return hasSkill(); });
    }
};

struct Formulaire {
    int ecran;
    std::shared_ptr<ContexteEcran> (*cree)(const Demande&);
};

template <class Contexte>
std::shared_ptr<ContexteEcran> create(const Demande& demande)
{
    return std::make_shared<Contexte>(demande);
}

// In the order of Annexe.
constexpr std::array<Formulaire, 5> formulaires{{{207, create<FicheEmployeur>},
                                                 {891, create<FicheEnfant>},
                                                 {1163, create<FichePermis>},
                                                 {1164, create<FicheDiplome>},
                                                 {1162, create<FicheLangue>}}};

} // namespace

int ecranFicheAnnexe(int genre)
{
    return formulaires.at(genre - 1).ecran;
}

bool enterAnnexe(int genre, F_RENSSAL& personnel, const OptionsFiche& options,
                 const QString& competence)
{
    bool enAttente = false;
    const Formulaire& formulaire = formulaires.at(genre - 1);
    OuvreEcran(formulaire.ecran,
               formulaire.cree({genre, personnel, options, competence, enAttente}),
               {.alwaysModal = true});
    return enAttente;
}

void recompteAnnexes(int genre, F_RENSSAL& personnel)
{
    FileOwner apart;
    if (Byte* compteur = compteurAnnexes(personnel, genre))
        *compteur = Byte(annexesDuSalarie(apart, genre, personnel.SA_Matricule).size());
}

} // namespace ravo
