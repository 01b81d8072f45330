import { existsSync } from "node:fs";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import path from "node:path";
import { getName, getPath } from "../app-paths.ts";
import { runProgram } from "../run-program.ts";

/** Where the system keeps a secret for the user who is logged in. It may ask for a password first. */
interface Keyring {
  /** Null when there is none yet. Fails while it is locked away: it must not be replaced then. */
  find(): Promise<string | null>;
  store(secret: string): Promise<void>;
}

async function run(command: string[], input?: string): Promise<string> {
  const { exitCode, output } = await runProgram(command, { input });
  if (exitCode !== 0) throw new Error(`The keyring doesn't answer (${command[0]}: ${exitCode}).`);
  return output.trim();
}

let isRefused = false;

/** Without the password, nobody wants to be asked for it every few minutes. */
async function askOnce(command: string[], input?: string): Promise<string> {
  if (isRefused) throw new Error("The keyring stays locked.");
  return run(command, input).catch((error) => {
    isRefused = true;
    throw error;
  });
}

const linuxKeyring: Keyring = {
  async find() {
    // Shows the secret only while the keyring is open, and never asks for a password.
    const found = await run(["secret-tool", "search", "application", getName()]);
    const secret = /^secret = (.+)$/m.exec(found)?.[1];
    if (secret || found === "") return secret ?? null;
    return askOnce(["secret-tool", "lookup", "application", getName()]);
  },
  async store(secret) {
    const label = `--label=${getName()}`;
    await askOnce(["secret-tool", "store", label, "application", getName()], secret);
  },
};

const itemNotFound = 44;

const macKeychain: Keyring = {
  async find() {
    const item = ["security", "find-generic-password", "-s", getName(), "-a", "key"];
    const { exitCode } = await runProgram(item);
    return exitCode === itemNotFound ? null : run([...item, "-w"]);
  },
  /** Given over standard input, the secret doesn't show among the running programs. */
  async store(secret) {
    const name = JSON.stringify(getName());
    await run(["security", "-i"], `add-generic-password -s ${name} -a key -w ${secret}\n`);
  },
};

/** Windows has no store to ask: it seals the secret, which then lies in a file. */
const windowsSeal: Keyring = {
  async find() {
    if (!existsSync(sealedSecretFile())) return null;
    return runSealScript("Unprotect", await readFile(sealedSecretFile(), "utf8"));
  },
  async store(secret) {
    const sealed = await runSealScript("Protect", secret);
    await mkdir(path.dirname(sealedSecretFile()), { recursive: true });
    await writeFile(sealedSecretFile(), sealed);
  },
};

function sealedSecretFile(): string {
  return path.join(getPath("userData"), "sealed-key");
}

function runSealScript(action: "Protect" | "Unprotect", base64: string): Promise<string> {
  const script = `
$ErrorActionPreference = 'Stop'
Add-Type -AssemblyName System.Security
$bytes = [Convert]::FromBase64String([Console]::In.ReadToEnd())
[Convert]::ToBase64String([Security.Cryptography.ProtectedData]::${action}($bytes, $null, 'CurrentUser'))`;
  return run(["powershell", "-NoProfile", "-Command", script], base64);
}

export const keyring: Keyring =
  { darwin: macKeychain, win32: windowsSeal }[process.platform as string] ?? linuxKeyring;
