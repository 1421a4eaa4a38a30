#pragma once

#include "rtc/sessions/profiles/SystemProfile.h"
#include "rtc/src/util/Result.h"

#include <memory>

// The system profile database: the settings of the user whose client is open, kept in "provision-v1.xml". For the main
// thread. Without a database the functions fail, and those that find something give none.

/// The change that every load and every start of a client tells.
inline constexpr char MSP_NEW_BORN[] = "msp_new_born";

int Msp_DbInit();
/// Its components go with it.
void Msp_DbDestroy();

int Msp_AttachComp(std::unique_ptr<rtc::ProfileComponent> component);
int Msp_DetachComp(std::string_view name);
/// The component stays where it is until it is detached.
rtc::ProfileComponent* Msp_DbLocate(std::string_view name);

template <class Component>
Component* Msp_DbLocate() {
    return dynamic_cast<Component*>(Msp_DbLocate(Component::Name));
}

/// Reads the file if it can, writes it back in today's form, and tells MSP_NEW_BORN.
int Msp_DbLoad(const std::string& path);
int Msp_DbFlush(const std::string& path);
int Msp_DbNotify(std::string_view change);

enum class MspService { DeviceParameters, Statistics, LogUpload };

std::optional<rtc::ServiceAddress> Msp_GetService(MspService service);
/// Refuses a host that is empty or has 64 characters or more. An empty path leaves the stored one.
int Msp_SetService(MspService service, const rtc::ServiceAddress& address);
