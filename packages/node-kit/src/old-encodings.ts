import { isUtf8 } from "node:buffer";

/** The upper half of the code page with which Western versions of Windows write names into ZIPs. */
const codePage850 = [
  ..."ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐",
  ..."└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00ad±‗¾¶§÷¸°¨·¹³²■\u00a0",
];

export type Decode = (bytes: Uint8Array) => string | undefined;

/** Those in which files from before Unicode may be written, the likeliest first. */
export const oldEncodings: readonly Decode[] = [
  (bytes) =>
    Array.from(bytes, (byte) => codePage850[byte - 128] ?? String.fromCharCode(byte)).join(""),
  ...["windows-1252", "shift_jis", "ibm866", "windows-1251", "gbk", "big5", "euc-kr"].map(
    createDecode,
  ),
];

/** So many tell the encoding of all. */
const comparedNames = 200;

/** Reads names as UTF-8, else in the old encoding that gives the fewest words no language has. */
export function decodeOldNames(names: readonly Buffer[]): string[] {
  const oldNames = names.filter((name) => !isUtf8(name));
  const decodeOldName = oldNames.length > 0 ? findLikelyEncoding(oldNames) : undefined;
  return names.map((name) =>
    isUtf8(name) ? name.toString("utf8") : (decodeOldName?.(name) ?? name.toString("latin1")),
  );
}

function findLikelyEncoding(names: readonly Buffer[]): Decode | undefined {
  const someNames = names.slice(0, comparedNames);
  const text = Buffer.concat(someNames.flatMap((name) => [name, Buffer.from("/")]));
  const candidates = oldEncodings.flatMap((decode) => {
    const reading = decode(text);
    return reading === undefined ? [] : [{ decode, oddWords: countOddWords(reading) }];
  });
  return candidates.sort((a, b) => a.oddWords - b.oddWords)[0]?.decode;
}

function createDecode(encoding: string): Decode {
  const decoder = new TextDecoder(encoding, { fatal: true });
  return (bytes) => {
    try {
      return decoder.decode(bytes);
    } catch {
      return undefined;
    }
  };
}

export function countOddWords(text: string): number {
  const words = text.match(/[\p{L}\p{M}]+|[\p{S}\p{C}]/gu) ?? [];
  return words.filter((word) => !isWord(word)).length;
}

const asianWord =
  /^(?:[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー]+|\p{Script=Hangul}+)$/u;

function isWord(word: string): boolean {
  if (asianWord.test(word)) return !/[ｦ-ﾟ]/.test(word);
  if (!/^(?:\p{Lu}?\p{Ll}*|\p{Lu}+)$/u.test(word)) return false;
  if (/^\p{Script=Cyrillic}+$/u.test(word)) return true;
  // Accents are the exception among a word's letters.
  const plainLetters = word.match(/[a-z]/gi)?.length ?? 0;
  return /^[a-zß-ɏ]+$/iu.test(word) && (word.length === 1 || plainLetters * 2 >= word.length);
}
