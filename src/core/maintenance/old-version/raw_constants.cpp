// The constants.
#include "core/maintenance/old-version/raw_tables.h"

#include "core/datamodel/helpers/record_creation.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_CST_CUMUL.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/maintenance/upgrade/operations.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

using upgrade::create;
using upgrade::each;

class Constantes {
public:
    explicit Constantes(const ImportBrut& import)
        : import_(import), places_(import.entete.places(1)),
          zone_(readFichierBrut(import.societe, 1, places_ * (10 + 2 + 30 + 52)))
    {
    }

    bool copy()
    {
        if (!zone_)
            return false;
        const int simples = import_.entete.zone.entier(226);
        const int lignes = import_.entete.zone.entier(228);
        if (!copyReglages())
            return false;
        for (int i = std::max(simples + lignes, 1); i <= import_.entete.nombre(1); ++i) {
            if (!copieUne(i))
                return false;
        }
        return copyLignesDeTables(std::min(lignes, places_)) && copySynonymes();
    }

private:
    QString code(int i) const { return zone_->element(0, i, 10).texte(); }

    // For each constant that a list of the message file names, as far as the company has it.
    bool chaqueListee(QStringView liste, const QString& debut,
                      const std::function<bool(int i, const QString& reste)>& copie) const
    {
        constexpr int largeur = 10;
        for (const KeyedText& ligne : programTextsWithPrefix(liste)) {
            const QString listee = ligne.text.mid(debut.size(), largeur).trimmed();
            for (int i = 1; ligne.text.startsWith(debut) && i <= import_.entete.nombre(1); ++i) {
                if (code(i) == listee && !copie(i, ligne.text.mid(debut.size() + largeur)))
                    return false;
            }
        }
        return true;
    }

    // The first constants were the program's, but the company had set some of them.
    bool copyReglages()
    {
        return chaqueListee(u"C315", "VALQXV3", [this](int i, const QString&) {
            const F_CST constante = construite(i);
            return remove(constante.CT_Code) && save(constante);
        });
    }

    // Others are now known by another code, which the old one stands for.
    bool copySynonymes()
    {
        constexpr int valeur = 4;
        return chaqueListee(u"C300", "CSTQXV3", [this](int i, const QString& nouveau) {
            F_CST constante;
            constante.CT_Code = code(i);
            constante.CT_TypeCst = valeur;
            constante.CT_Intitule = intitule(i);
            constante.CT_Constante1 = Operand::ofCode(nouveau.trimmed());
            return remove(constante.CT_Code) && save(constante);
        });
    }

    QString intitule(int i) const { return zone_->element(places_ * 12, i, 30).texte(); }

    // What the plan calculates itself stays as the plan has it.
    bool copieUne(int i)
    {
        if (code(i).isEmpty())
            return true;
        F_CST constante = construite(i);
        const int garde = typeDe(constante.CT_Code);
        if (garde == ConstantePredefinie || garde == ConstanteCumul) {
            journalMiseAJour().note("Constante " + code(i) +
                                    " : celle du plan standard est gardée");
            return true;
        }
        const bool table = constante.CT_TypeCst == 2 || constante.CT_TypeCst == 3;
        return remove(constante.CT_Code) && (!table || remove("^^" + code(i).left(8))) &&
               save(constante);
    }

    // The rows of a table follow its head, and count themselves in it. The last one only closed the
    // list.
    bool copyLignesDeTables(int lignes)
    {
        std::map<QString, int> rangs;
        for (int i = 1; i < lignes; ++i) {
            const QString tete = code(i).mid(2, 8);
            const int type = typeDe(QString(tete));
            if (type == 0 || type == ConstantePredefinie || type == ConstanteCumul)
                continue;
            F_CST ligne = construite(i);
            ligne.CT_NoOrdre = ++rangs[code(i)];
            if (!save(ligne))
                return false;
        }
        return each<F_CST>([&](F_CST& constante) {
            const auto rang = rangs.find("^^" + constante.CT_Code.text().left(8));
            if (rang != rangs.end() && constante.CT_NoOrdre == 0)
                constante.CT_Operande3 = rang->second;
        });
    }

    F_CST construite(int i) const
    {
        constexpr std::size_t taille = 52;
        F_CST constante;
        constante.CT_Code = code(i);
        constante.CT_TypeCst = Byte(zone_->element(places_ * 10, i, 2).octet(0));
        constante.CT_Intitule = intitule(i);
        const QByteArray corps = zone_->element(places_ * 42, i, taille).octets();
        std::memcpy(&constante.CT_CodeOperateur, corps.constData(), taille);
        if (!(constante.CT_Constante4 == Operand()))
            journalMiseAJour().note("Constante " + code(i) +
                                    " : son dernier élément est à vérifier");
        corrige(constante);
        return constante;
    }

    static void corrige(F_CST& c)
    {
        if (c.CT_TypeCst == ConstanteSommeCumuls || c.CT_TypeCst == ConstanteSommeRubriques) {
            c.CT_Constante2 = Operand::ofCode(u"AA");
            c.CT_Constante3 = c.CT_Constante4 = {};
        }
        if (c.CT_TypeCst == ConstanteSommeCumuls) {
            c.CT_Constante1.flags = Operand::Entered;
            const int ancien = c.CT_Operande1 & 0x7F;
            const int cumul = cumulDeLIndice(ancien);
            c.CT_Operande1 = cumul ? cumul : ancien;
        }
        if (c.CT_TypeCst == 1) {
            if ((c.CT_Operande3 & 0xFF) == 0)
                c.CT_Constante4 = {};
            if ((c.CT_Operande2 & 0xFF) == 0)
                c.CT_Constante3 = {};
            if ((c.CT_Operande1 & 0xFF) == 0)
                c.CT_Constante2 = {};
        }
    }

    // A constant that sums also says what, in records of its own.
    bool save(const F_CST& constante)
    {
        if (!createMissing(constante))
            return false;
        if (constante.CT_TypeCst == ConstanteSommeCumuls) {
            F_CST_CUMUL detail;
            detail.CC_CodeConstante = constante.CT_Code;
            detail.CC_CodeConstanteCumulIndi = codeDuCumul(constante.CT_Operande1);
            detail.CC_Operation = 1;
            detail.CC_MontantsACumuler = Byte(constante.CT_Operande2 & 0xFF);
            return createMissing(detail);
        }
        if (constante.CT_TypeCst != ConstanteSommeRubriques)
            return true;
        F_CST_RUBRIQUE detail;
        detail.CRB_CodeConstante = constante.CT_Code;
        detail.CRB_CodeRubrique = std::int16_t(constante.CT_Constante1.value());
        detail.CRB_Element = Byte(constante.CT_Operande1 & 0xFF);
        detail.CRB_Operation = 1;
        detail.CRB_MontantsACumuler = Byte(constante.CT_Operande2 & 0xFF);
        return createMissing(detail);
    }

    FixedText<10> codeDuCumul(int numero)
    {
        BSEL_D_PoseCleTypeNumero(existantes_, ConstanteCumul, numero);
        return found(SCHERCHER(existantes_, 2)) ? existantes_->CT_Code : FixedText<10>();
    }

    // 0 when there is no such constant.
    int typeDe(const FixedText<10>& code)
    {
        BSEL_D_PoseCleConstante(existantes_, code, 0);
        return found(SCHERCHER(existantes_, 1)) ? existantes_->CT_TypeCst : 0;
    }

    bool remove(const FixedText<10>& code)
    {
        BSEL_D_PoseCleConstante(existantes_, code, 0);
        for ([[maybe_unused]] const F_CST& constante : recordsOf(existantes_, 1, &F_CST::CT_Code)) {
            if (!written(SDETRUIRE(existantes_)))
                return journalMiseAJour().refuse(existantes_);
        }
        return true;
    }

    const ImportBrut& import_;
    const int places_;
    const std::optional<Zone> zone_;
    File<F_CST> existantes_ = openFile<F_CST>();
};

} // namespace

bool copyConstantes(const ImportBrut& import)
{
    return Constantes(import).copy();
}

} // namespace ravo
