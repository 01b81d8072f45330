import { spawnSync } from "node:child_process";

/**
 * Without a UTF-8 locale the browser hangs as soon as it stores something below a folder such as
 * "/home/jörg". The user's language stays.
 */
export function createLocaleEnvironment(
  environment: NodeJS.ProcessEnv = process.env,
): NodeJS.ProcessEnv {
  if (process.platform !== "linux") return {};
  const { LANG, LANGUAGE, LC_ALL, LC_CTYPE } = environment;
  const isUtf8 = /utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || "");
  const locale = isUtf8 ? {} : { LC_ALL: undefined, LC_CTYPE: "C.UTF-8" };
  // One that isn't installed takes all others down with it.
  const { stderr } = spawnSync("locale", { env: { ...environment, ...locale } });
  if (!stderr?.length) return locale;
  return { LANGUAGE: LANGUAGE || LC_ALL || LANG, LC_ALL: "C.UTF-8" };
}
