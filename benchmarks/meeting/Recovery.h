#pragma once

// Each prints how soon sound and picture of both members are back when the guest's network has changed in a running
// meeting.

/// No packet passes for 25 s.
void measureLongOutage();
/// The router gives new ports, and TCP connections are dead.
void measureNewPorts();
/// Only TCP passes: from one moment on, and from before the guest logs in.
void measureTcpOnly();
/// The guest comes to be behind a tunnel in which packets above 1,280 bytes vanish.
void measureTunnel();
