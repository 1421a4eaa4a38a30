#include "app/ui/screens/ViewController.h"

namespace mirovo {

/// The terms of use; all of it is in its form.
class AgreementVC : public ViewController {};

MIROVO_REGISTER(AgreementVC);

} // namespace mirovo
