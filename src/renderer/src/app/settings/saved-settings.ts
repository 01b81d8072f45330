import { createStore } from "zustand/vanilla";

interface SavedSettingsOptions<Settings> {
  defaults: Settings;
  load: () => Promise<Settings>;
  /** Each stores its section alone and gives back the whole record as it is stored now. */
  save: { [Section in keyof Settings]: (value: Settings[Section]) => Promise<Settings> };
}

interface SectionSaves<Value> {
  /** As the back end has it. */
  stored: Value;
  /** On the way to the back end. */
  sent: Partial<Value>;
  /** Made since then: they go together, next. */
  waiting: Partial<Value>;
  running: Promise<unknown>;
  next: Promise<Value> | undefined;
}

/**
 * The one way in which the page changes settings. A change shows at once and is stored by itself;
 * nothing is stored before the record was read; no reply undoes a change that came after it.
 */
export class SavedSettings<Settings extends { [Section in keyof Settings]: object }> {
  readonly store;
  readonly #options: SavedSettingsOptions<Settings>;
  readonly #sections: { [Section in keyof Settings]: SectionSaves<Settings[Section]> };
  #loading: Promise<void> | undefined;

  constructor(options: SavedSettingsOptions<Settings>) {
    this.#options = options;
    this.store = createStore(() => ({ isLoaded: false, settings: options.defaults }));
    this.#sections = mapSections(options.defaults, (stored) => ({
      next: undefined,
      running: Promise.resolve(),
      sent: {},
      stored,
      waiting: {},
    }));
  }

  get current(): Settings {
    return this.store.getState().settings;
  }

  /** Reads the record again. Changes that aren't stored yet stay on top of it. */
  refresh(): Promise<void> {
    this.#loading ??= this.#load().finally(() => {
      this.#loading = undefined;
    });
    return this.#loading;
  }

  /** Gives the section as it was stored, with this change and those that joined it. */
  update<Section extends keyof Settings>(
    section: Section,
    changes: Partial<Settings[Section]>,
  ): Promise<Settings[Section]> {
    const saves = this.#sections[section];
    saves.waiting = { ...saves.waiting, ...changes };
    this.#show();
    saves.next ??= this.#saveNext(section);
    return saves.next;
  }

  async #load(): Promise<void> {
    const lastSaves = mapSections(this.#sections, ({ running }) => running);
    const settings = await this.#options.load();
    for (const section of Object.keys(settings) as (keyof Settings)[]) {
      const saves = this.#sections[section];
      // What was saved meanwhile is newer than what was read.
      if (saves.running === lastSaves[section]) saves.stored = settings[section];
    }
    this.#show();
    this.store.setState({ isLoaded: true });
  }

  async #saveNext<Section extends keyof Settings>(section: Section): Promise<Settings[Section]> {
    const saves = this.#sections[section];
    try {
      await saves.running;
      if (!this.store.getState().isLoaded) await this.refresh();
    } catch (error) {
      saves.next = undefined;
      saves.waiting = {};
      this.#show();
      throw error;
    }
    saves.next = undefined;
    saves.sent = saves.waiting;
    saves.waiting = {};
    const save = this.#options.save[section]({ ...saves.stored, ...saves.sent });
    saves.running = save.catch(() => {}); // whoever asked for this save hears of its failure
    try {
      saves.stored = (await save)[section];
      return saves.stored;
    } finally {
      saves.sent = {};
      this.#show();
    }
  }

  #show(): void {
    const settings = mapSections(this.#sections, ({ sent, stored, waiting }) => ({
      ...stored,
      ...sent,
      ...waiting,
    })) as Settings;
    this.store.setState({ settings });
  }
}

function mapSections<From extends object, To extends { [Section in keyof From]: unknown }>(
  sections: From,
  map: <Section extends keyof From>(value: From[Section]) => To[Section],
): To {
  const entries = (Object.keys(sections) as (keyof From)[]).map((section) => [
    section,
    map(sections[section]),
  ]);
  return Object.fromEntries(entries);
}
