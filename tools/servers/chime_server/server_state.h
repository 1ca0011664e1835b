/*
 * Bundles what the route handlers need: the player's handle and the configuration.
 */
#pragma once
#include "tools/servers/chime_server/audio_player/audio_player.h"
#include "tools/servers/chime_server/config.h"

struct ServerState {
  AudioPlayerHandle audio;
  NotifyConfig config;
};
