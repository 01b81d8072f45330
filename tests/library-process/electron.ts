// What the library asks of the shell, for programs that run it without one.

const userDataPath = process.env.LIBRARY_USER_DATA ?? "";

export const app = {
  getAppPath: () => userDataPath,
  getPath: () => userDataPath,
  getVersion: () => "0.0.0",
};

export const BrowserWindow = {};
export const dialog = {};
export const shell = {};
export const safeStorage = { isAsyncEncryptionAvailable: async () => false };
