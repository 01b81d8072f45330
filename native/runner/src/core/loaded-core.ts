import { promisify } from "node:util";
import { uselessStateAdvice } from "@retrovane/shared/emulation";
import koffi, { type LibraryHandle } from "koffi";
import { ButtonAnswers } from "./button-answers.ts";
import { useComputerClock, useSharedClock } from "./core-clock.ts";
import {
  AudioVideoInfo,
  ControllerKind,
  ControllerKinds,
  Device,
  EnvironmentRequest,
  GameInfo,
  type MemoryKind,
  Option,
  PixelFormat,
  SystemInfo,
} from "./core-interface.ts";
import { DiscDrive } from "./disc-drive.ts";
import { NativeTexts, type Pointer, readMemory, writeMemory } from "./native-memory.ts";

/** What the players do during one frame. The numbers are those that cores ask by. */
export interface FrameInput {
  read(port: number, device: number, index: number, id: number): number;
}

/** The picture as the core drew it. */
export interface CorePicture {
  format: number;
  height: number;
  pitch: number;
  pixels: Uint8Array<ArrayBuffer>;
  width: number;
}

export interface CoreSettings {
  chooseOption(key: string, declaration: string): string;
  /** Others play the same game, frame for frame. */
  isShared: boolean;
  saveDirectoryPath: string;
  systemDirectoryPath: string;
}

export interface Timing {
  framesPerSecond: number;
  sampleRate: number;
}

interface ControllerKindEntry {
  id: number;
  label: string | null;
}

const bytesPerSample = 4; // 16 bits for each side

/**
 * A core's library with one game in it. Only `runFrame` moves the game's time on.
 *
 * What runs the game runs on another thread, since some cores change to stacks of their own, from
 * which JavaScript cannot be called. One call must end before the next begins.
 */
export class LoadedCore {
  readonly picture: CorePicture = {
    format: PixelFormat.rgb1555,
    height: 0,
    pitch: 0,
    pixels: new Uint8Array(0),
    width: 0,
  };
  timing: Timing = { framesPerSecond: 60, sampleRate: 48_000 };
  discDrive: DiscDrive | null = null;
  wantsGraphicsCard = false;

  readonly #library: LibraryHandle;
  readonly #settings: CoreSettings;
  readonly #calls: ReturnType<typeof bindCalls>;
  readonly #callbacks: bigint[];
  readonly #texts = new NativeTexts();
  readonly #options = new Map<string, string>();
  /** For each port, the controllers that fit, by the letters of their label. */
  #ports: Map<string, number>[] = [];
  #input: FrameInput = { read: () => 0 };
  readonly #buttons = ButtonAnswers.open();
  #sound = Buffer.alloc(1 << 16);
  #soundLength = 0;
  #gameLoaded = false;

  constructor(filePath: string, settings: CoreSettings) {
    this.#settings = settings;
    this.#library = koffi.load(filePath);
    if (settings.isShared) useSharedClock(filePath);
    else useComputerClock();
    this.#calls = bindCalls(this.#library);
    this.#callbacks = this.#connect();
    this.#calls.init();
  }

  /** False when the core does not take the game. */
  async loadGame(filePath: string, content: Uint8Array | null): Promise<boolean> {
    this.#gameLoaded = await this.#calls.loadGame({
      path: filePath,
      data: content,
      size: content?.length ?? 0,
      meta: null,
    });
    if (this.#gameLoaded) {
      // Some cores leave a port empty until they are told what is plugged in.
      for (const port of this.#ports.keys()) this.#calls.setController(port, Device.joypad);
      const info = {};
      this.#calls.getAudioVideoInfo(info);
      this.timing = info as Timing;
    }
    return this.#gameLoaded;
  }

  get needsFilePath(): boolean {
    return this.#readSystemInfo().needsFilePath;
  }

  get version(): string {
    return this.#readSystemInfo().libraryVersion.trim();
  }

  /** One frame forward; gives its sound, which is valid until the next frame. */
  async runFrame(input: FrameInput): Promise<Buffer> {
    if (input !== this.#input) this.#buttons?.write(input);
    this.#input = input;
    this.#soundLength = 0;
    await this.#calls.run();
    return this.#sound.subarray(0, this.#soundLength);
  }

  async saveState(): Promise<Buffer> {
    const state = Buffer.alloc(await this.#calls.stateSize());
    if (state.length === 0 || !(await this.#calls.saveState(state, state.length))) {
      throw new Error("This core cannot save its state.");
    }
    return state;
  }

  /** One that may have been cut short must be as long as those that the core writes itself. */
  async loadState(
    state: Uint8Array,
    { isWhole = true, mayFitMissingCore = false } = {},
  ): Promise<void> {
    const before = await this.saveState();
    // Some cores crash on a short one.
    const isLongEnough = state.length > (isWhole ? 0 : before.length / 2);
    if (isLongEnough && (await this.#calls.loadState(state, state.length))) {
      // Many know only now how much battery memory the game has, which is a part of its states.
      if (isWhole || (await this.#calls.stateSize()) === state.length) return;
    }
    await this.#calls.loadState(before, before.length);
    const refusal = "The saved state is damaged or belongs to another game or core.";
    throw new Error(mayFitMissingCore ? refusal : `${refusal} ${uselessStateAdvice}`);
  }

  readMemory(kind: (typeof MemoryKind)[keyof typeof MemoryKind]): Buffer {
    const content = Buffer.alloc(this.#calls.memorySize(kind));
    const address: Pointer | null = this.#calls.memory(kind);
    if (address === null) return Buffer.alloc(0);
    if (content.length > 0) readMemory(address, content);
    return content;
  }

  writeMemory(kind: (typeof MemoryKind)[keyof typeof MemoryKind], content: Uint8Array): void {
    const address: Pointer | null = this.#calls.memory(kind);
    if (address === null) return;
    writeMemory(address, content.subarray(0, this.#calls.memorySize(kind)));
  }

  setCheats(codes: readonly string[]): void {
    this.#calls.resetCheats();
    for (const [index, code] of codes.entries()) this.#calls.setCheat(index, true, code);
  }

  /** `deviceId` is the core's name and the controller's, in words joined by hyphens. */
  plugInController(deviceId: string): void {
    const label = lettersOnly(deviceId.slice(deviceId.indexOf("-") + 1));
    for (const [port, kinds] of this.#ports.entries()) {
      const kind = kinds.get(label);
      if (kind !== undefined) this.#calls.setController(port, kind);
    }
  }

  async close(): Promise<void> {
    if (this.#gameLoaded) await this.#calls.unloadGame();
    this.#calls.deinit();
    this.#library.unload();
    for (const callback of this.#callbacks) koffi.unregister(callback);
    this.#texts.free();
  }

  #readSystemInfo() {
    const info = { libraryVersion: "", needsFilePath: false };
    this.#calls.getSystemInfo(info);
    return info;
  }

  #connect(): bigint[] {
    const registered: bigint[] = [];
    const connect = (
      name: string,
      prototype: string,
      callback: (...values: never[]) => unknown,
    ) => {
      const type = koffi.pointer(koffi.proto(prototype));
      const address = koffi.register(callback, type);
      registered.push(address);
      this.#library.func(name, "void", [type])(address);
    };
    connect("retro_set_environment", "bool (uint request, void *data)", this.#answer);
    connect(
      "retro_set_video_refresh",
      "void (const void *pixels, uint width, uint height, size_t pitch)",
      this.#takePicture,
    );
    connect("retro_set_audio_sample", "void (int16 left, int16 right)", this.#takeSample);
    connect(
      "retro_set_audio_sample_batch",
      "size_t (const int16 *samples, size_t count)",
      this.#takeSamples,
    );
    if (this.#buttons) {
      this.#buttons.write(this.#input);
      this.#library.func("retro_set_input_poll", "void", ["void *"])(this.#buttons.ignore);
      this.#library.func("retro_set_input_state", "void", ["void *"])(this.#buttons.answer);
      return registered;
    }
    connect("retro_set_input_poll", "void ()", () => {});
    connect(
      "retro_set_input_state",
      "int16 (uint port, uint device, uint index, uint id)",
      (port: number, device: number, index: number, id: number) =>
        this.#input.read(port, device, index, id),
    );
    return registered;
  }

  #answer = (request: number, data: Pointer): boolean => {
    switch (request) {
      case EnvironmentRequest.canRepeatFrame:
        koffi.encode(data, "bool", true);
        return true;
      case EnvironmentRequest.systemDirectory:
        return this.#giveText(data, this.#settings.systemDirectoryPath);
      case EnvironmentRequest.saveDirectory:
        return this.#giveText(data, this.#settings.saveDirectoryPath);
      case EnvironmentRequest.setPixelFormat:
        this.picture.format = koffi.decode.int(data);
        return true;
      case EnvironmentRequest.setOptions:
        this.#takeOptions(data);
        return true;
      case EnvironmentRequest.useGraphicsCard:
        this.wantsGraphicsCard = true;
        return false;
      case EnvironmentRequest.getOption: {
        const option = koffi.decode(data, Option);
        const value = this.#options.get(koffi.decode.string(option.key));
        if (value === undefined) return false;
        koffi.encode(data, koffi.offsetof(Option, "value"), "void *", this.#texts.address(value));
        return true;
      }
      case EnvironmentRequest.optionsChanged:
        koffi.encode(data, "bool", false);
        return true;
      case EnvironmentRequest.setAudioVideoInfo:
        this.timing = koffi.decode(data, AudioVideoInfo);
        return true;
      case EnvironmentRequest.setControllerKinds:
        this.#takePorts(data);
        return true;
      case EnvironmentRequest.discControlVersion:
        koffi.encode(data, "uint", 1);
        return true;
      case EnvironmentRequest.setDiscControl:
      case EnvironmentRequest.setLabelledDiscControl:
        this.discDrive = new DiscDrive(data, request === EnvironmentRequest.setLabelledDiscControl);
        return true;
      case EnvironmentRequest.setGeometry:
      case EnvironmentRequest.inputBitmasks:
        return true;
      default:
        return false;
    }
  };

  #giveText(target: Pointer, text: string): boolean {
    koffi.encode(target, "void *", this.#texts.address(text));
    return true;
  }

  #takeOptions(list: Pointer): void {
    const size = koffi.sizeof(Option);
    for (let offset = 0; ; offset += size) {
      const option = koffi.decode(list, offset, Option);
      if (option.key === null) return;
      const key = koffi.decode.string(option.key);
      const declaration = koffi.decode.string(option.value);
      this.#options.set(key, this.#settings.chooseOption(key, declaration));
    }
  }

  #takePorts(list: Pointer): void {
    this.#ports = [];
    for (let offset = 0; ; offset += koffi.sizeof(ControllerKinds)) {
      const { kinds, count } = koffi.decode(list, offset, ControllerKinds);
      if (kinds === null) return;
      const entries: ControllerKindEntry[] = koffi.decode(kinds, ControllerKind, count);
      this.#ports.push(new Map(entries.map(({ label, id }) => [lettersOnly(label ?? ""), id])));
    }
  }

  #takePicture = (from: Pointer | null, width: number, height: number, pitch: number): void => {
    if (from === null) return; // the last picture stays
    const { picture } = this;
    const bytesPerPixel = picture.format === PixelFormat.xrgb8888 ? 4 : 2;
    const length = pitch * (height - 1) + width * bytesPerPixel;
    if (picture.pixels.length < length) picture.pixels = new Uint8Array((pitch * height + 3) & ~3);
    readMemory(from, picture.pixels, length);
    picture.width = width;
    picture.height = height;
    picture.pitch = pitch;
  };

  #takeSample = (left: number, right: number): void => {
    const offset = this.#reserveSound(1);
    this.#sound.writeInt16LE(left, offset);
    this.#sound.writeInt16LE(right, offset + 2);
  };

  #takeSamples = (from: Pointer, count: number): number => {
    const offset = this.#reserveSound(count);
    readMemory(from, this.#sound.subarray(offset), count * bytesPerSample);
    return count;
  };

  #reserveSound(samples: number): number {
    const offset = this.#soundLength;
    this.#soundLength += samples * bytesPerSample;
    if (this.#soundLength > this.#sound.length) {
      this.#sound = Buffer.concat([this.#sound], this.#soundLength * 2);
    }
    return offset;
  }
}

function bindCalls(library: LibraryHandle) {
  const onThread = (name: string, result: string, values: Parameters<typeof library.func>[3]) =>
    promisify(library.func(name, result, values).async);
  return {
    deinit: library.func("retro_deinit", "void", []),
    getAudioVideoInfo: library.func("retro_get_system_av_info", "void", [
      koffi.out(koffi.pointer(AudioVideoInfo)),
    ]),
    getSystemInfo: library.func("retro_get_system_info", "void", [
      koffi.out(koffi.pointer(SystemInfo)),
    ]),
    init: library.func("retro_init", "void", []),
    loadGame: onThread("retro_load_game", "bool", [koffi.pointer(GameInfo)]),
    loadState: onThread("retro_unserialize", "bool", ["const void *", "size_t"]),
    memory: library.func("retro_get_memory_data", "void *", ["uint"]),
    memorySize: library.func("retro_get_memory_size", "size_t", ["uint"]),
    resetCheats: library.func("retro_cheat_reset", "void", []),
    run: onThread("retro_run", "void", []),
    saveState: onThread("retro_serialize", "bool", [koffi.out("void *"), "size_t"]),
    setCheat: library.func("retro_cheat_set", "void", ["uint", "bool", "str"]),
    setController: library.func("retro_set_controller_port_device", "void", ["uint", "uint"]),
    stateSize: onThread("retro_serialize_size", "size_t", []),
    unloadGame: onThread("retro_unload_game", "void", []),
  };
}

function lettersOnly(text: string): string {
  return text.toLowerCase().replace(/[^a-z0-9]/g, "");
}
