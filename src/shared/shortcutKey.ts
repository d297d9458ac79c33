/** The fields of a `KeyboardEvent` that identify the pressed key. */
export interface KeyWithCode {
  readonly key: string;
  /** Number that the system gives the key, whatever script the keyboard types. */
  readonly keyCode: number;
}

const FIRST_LETTER = 65;
const LAST_LETTER = 90;
const SIGNS: Readonly<Record<number, string | undefined>> = { 188: ',', 190: '.', 219: '[', 221: ']' };
/** Keys that type a letter on Latin keyboards, but one of these signs on Greek and Hebrew ones. */
const SIGNS_ON_LETTERS: Readonly<Record<number, string | undefined>> = { 81: ';:/', 87: "'" };

/**
 * Returns the key by which shortcuts are recognised. Keyboards of other scripts report their own letters, such
 * as "ц" for W, which become the Latin letter on the same key. Latin keyboards keep their order, so Z is where
 * a German keyboard has it.
 */
export function shortcutKey({ key, keyCode }: KeyWithCode): string {
  const isForeign =
    /^(?!\p{Script=Latin})[\p{L}\p{M}]/u.test(key) || SIGNS_ON_LETTERS[keyCode]?.includes(key);
  if (!isForeign) return key;
  if (keyCode >= FIRST_LETTER && keyCode <= LAST_LETTER) return String.fromCharCode(keyCode).toLowerCase();
  return SIGNS[keyCode] ?? key;
}
