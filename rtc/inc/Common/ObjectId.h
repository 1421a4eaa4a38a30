#pragma once

#include "Common/Endpoint.h"

namespace Common {

/// The name of a remote object: "category/identity", alone, with "@adapter$suffix" or with ":endpoints".
struct ObjectId {
    String identity;
    StrVec categories; ///< outermost first
    String adapter;
    String suffix; ///< names the adapter's cloud
    EndpointVec endpoints;

    ObjectId() = default;
    /// Parses as decodeObjectId() does, but doesn't report a failure.
    explicit ObjectId(const String& text);

    bool operator==(const ObjectId&) const = default;
    /// By identity, then by categories: where an object is served takes no part.
    bool operator<(const ObjectId& other) const {
        return std::tie(identity, categories) < std::tie(other.identity, other.categories);
    }
};

/// Never throws; after a failure `id` holds what was read before it.
bool decodeObjectId(const String& text, ObjectId& id);

/// The selector goes to encodeEndpointVec().
String encodeObjectId(const ObjectId& id, const String& selector = {});
/// The categories and the identity only.
String encodeObjectIdPath(const ObjectId& id);

} // namespace Common
