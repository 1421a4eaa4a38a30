#pragma once

#include "peers/api/Reply.h"
#include "peers/api/Request.h"
#include "peers/api/store/Store.h"

#include <functional>

namespace peers {

/// How the service writes its answers, which the API leaves open in many places.
enum class Manner {
    Own,
    /// Like services of another make: everything that the API allows and that has surprised the app is in it.
    Foreign,
};

/// The one that the environment variable MIROVO_API_MANNER names, "own" or "foreign"; `Own` without it. Throws
/// `std::runtime_error` for any other.
Manner chosenManner();

/// The service's own answer to the request, rewritten. `call` gives that, and may be called again with another request.
Reply answerInForeignManner(Store& store, const Request& request, const std::function<Reply(const Request&)>& call);

} // namespace peers
