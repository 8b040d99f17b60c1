// The screens of the certificates that an employee gets on his departure or while he is away.
#pragma once

#include "features/documents/document_screen.h"

namespace ravo {

std::shared_ptr<EcranDocument> ecranAttestationChomage(const F_SAL& salarie);
std::shared_ptr<EcranDocument> ecranAttestationMaladie(const F_SAL& salarie);
std::shared_ptr<EcranDocument> ecranAttestationAccident(const F_SAL& salarie);
std::shared_ptr<EcranDocument> ecranCertificatDeTravail(const F_SAL& salarie);
std::shared_ptr<EcranDocument> ecranSoldeDeToutCompte(const F_SAL& salarie);

} // namespace ravo
