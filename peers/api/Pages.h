#pragma once

#include "peers/api/Request.h"
#include "peers/api/store/Store.h"

#include <optional>

namespace peers {

/// The HTML of the agreement, of the questions, or of the page behind a share link; nothing for any other request.
std::optional<QString> webPage(Store& store, const Request& request);

} // namespace peers
