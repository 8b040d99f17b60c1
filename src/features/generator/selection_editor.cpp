#include "core/database/own-format/own_files.h"
#include "core/payroll/selection/field_dictionary.h"
#include "core/platform/paths.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "features/generator/condition_screen.h"
#include "features/generator/field_chooser.h"
#include "features/generator/field_options.h"
#include "features/generator/selections.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"

#include <QFile>

namespace ravo {

namespace {

constexpr int ecranSelection = 420;
constexpr int champMatricule = 1, groupeIdentite = 31;
constexpr int messageNom = 7600;
constexpr int messageEcriture = 7603;

// The commands of the two lists are these, and 10 more for the sort fields.
enum CommandeLigne { Ajouter = 200, Modifier = 201, Retirer = 202 };
constexpr int pourLesTris = 10;

const F_CRT& champInconnu()
{
    static const F_CRT unknown = [] {
        F_CRT entry;
        entry.CR_Titre = "?";
        return entry;
    }();
    return unknown;
}

template <typename Entry>
const F_CRT& fieldOf(const Entry& entry)
{
    const F_CRT* field = entreeDictionnaire(RecordNumber(entry.champ.identifiant));
    return field ? *field : champInconnu();
}

bool fillCatalogueRecord(const QString& nom)
{
    const File<F_SGA>& catalogue = listeSelectionsGA();
    SVIDER(catalogue);
    catalogue->SG_Nom = nom;
    return found(SCHERCHER(catalogue, 1));
}

class EditeurSelection : public ContexteStandard {
public:
    EditeurSelection(const QString& code, bool copie, bool consultation)
        : ContexteStandard(consultation), duMoment_(code == selectionDuMoment()),
          creation_(code.isEmpty() || copie || duMoment_)
    {
        if (!code.isEmpty())
            load(code, copie || duMoment_);
        if (tris_.empty())
            tris_.push_back(matricule());
        intacte_ = image();
        intituleIntact_ = intitule_;

        bind("code", code_);
        bind("intitule", intitule_);
        onField(
            code_,
            {.display = [this](FieldCall&) { return creation_ ? Answer::Yes : Answer::Disabled; },
             .enter = [this](FieldCall&) { return yesIf(creation_); }});
        bind("conditionChamp", texteChamp_);
        bind("conditionValeurs", texteValeurs_);
        bind("triChamp", texteTri_);
        bind("triRupture", texteRupture_);
        MemoryRows& conditions =
            MemoryRows::declare(*this, 1, conditions_, [this](const ConditionGA& condition) {
                texteChamp_ = decritChamp(fieldOf(condition), condition.options);
                texteValeurs_ = decritValeurs(fieldOf(condition), condition);
            });
        MemoryRows& tris = MemoryRows::declare(*this, 2, tris_, [this](const TriGA& tri) {
            texteTri_ = decritChamp(fieldOf(tri), tri.options);
            texteRupture_ = tri.rupture ? programText(tri.saut ? u"GARUPP" : u"GARUPT") : QString();
        });
        declareLines(conditions, conditions_, 0, 100, conditionOuverte, enterCondition);
        declareLines(
            tris, tris_, pourLesTris, 10,
            [](const F_CRT& champ) { return TriGA{.champ = champDe(champ), .options = {}}; },
            [this](const F_CRT& champ, TriGA& tri) { return enterTri(champ, tri); });
        declareSaving([this] { return image() != intacte_ || intitule_ != intituleIntact_; },
                      [this] { return save(); });
        for (const int shift : {0, pourLesTris})
            declareChanging({Ajouter + shift, Modifier + shift, Retirer + shift});
    }

    QString codeEcrit;

private:
    static TriGA matricule()
    {
        TriGA tri;
        if (const F_CRT* champ = entreeDictionnaire(groupeIdentite, champMatricule))
            tri.champ = champDe(*champ);
        return tri;
    }

    void load(const QString& code, bool copie)
    {
        const auto selection = std::make_unique<SelectionGA>();
        const bool first = duMoment_ && !QFile::exists(productPath("GA/" + code + ".SEL"));
        if (!first && SELGA_Lit(code, *selection)) {
            conditions_.assign(selection->conditions().begin(), selection->conditions().end());
            tris_.assign(selection->tris().begin(), selection->tris().end());
        }
        if (fillCatalogueRecord(code))
            intitule_ = listeSelectionsGA()->SG_Intitule;
        if (!copie)
            code_ = code;
        else if (!duMoment_ && intitule_.size() < decltype(intitule_)::capacity)
            intitule_ = intitule_.text() + u'*';
    }

    // One list of lines: `most` of them, each made from a field and edited in its screen. The last
    // sort field stays last, so a new one goes before the current line.
    template <typename Line, typename Make, typename Edit>
    void declareLines(MemoryRows& rows, std::vector<Line>& lines, int shift, int most, Make make,
                      Edit edit)
    {
        const bool sorts = shift != 0;
        const auto command = [this, shift](int number, std::function<void()> action) {
            FIN_STD_DeclareCommande(number + shift, [action] {
                action();
                return ScreenAnswer::Redisplay;
            });
        };
        command(Ajouter, [=, this, &rows, &lines] {
            if (std::ssize(lines) >= most)
                return bip_erreur();
            const F_CRT* champ = GA_ChoisitChamp();
            if (!champ)
                return;
            Line line = make(*champ);
            if (!edit(*champ, line))
                return;
            const int place = sorts ? std::min<int>(rows.current(), int(lines.size()) - 1)
                                    : std::min<int>(rows.current() + 1, int(lines.size()));
            lines.insert(lines.begin() + place, line);
            rows.select(place);
            settleBreaks();
        });
        command(Modifier, [=, this, &rows, &lines] {
            if (lines.empty())
                return bip_erreur();
            Line& line = lines[rows.current()];
            const Line before = line;
            if (!edit(fieldOf(line), line))
                return;
            // Without its break, those on the fields below it have no meaning.
            if constexpr (std::is_same_v<Line, TriGA>) {
                if (before.rupture && !line.rupture)
                    std::ranges::for_each(lines.begin() + rows.current(), lines.end(),
                                          [](Line& each) { each.rupture = each.saut = 0; });
            }
            settleBreaks();
        });
        command(Retirer, [=, &rows, &lines] {
            if (lines.empty() || (sorts && rows.current() + 1 == std::ssize(lines)))
                return bip_erreur();
            lines.erase(lines.begin() + rows.current());
        });
    }

    // A break needs one on each sort field above it; the last field tells the employees apart.
    void settleBreaks()
    {
        tris_.back().rupture = tris_.back().saut = 0;
        bool below = false;
        for (auto tri = tris_.rbegin(); tri != tris_.rend(); ++tri) {
            tri->rupture = tri->rupture || below;
            below = tri->rupture;
        }
    }

    QByteArray image() const
    {
        SelectionGA selection;
        selection.nbConditions = Byte(conditions_.size());
        std::ranges::copy(conditions_, selection.toutesConditions.begin());
        selection.nbTris = Byte(tris_.size());
        std::ranges::copy(tris_, selection.tousTris.begin());
        return {reinterpret_cast<const char*>(&selection), sizeof selection};
    }

    // The file is replaced whole. Then the catalogue names it, or gives up what it could not name.
    bool save()
    {
        const QString nom = code_.text().trimmed();
        const auto refuse = [](int message, const QString& detail) {
            MAIN_AfficheMessage(Boite::Information, message, detail);
            return false;
        };
        if (nom.isEmpty() && duMoment_) {
            SelectionGA selection;
            std::memcpy(static_cast<void*>(&selection), image().constData(), sizeof selection);
            codeEcrit = selectionDuMoment();
            return SELGA_Ecrit(codeEcrit, selection) || refuse(messageEcriture, intitule_);
        }
        if (nom.isEmpty() || !isPlainFileName(nom))
            return refuse(messageNom, nom);
        const bool known = fillCatalogueRecord(nom);
        if (known && creation_)
            return refuse(MessageStandard::CodeUtilise, nom);

        const File<F_SGA>& catalogue = listeSelectionsGA();
        SelectionGA selection;
        std::memcpy(static_cast<void*>(&selection), image().constData(), sizeof selection);
        if (!SELGA_Ecrit(nom, selection))
            return refuse(messageEcriture, nom);
        catalogue->SG_Nom = nom;
        catalogue->SG_Intitule = intitule_;
        const bool listed =
            known ? written(SMODIFIER(catalogue)) : VARINST_CreeAvecExtension(catalogue);
        if (!listed) {
            if (!known)
                DeleteF("GA/" + nom + ".SEL");
            return refuse(messageEcriture, nom);
        }
        codeEcrit = nom;
        return true;
    }

    const bool duMoment_;
    const bool creation_;
    std::vector<ConditionGA> conditions_;
    std::vector<TriGA> tris_;
    QByteArray intacte_;
    ShortString<8> code_;
    ShortString<50> intitule_;
    ShortString<50> intituleIntact_;
    QString texteChamp_, texteValeurs_, texteTri_, texteRupture_;
};

} // namespace

QString selectionDuMoment()
{
    return "@@" + userFileTag();
}

QString SELGA_G_EditeSelection(const QString& code, bool copie, bool consultation)
{
    const auto editeur = std::make_shared<EditeurSelection>(code, copie, consultation);
    OuvreEcran(ecranSelection, editeur, {.alwaysModal = true});
    return editeur->codeEcrit;
}

} // namespace ravo
