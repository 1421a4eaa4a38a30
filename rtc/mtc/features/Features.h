#pragma once

// What starts and stops with the client or its login. A new feature is a row of the table in Features.cpp.
namespace rtc::mtc {

enum class FeatureSpan {
    /// From the client's start to its stop.
    Client,
    /// From just before the first sign-in is sent to the client's stop.
    Enablers,
    /// From a successful sign-in to the logout, or to the client's stop.
    Login,
};

/// Both do nothing when the span has begun, or ended, already. For the main thread.
void startFeatures(FeatureSpan span);
void stopFeatures(FeatureSpan span);

} // namespace rtc::mtc
