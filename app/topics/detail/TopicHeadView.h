#pragma once

#include "app/data/Topic.h"
#include "app/ui/Screen.h"
#include "app/ui/controls/Carousel.h"
#include "app/ui/controls/PageControl.h"
#include "app/ui/controls/StarRatingView.h"
#include "app/ui/forms/FormView.h"

namespace mirovo {

/// The top of a topic's page: its photos, title and score, and its host.
class TopicHeadView : public FormView {
public:
    TopicHeadView();

    void setTopic(const Ref<Topic>& topic);

private:
    void awakeFromNib() override;
    void showPhotos();

    Outlet<Carousel> _photosView{this, "photosView"};
    Outlet<PageControl> _pageControl{this, "pageControl"};
    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<StarRatingView> _ratingView{this, "ratingView"};
    Outlet<Button> _assessBtn{this, "assessBtn"};
    Outlet<ImageView> _avatarImage{this, "avatarImage"};
    Outlet<Label> _nameLabel{this, "nameLabel"};
    Outlet<Label> _identityLabel{this, "identityLabel"};
    Ref<Topic> _topic;
    QStringList _photoUrls;
};

} // namespace mirovo
