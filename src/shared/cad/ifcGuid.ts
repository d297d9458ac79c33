/** Digits of an IFC GlobalId, which writes the 128 bits of a UUID in base 64. */
const IFC_GUID_ALPHABET = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz_$';

const LENGTH = 22;

/** Converts a UUID to an IFC GlobalId. Returns null if the text isn't a UUID. */
export function uuidToIfcGuid(text: string): string | null {
  const digits = text.replaceAll('-', '');
  if (!/^[0-9a-f]{32}$/i.test(digits)) return null;
  let rest = BigInt(`0x${digits}`);
  let guid = '';
  while (guid.length < LENGTH) {
    guid = IFC_GUID_ALPHABET.charAt(Number(rest % 64n)) + guid;
    rest /= 64n;
  }
  return guid;
}

/** Converts an IFC GlobalId to a UUID in upper case. Returns null if the text isn't a GlobalId. */
export function ifcGuidToUuid(text: string): string | null {
  // The first digit encodes only two bits.
  if (!/^[0-3][0-9A-Za-z_$]{21}$/.test(text)) return null;
  const value = [...text].reduce((sum, digit) => sum * 64n + BigInt(IFC_GUID_ALPHABET.indexOf(digit)), 0n);
  const digits = value.toString(16).toUpperCase().padStart(32, '0');
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
}
