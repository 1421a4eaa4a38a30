#include "app/data/SearchDynamic.h"

#include "app/data/api/Endpoints.h"

namespace mirovo {

Fields SearchDynamic::fields() const {
    static constexpr Field Table[] = {
        field<&SearchDynamic::userId>("user_id"),       field<&SearchDynamic::upfile>("upfile"),
        field<&SearchDynamic::userName>("name"),        field<&SearchDynamic::classId>("class_id"),
        field<&SearchDynamic::className>("class_name"), field<&SearchDynamic::aboutMe>("abount_me"),
        field<&SearchDynamic::topic>("topic"),
    };
    return Table;
}

Signal<SearchDynamic::Listing> SearchDynamic::searchWithKeyword(const QString& keyword, int pageNum) {
    return api::XKApiSiteSearch(keyword, pageNum).tryMap([](const QJsonValue& payload) -> Result<Listing> {
        const auto users = mapModels<User>(payload["user"]);
        const auto hits = mapModels<SearchDynamic>(payload["list"]);
        const auto page = mapModel<Page>(payload["page"]);
        if (users && hits && page)
            return Listing(*users, *hits, *page);
        return !page ? page.error() : !hits ? hits.error() : users.error();
    });
}

Signal<QStringList> SearchDynamic::hotsearch() {
    return api::XKApiTopicHotSearch().at("list").map(textsOf);
}

} // namespace mirovo
