#pragma once

// Instant messages, from a login to its end. They lie in boxes, one for each conversation, under ids that count up. The
// next message of a box is pushed to us; after a gap we ask the service for its boxes and fetch what is missing.

int Mtc_ImInit();
void Mtc_ImDestroy();
