#include "core/datamodel/helpers/identifiers.h"

#include "core/forms/user_settings.h"
#include "core/runtime/interaction.h"

namespace ravo {
namespace {

constexpr int nirLength = 13;
constexpr int sirenLength = 9;
constexpr int siretLength = 14;
constexpr int modulus = 97;
constexpr int boxIdentifiers = 1344;
constexpr int messageWrongSiret = 6;

int digitOf(QChar character)
{
    const char16_t c = character.toUpper().unicode();
    if (c >= u'A' && c <= u'R')
        return (c - u'A') % 9 + 1;
    if (c >= u'S' && c <= u'Z')
        return c - u'S' + 2;
    return std::max(character.digitValue(), 0);
}

int remainderOf(QString nir)
{
    // The Corsican departments 2A and 2B count as 19 and 18.
    nir = nir.left(nirLength).toUpper();
    qint64 correction = 0;
    if (nir[6] == u'A' || nir[6] == u'B') {
        correction = nir[6] == u'A' ? 1'000'000 : 2'000'000;
        nir[6] = u'0';
    }
    qint64 number = 0;
    for (const QChar character : nir)
        number = number * 10 + digitOf(character);
    return int(((number - correction) % modulus + modulus) % modulus);
}

bool passesLuhn(const QString& digits, int length)
{
    if (digits.size() != length)
        return false;
    int sum = 0;
    for (int i = 0; i < length; ++i) {
        if (digits[i] < u'0' || digits[i] > u'9')
            return false;
        const int value = digits[i].digitValue() * ((length - i) % 2 == 0 ? 2 : 1);
        sum += value / 10 + value % 10;
    }
    return sum % 10 == 0;
}

} // namespace

bool PRG_X_VerifieCleNIR(const QString& nir, const QString& cle)
{
    if (nir.size() < nirLength)
        return true;
    const int key = cle.toInt();
    return key != 0 && (remainderOf(nir) + key) % modulus == 0;
}

bool PRG_X_CalculeCleNIR(const QString& nir, QString& cle)
{
    const int remainder = nir.size() < nirLength ? 0 : remainderOf(nir);
    cle = QString::number(modulus - remainder).rightJustified(2, u'0');
    return remainder == 0;
}

bool PRG_X_SIRENValide(const QString& siren)
{
    return !interfaceSettings().ControleSIRET || passesLuhn(siren, sirenLength);
}

bool PRG_X_SIRETValide(const QString& siret)
{
    return !interfaceSettings().ControleSIRET ||
           (passesLuhn(siret.left(sirenLength), sirenLength) && passesLuhn(siret, siretLength));
}

void PRG_X_ControleSIRET(const QString& siret, const QString& libelle)
{
    if (siret.trimmed().isEmpty() || PRG_X_SIRETValide(siret))
        return;
    BoxMessage message = numberedMessage(boxIdentifiers, messageWrongSiret);
    message.lines = {libelle, message.lines[0], message.lines[1]};
    interaction().showMessage(message);
}

} // namespace ravo
