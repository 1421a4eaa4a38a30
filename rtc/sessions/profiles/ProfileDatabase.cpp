#include "rtc/sessions/profiles/ProfileDatabase.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/profiles/SystemProfile.h"
#include "rtc/src/toolbox/Text.h"
#include "rtc/src/util/SafeFile.h"

namespace rtc {
namespace {

constexpr char Root[] = "PROVISION";
constexpr char UserSection[] = "UserConfig";
constexpr char SystemSection[] = "SysConfig";
constexpr char VersionField[] = "Version";
/// The root, the components and their sections.
constexpr size_t WrapperLevels = 3;

bool hasCurrentVersion(const ProfileComponent& component, const XmlElement* section) {
    const XmlElement* field = section ? section->child(VersionField) : nullptr;
    const auto version = field ? parseNumber<uint32_t>(field->text) : std::nullopt;
    if (!field)
        msfLog.warn("%s version not found, use default.", component.name());
    else if (field->text.empty())
        msfLog.warn("%s no version, use default.", component.name());
    else if (!version)
        msfLog.warn("%s invalid version, use default.", component.name());
    else if (*version != component.version())
        msfLog.warn("%s version %u->%u.", component.name(), *version, component.version());
    else
        msfLog.info("%s version %u.", component.name(), *version);
    return version == component.version();
}

void loadComponent(ProfileComponent& component, const XmlElement& element) {
    if (const XmlElement* section = element.child(UserSection))
        loadFields(component.userFields(), *section);
    if (const XmlElement* section = element.child(SystemSection); hasCurrentVersion(component, section))
        loadFields(component.systemFields(), *section);
    component.validate();
}

bool saveComponent(ProfileComponent& component, XmlElement& element) {
    if (!saveFields(component.userFields(), element.add(UserSection)))
        return false;
    XmlElement& section = element.add(SystemSection);
    section.add(VersionField, std::to_string(component.version()));
    return saveFields(component.systemFields(), section);
}

} // namespace

ProfileDatabase::ProfileDatabase() {
    attach(std::make_unique<SystemProfile>());
}

bool ProfileDatabase::attach(std::unique_ptr<ProfileComponent> component) {
    if (find(component->name())) {
        mspLog.error("AttachComp comp<%s> exist.", component->name());
        return false;
    }
    _components.push_back(std::move(component));
    return true;
}

bool ProfileDatabase::detach(std::string_view name) {
    return std::erase_if(_components, [found = find(name)](const auto& entry) { return entry.get() == found; }) != 0;
}

ProfileComponent* ProfileDatabase::find(std::string_view name) const {
    for (const auto& component : _components) {
        if (equalsIgnoringCase(component->name(), name))
            return component.get();
    }
    return nullptr;
}

void ProfileDatabase::load(const std::string& path) {
    const auto text = Zos_SafeFileLoad(path);
    if (!text)
        return mspLog.info("XmlLoad <%s> not exist.", path.c_str());
    const auto root = XmlElement::parse(*text);
    if (!root || root->name != Root)
        return mspLog.error("XmlLoad <%s> failed.", path.c_str());
    for (const auto& component : _components) {
        if (const XmlElement* element = root->child(component->name()))
            loadComponent(*component, *element);
    }
}

bool ProfileDatabase::save(const std::string& path) const {
    XmlElement root{Root};
    for (const auto& component : _components) {
        if (!saveComponent(*component, root.add(component->name()))) {
            mspLog.error("DbXmlFlush create xml.");
            return false;
        }
    }
    // A login saves several times, mostly the same, and each write has the main thread wait for the disk.
    const std::string document = root.print(WrapperLevels);
    if (Zos_SafeFileLoad(path) == document)
        return true;
    mspLog.info("Flush changed, save to file.");
    return Zos_SafeFileSave(path, document) == ZOS_OK;
}

void ProfileDatabase::notify(std::string_view change) const {
    const std::string name = toLower(change);
    for (const auto& component : _components)
        component->onChange(name);
}

} // namespace rtc
