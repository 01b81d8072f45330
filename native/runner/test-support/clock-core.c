/* A core that draws the time of day: 32 pixels are the bits of the seconds, 5 of the hour. */
#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>
#include <time.h>

enum { width = 37 };

static void (*show)(const void *, unsigned, unsigned, size_t);

void retro_run(void) {
  uint16_t pixels[width];
  time_t now = time(NULL);
  unsigned hour = (unsigned)localtime(&now)->tm_hour;
  for (int bit = 0; bit < width; bit++) {
    bool isSet = bit < 32 ? now >> bit & 1 : hour >> (bit - 32) & 1;
    pixels[bit] = isSet ? 0x7fff : 0;
  }
  show(pixels, width, 1, sizeof pixels);
}

void retro_get_system_info(void *info) {
  struct {
    const char *name, *version, *extensions;
    bool needsFilePath, keepsArchives;
  } *answer = info;
  answer->name = "Clock";
  answer->version = "1";
  answer->extensions = "";
  answer->needsFilePath = answer->keepsArchives = false;
}

void retro_get_system_av_info(void *info) {
  struct {
    unsigned sizes[4];
    float aspectRatio;
    double framesPerSecond, sampleRate;
  } *answer = info;
  answer->framesPerSecond = 60;
  answer->sampleRate = 48000;
}

void retro_set_video_refresh(void *callback) { show = callback; }
void retro_set_environment(void *callback) {}
void retro_set_audio_sample(void *callback) {}
void retro_set_audio_sample_batch(void *callback) {}
void retro_set_input_poll(void *callback) {}
void retro_set_input_state(void *callback) {}
void retro_set_controller_port_device(unsigned port, unsigned device) {}
void retro_init(void) {}
void retro_deinit(void) {}
bool retro_load_game(const void *game) { return true; }
void retro_unload_game(void) {}
void retro_cheat_reset(void) {}
void retro_cheat_set(unsigned index, bool enabled, const char *code) {}
void *retro_get_memory_data(unsigned kind) { return NULL; }
size_t retro_get_memory_size(unsigned kind) { return 0; }
size_t retro_serialize_size(void) { return 0; }
bool retro_serialize(void *state, size_t size) { return false; }
bool retro_unserialize(const void *state, size_t size) { return false; }
