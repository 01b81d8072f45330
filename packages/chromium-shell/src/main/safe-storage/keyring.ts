import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import { getName, getPath } from "../app-paths.ts";

/** Where the system keeps a secret for the user who is logged in. */
interface Keyring {
  /** True also while the secret is locked away: it must not be replaced then. */
  has(): boolean;
  read(): string;
  store(secret: string): void;
}

/** Gives nothing when the program fails. */
function run([program = "", ...args]: string[], input = ""): string {
  const { status, stdout } = spawnSync(program, args, { input, encoding: "utf8" });
  return status === 0 ? stdout.trim() : "";
}

const linuxKeyring: Keyring = {
  has: () => run(["secret-tool", "search", "application", getName()]) !== "",
  read: () => run(["secret-tool", "lookup", "application", getName()]),
  store(secret) {
    const label = `--label=${getName()}`;
    run(["secret-tool", "store", label, "application", getName()], secret);
  },
};

const macKeychain: Keyring = {
  has: () => run(["security", "find-generic-password", "-s", getName(), "-a", "key"]) !== "",
  read: () => run(["security", "find-generic-password", "-s", getName(), "-a", "key", "-w"]),
  /** Given over standard input, the secret doesn't show among the running programs. */
  store(secret) {
    const name = JSON.stringify(getName());
    run(["security", "-i"], `add-generic-password -s ${name} -a key -w ${secret}\n`);
  },
};

/** Windows has no store to ask: it seals the secret, which then lies in a file. */
const windowsSeal: Keyring = {
  has: () => existsSync(sealedSecretFile()),
  read: () =>
    existsSync(sealedSecretFile())
      ? runSealScript("Unprotect", readFileSync(sealedSecretFile(), "utf8"))
      : "",
  store(secret) {
    const sealed = runSealScript("Protect", secret);
    mkdirSync(path.dirname(sealedSecretFile()), { recursive: true });
    if (sealed) writeFileSync(sealedSecretFile(), sealed);
  },
};

function sealedSecretFile(): string {
  return path.join(getPath("userData"), "sealed-key");
}

function runSealScript(action: "Protect" | "Unprotect", base64: string): string {
  const script = `
Add-Type -AssemblyName System.Security
$bytes = [Convert]::FromBase64String([Console]::In.ReadToEnd())
[Convert]::ToBase64String([Security.Cryptography.ProtectedData]::${action}($bytes, $null, 'CurrentUser'))`;
  return run(["powershell", "-NoProfile", "-Command", script], base64);
}

export const keyring: Keyring =
  { darwin: macKeychain, win32: windowsSeal }[process.platform as string] ?? linuxKeyring;
