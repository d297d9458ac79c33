/** Encodings that Windows programs use for languages, as the countries and languages that use them. */
const LANGUAGES = {
  'windows-874': 'th',
  shift_jis: 'ja',
  gbk: 'zh',
  'euc-kr': 'ko',
  big5: 'zh-TW zh-HK zh-MO zh-Hant',
  'windows-1250': 'pl cs sk hu hr sl ro sq bs sr-Latn',
  'windows-1251': 'ru uk bg be mk sr kk ky mn tg',
  'windows-1253': 'el',
  'windows-1254': 'tr az',
  'windows-1255': 'he iw',
  'windows-1256': 'ar fa ur',
  'windows-1257': 'lt lv et',
  'windows-1258': 'vi',
  'windows-1252': '',
} as const;

export type LegacyEncoding = keyof typeof LANGUAGES;

const ENCODING_OF: ReadonlyMap<string, LegacyEncoding> = new Map(
  Object.entries(LANGUAGES).flatMap(([encoding, languages]) =>
    languages.split(' ').map((language) => [language, encoding as LegacyEncoding]),
  ),
);

/** Returns the encoding that Windows uses for a language such as "pl" or "zh-Hant-TW". */
export function legacyEncodingFor(language: string): LegacyEncoding {
  const [name = '', ...details] = language.split('-');
  const specific = details.map((detail) => ENCODING_OF.get(`${name}-${detail}`));
  return specific.find(Boolean) ?? ENCODING_OF.get(name) ?? 'windows-1252';
}

/** Characters of Windows-1252 for the bytes from 128 to 159, which are control characters in Latin-1. */
const WINDOWS_SIGNS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ';

/** Returns a function that decodes bytes. It throws if the encoding doesn't have them. */
export function legacyDecoder(encoding: LegacyEncoding): (bytes: Uint8Array, isPart: boolean) => string {
  return (bytes, isPart) => {
    const text = new TextDecoder(encoding, { fatal: true }).decode(bytes, { stream: isPart });
    if (encoding !== 'windows-1252') return text;
    // Some decoders treat Windows-1252 as Latin-1.
    return text.replace(/[\x80-\x9f]/g, (sign) => WINDOWS_SIGNS.charAt(sign.charCodeAt(0) - 0x80));
  };
}

const tables = new Map<LegacyEncoding, ReadonlyMap<string, readonly number[]>>();

/**
 * Returns the bytes of each character beyond ASCII. Neither browsers nor Node can write these encodings, so
 * the table is built by decoding all bytes and pairs of bytes.
 */
function tableOf(encoding: LegacyEncoding): ReadonlyMap<string, readonly number[]> {
  const known = tables.get(encoding);
  if (known) return known;
  const table = new Map<string, readonly number[]>();
  const decode = legacyDecoder(encoding);
  const add = (...bytes: readonly number[]) => {
    try {
      const sign = decode(Uint8Array.from(bytes), false);
      if ([...sign].length === 1 && !table.has(sign)) table.set(sign, bytes);
    } catch {
      // The encoding doesn't have these bytes.
    }
  };
  for (let lead = 0x80; lead <= 0xff; lead += 1) add(lead);
  if (!encoding.startsWith('windows')) {
    for (let lead = 0x81; lead < 0xff; lead += 1) {
      // These bytes of Shift-JIS repeat characters that Windows writes with others.
      if (encoding === 'shift_jis' && (lead === 0xed || lead === 0xee)) continue;
      for (let trail = 0x40; trail < 0xff; trail += 1) add(lead, trail);
    }
  }
  tables.set(encoding, table);
  return table;
}

/** Encodes a text. Throws if the encoding lacks one of its characters. */
export function legacyBytesOf(text: string, encoding: LegacyEncoding): Uint8Array {
  const table = tableOf(encoding);
  const bytes = new Uint8Array(2 * text.length);
  let length = 0;
  for (const sign of text) {
    const code = sign.codePointAt(0) ?? 0;
    const written = code < 0x80 ? [code] : table.get(sign);
    if (!written) {
      const name = encoding.replace(/^[a-z]/, (letter) => letter.toUpperCase());
      throw new Error(`the file is written in ${name}, which has no “${sign}”`);
    }
    bytes.set(written, length);
    length += written.length;
  }
  return bytes.subarray(0, length);
}
