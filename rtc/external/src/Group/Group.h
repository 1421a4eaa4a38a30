#pragma once

#include "Common/Containers.h"
#include "Common/Interface.h"
#include "rtc/external/src/Status/Status.h"

// A user's relations, contacts and properties, at "#Group/<user id>".
namespace Group {

using Common::StrBoolMap, Common::String, Common::StrSet, Common::StrStrMap;

/// The service has more of them, which pass through as they are.
enum class RelationType : int { Default = 10 };

struct Relation {
    RelationType type = RelationType::Default;
    String value;
    StrStrMap props;

    auto fields() { return std::tie(type, value, props); }
};

using RelationMap = std::map<String, Relation>;
using ContactMap = StrStrMap;

/// In version 0 the prefixes follow a String, which is always empty.
struct PropsPrefixsWire : Common::PlainWire {
    static constexpr short HighestVersion = 1;

    static void writeRequest(Common::OputStream& out, short version, Common::VerList*, const StrSet& prefixes) {
        if (version == 0)
            encode(out, String());
        encode(out, prefixes);
    }
    static void readRequest(Common::IputStream& in, short version, StrSet& prefixes) {
        if (String unused; version == 0)
            decode(in, unused);
        decode(in, prefixes);
    }
};

#define GROUP_OPERATIONS(OP)                                                                                           \
    OP(createOrganize, (RelationMap members, StrStrMap props, long long version), (String id, Relation relation))      \
    OP(getChangedRelations, (long long since), (RelationMap changed, StrSet removed, long long version))               \
    OP(getRelations, (), (RelationMap relations, long long version))                                                   \
    OP(setRelations, (RelationMap relations, StrBoolMap removed, long long version), ())                               \
    OP(addRelations, (RelationMap relations, long long version), (RelationMap added))                                  \
    OP(applyRelation, (String target, RelationType type, String text, Relation relation), ())                          \
    OP(acceptRelation, (String applicant, String text, StrStrMap props), ())                                           \
    OP(refuseRelation, (String applicant, String text), ())                                                            \
    OP(getContactsVer, (), (long long version))                                                                        \
    OP(downloadContacts, (), (ContactMap contacts, long long version))                                                 \
    OP(uploadContacts, (ContactMap contacts), (long long version))                                                     \
    OP(updateContacts, (ContactMap changed, StrSet removed, long long version), ())                                    \
    OP(setProps, (StrStrMap props), ())                                                                                \
    /* The properties whose names begin with one of the prefixes. */                                                   \
    OP(getPropsPrefixs, (StrSet prefixes), (StrStrMap props), PropsPrefixsWire)                                        \
    OP(refreshStatuses, (StrSet ids, StrSet names, long long since), (Status::StatusMap statuses, long long version))
COMMON_INTERFACE(Group, Group, GROUP_OPERATIONS);

} // namespace Group
