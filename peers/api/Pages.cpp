#include "peers/api/Pages.h"

namespace peers {
namespace {

QString html(const Article& article) {
    QString body;
    for (const auto& [heading, text] : article.sections)
        body += QString("<h3>%1</h3><p>%2</p>").arg(heading.toHtmlEscaped(), text.toHtmlEscaped());
    return QString("<!DOCTYPE html><html lang=\"zh\"><head><meta charset=\"utf-8\"><title>%1</title>"
                   "<style>body{margin:20px;font:15px/1.7 'Noto Sans CJK SC',sans-serif;color:#333}"
                   "h2{font-size:20px}h3{margin:20px 0 4px;font-size:16px}p{margin:0;color:#666}</style></head>"
                   "<body><h2>%1</h2>%2</body></html>")
        .arg(article.title.toHtmlEscaped(), body);
}

} // namespace

std::optional<QString> webPage(Store& store, const Request& request) {
    const Id id = toId(request.query["id"]);
    if (store.articles.contains(request.path))
        return html(store.articles[request.path]);
    if (const User* user = store.users.find(id); user && request.path == "weixin/user/view")
        return html({user->shownName(), {{user->identity, user->aboutMe}}});
    if (const Topic* topic = store.topics.find(id); topic && topic->isPublic() && request.path == "weixin/topic/view")
        return html({topic->title, {{store.users.at(topic->userId).shownName(), topic->content}}});
    if (const Activity* activity = store.activities.find(id); activity && request.path == "weixin/activity/view")
        return html({activity->title, {{activity->reward, activity->content}}});
    return std::nullopt;
}

} // namespace peers
