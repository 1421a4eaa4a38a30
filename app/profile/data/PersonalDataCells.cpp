#include "app/profile/data/ProfileRow.h"
#include "app/profile/tags/TagCloud.h"
#include "app/shell/rows/NibCell.h"
#include "app/ui/Screen.h"

namespace mirovo {

namespace {

/// The avatar; its row holds the picture's address.
class PersonalDataIconCell : public NibCell {
    double heightForObject(const NINibCellObject&, IndexPath, const TableView&) const override { return 65; }
    void shouldUpdateCellWithObject(const NINibCellObject& row) override {
        _iocn->setImageWithUrl(row.info<QString>(), "Icon_MineInfo");
    }

    Outlet<ImageView> _iocn{this, "iocn"};
};

/// Shows a `ProfileRow`.
class PersonalDataNormalCell : public NibCell {
    void shouldUpdateCellWithObject(const NINibCellObject& object) override {
        constexpr QColor PlaceholderColor{0xC0, 0xC0, 0xC0};
        const auto& row = object.info<ProfileRow>();
        _titleText->setText(row.title);
        _detailText->setText(row.text.isEmpty() ? row.placeholder : row.text);
        _detailText->setTextColor(row.text.isEmpty() ? PlaceholderColor : theme::SecondaryText);
        _nextImage->setHidden(row.hidesArrow);
    }

    Outlet<Label> _titleText{this, "titleText"};
    Outlet<Label> _detailText{this, "detailText"};
    Outlet<ImageView> _nextImage{this, "nextImage"};
};

/// The same with the star of a required answer.
class StarTextArrowCell : public PersonalDataNormalCell {};

/// The user's own tags, which its row holds. A tap on one is a tap on the row.
class CharacterTagCell : public NibCell {
    void awakeFromNib() override { _tagView->setAttribute(Qt::WA_TransparentForMouseEvents); }
    void shouldUpdateCellWithObject(const NINibCellObject& row) override { showTags(*_tagView, row.info<Refs<Tag>>()); }

    Outlet<TagView> _tagView{this, "tagView"};
};

MIROVO_REGISTER(PersonalDataIconCell);
MIROVO_REGISTER(PersonalDataNormalCell);
MIROVO_REGISTER(StarTextArrowCell);
MIROVO_REGISTER(CharacterTagCell);

} // namespace

} // namespace mirovo
