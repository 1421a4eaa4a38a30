#include "app/topics/detail/TopicHeadView.h"

#include "app/data/Affix.h"
#include "app/data/ModelCenter.h"
#include "app/data/User.h"
#include "app/shell/rows/ItemCell.h"
#include "app/shell/text/Wording.h"

namespace mirovo {

MIROVO_REGISTER(TopicHeadView);

TopicHeadView::TopicHeadView() {
    action("touchAssess:", [this] { ModelCenter::sharedCenter().topicAssessSignal.send(_topic); });
    action("touchHost:", [this] {
        if (_topic->user())
            ModelCenter::sharedCenter().headImageCommand.execute(_topic->user());
    });
}

void TopicHeadView::awakeFromNib() {
    _photosView->scrolledToIndex().subscribe(this, [this](int index) { _pageControl->setCurrentPage(index); });
}

void TopicHeadView::setTopic(const Ref<Topic>& topic) {
    _topic = topic;
    const User& host = orEmpty(topic->user());
    _titleLabel->setText(listedTitle(*topic));
    _ratingView->setRating(topic->star().toDouble());
    _assessBtn->setTitle(numberText(topic->commentQty()) + "条评价");
    _avatarImage->setImageWithUrl(host.avatar(), "item_avatar_default");
    _nameLabel->setText(host.name());
    _identityLabel->setText(host.idInfo());
    showPhotos();
}

void TopicHeadView::showPhotos() {
    QStringList urls;
    for (const Ref<Affix>& photo : _topic->affixs())
        urls << photo->url();
    _photosView->setHidden(urls.isEmpty());
    if (std::exchange(_photoUrls, urls) == urls)
        return;
    _photosView->setImageUrls(urls);
    _pageControl->setNumberOfPages(urls.size() > 1 ? int(urls.size()) : 0);
    _pageControl->setCurrentPage(0);
}

} // namespace mirovo
