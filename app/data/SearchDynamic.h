#pragma once

#include "app/data/Page.h"
#include "app/data/Topic.h"

namespace mirovo {

/// One hit of a search: a host with a topic.
class SearchDynamic : public Model {
public:
    Property<QString> userId;
    Property<QString> upfile; ///< The avatar.
    Property<QString> userName;
    Property<QString> classId;
    Property<QString> className;
    Property<QString> aboutMe;
    Property<Ref<Topic>> topic;

    using Listing = std::tuple<Refs<User>, Refs<SearchDynamic>, Ref<Page>>;
    static Signal<Listing> searchWithKeyword(const QString& keyword, int pageNum);
    /// The words that others search for.
    static Signal<QStringList> hotsearch();

    Fields fields() const override;
};

} // namespace mirovo
