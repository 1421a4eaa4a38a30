#include "app/ui/screens/ViewController.h"

namespace mirovo {

namespace {

/// The terms of use; all of it is in its form.
class AgreementVC : public ViewController {};

MIROVO_REGISTER(AgreementVC);

} // namespace

} // namespace mirovo
