#define _GNU_SOURCE
#include <dlfcn.h>
#include <link.h>
#include <string.h>
#include <sys/mman.h>
#include <time.h>
#include <unistd.h>

/* In seconds; 0 while cores read the computer's clock. */
static time_t shared_time;

void set_shared_time(double seconds) { shared_time = (time_t)seconds; }

static time_t tell_time(time_t *target) {
  time_t now = shared_time ? shared_time : time(NULL);
  if (target) *target = now;
  return now;
}

/* Players' time zones differ. */
static struct tm *tell_date(const time_t *moment) {
  return shared_time ? gmtime(moment) : localtime(moment);
}

static struct tm *write_date(const time_t *moment, struct tm *target) {
  return shared_time ? gmtime_r(moment, target) : localtime_r(moment, target);
}

static const struct {
  const char *question;
  void *answer;
} answers[] = {{"time", tell_time}, {"localtime", tell_date}, {"localtime_r", write_date}};

static void write_address(ElfW(Addr) place, void *address) {
  size_t page_size = (size_t)sysconf(_SC_PAGESIZE);
  void *page = (void *)(place & ~(page_size - 1));
  if (mprotect(page, page_size, PROT_READ | PROT_WRITE) == 0) *(void **)place = address;
}

/* The core, which must be loaded, asks us from now on, as long as it stays in memory. */
void replace_clock(const char *core_path) {
  struct link_map *core = dlopen(core_path, RTLD_LAZY | RTLD_NOLOAD);
  if (!core) return;
  const ElfW(Sym) *symbols = NULL;
  const char *names = NULL;
  struct {
    const ElfW(Rela) *list;
    size_t size;
  } tables[2] = {{NULL, 0}, {NULL, 0}};
  for (const ElfW(Dyn) *entry = core->l_ld; entry->d_tag != DT_NULL; entry++) {
    const void *address = (const void *)entry->d_un.d_ptr;
    if (entry->d_tag == DT_SYMTAB) symbols = address;
    if (entry->d_tag == DT_STRTAB) names = address;
    if (entry->d_tag == DT_RELA) tables[0].list = address;
    if (entry->d_tag == DT_RELASZ) tables[0].size = entry->d_un.d_val;
    if (entry->d_tag == DT_JMPREL) tables[1].list = address;
    if (entry->d_tag == DT_PLTRELSZ) tables[1].size = entry->d_un.d_val;
  }
  for (int table = 0; table < 2; table++) {
    for (size_t index = 0; index < tables[table].size / sizeof(ElfW(Rela)); index++) {
      const ElfW(Rela) *use = &tables[table].list[index];
      const ElfW(Sym) *symbol = &symbols[ELF64_R_SYM(use->r_info)];
      if (symbol->st_shndx != SHN_UNDEF) continue;
      for (size_t answer = 0; answer < sizeof answers / sizeof *answers; answer++) {
        if (strcmp(names + symbol->st_name, answers[answer].question) != 0) continue;
        write_address(core->l_addr + use->r_offset, answers[answer].answer);
      }
    }
  }
  dlclose(core);
}
