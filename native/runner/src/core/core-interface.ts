import koffi from "koffi";

/** What a core and its host say to each other: the calls, records and numbers that we use. */

export const PixelFormat = { rgb1555: 0, xrgb8888: 1, rgb565: 2 } as const;

/** What a core asks of its host, by number. */
export const EnvironmentRequest = {
  canRepeatFrame: 3,
  systemDirectory: 9,
  setPixelFormat: 10,
  setDiscControl: 13,
  useGraphicsCard: 14,
  getOption: 15,
  setOptions: 16,
  optionsChanged: 17,
  saveDirectory: 31,
  setAudioVideoInfo: 32,
  setControllerKinds: 35,
  setGeometry: 37,
  discControlVersion: 57,
  setLabelledDiscControl: 58,
  inputBitmasks: 51 | 0x10000,
} as const;

export const Device = { joypad: 1, mouse: 2, analog: 5, pointer: 6 } as const;
/** Asked for in place of a button, when a core wants them all in one number. */
export const allButtons = 256;

export const MemoryKind = { battery: 0, clock: 1 } as const;

export const SystemInfo = koffi.struct({
  libraryName: "str",
  libraryVersion: "str",
  validExtensions: "str",
  needsFilePath: "bool",
  keepsArchives: "bool",
});

export const GameInfo = koffi.struct("CoreGameInfo", {
  path: "str",
  data: "const void *",
  size: "size_t",
  meta: "str",
});

const Geometry = koffi.struct({
  baseWidth: "uint",
  baseHeight: "uint",
  maxWidth: "uint",
  maxHeight: "uint",
  aspectRatio: "float",
});

export const AudioVideoInfo = koffi.struct({
  geometry: Geometry,
  framesPerSecond: "double",
  sampleRate: "double",
});

export const Option = koffi.struct({ key: "void *", value: "void *" });

export const ControllerKind = koffi.struct({ label: "str", id: "uint" });
export const ControllerKinds = koffi.struct({ kinds: "void *", count: "uint" });

/** What a core offers for its disc drive, in the order of the record; the last three may be absent. */
export const discCalls = {
  setEjected: koffi.proto("bool DiscSetEjected(bool ejected)"),
  isEjected: koffi.proto("bool DiscIsEjected()"),
  getIndex: koffi.proto("uint DiscGetIndex()"),
  setIndex: koffi.proto("bool DiscSetIndex(uint index)"),
  countImages: koffi.proto("uint DiscCountImages()"),
  replaceImage: koffi.proto("bool DiscReplaceImage(uint index, const void *image)"),
  addImage: koffi.proto("bool DiscAddImage()"),
  setFirstImage: koffi.proto("bool DiscSetFirstImage(uint index, const char *path)"),
  getPath: koffi.proto("bool DiscGetPath(uint index, _Out_ void *text, size_t size)"),
  getLabel: koffi.proto("bool DiscGetLabel(uint index, _Out_ void *text, size_t size)"),
};

const discCallNames = Object.keys(discCalls);

function recordOfAddresses(names: string[]) {
  return koffi.struct(Object.fromEntries(names.map((name) => [name, "void *"])));
}

export const DiscControl = recordOfAddresses(discCallNames.slice(0, -3));
export const LabelledDiscControl = recordOfAddresses(discCallNames);
