#include <stdint.h>

/*
 * What the players do during one frame. Cores ask for every button by itself, up to 200 times a
 * frame, and would wait for the runner's other thread each time. button-answers.ts writes the
 * whole table and has its sizes, too.
 */
int16_t answers[4][8][3][17];

int16_t answer(unsigned port, unsigned device, unsigned index, unsigned id) {
  unsigned kind = device & 0xff;
  if (port >= 4 || kind >= 8 || index >= 3) return 0;
  if (id == 256) return answers[port][kind][index][16]; /* all buttons at once */
  return id < 16 ? answers[port][kind][index][id] : 0;
}

void ignore(void) {}
