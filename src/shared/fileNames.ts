export type FileNameCheck = { readonly ok: true } | { readonly ok: false; readonly message: string };

const FORBIDDEN = /[/\\:*?"<>|]/;
const RESERVED = /^(con|prn|aux|nul|(com|lpt)[1-9¹²³])$/i;
const MAX_BYTES = 255;

/**
 * Checks the name of a file or folder. The rules are the same on all systems, because projects are moved
 * between them: a name chosen on macOS must also work on Windows. The name isn't trimmed.
 */
export function validateFileName(name: unknown): FileNameCheck {
  if (typeof name !== 'string' || name === '') return refuse('Enter a name.');
  if (name === '.' || name === '..') return refuse(`"${name}" is not a valid name.`);
  if ([...name].some(isControlCharacter)) return refuse('A name cannot contain control characters.');
  const forbidden = FORBIDDEN.exec(name);
  if (forbidden) return refuse(`A name cannot contain "${forbidden[0]}".`);
  if (/[. ]$/.test(name)) return refuse('A name cannot end with a dot or a space.');
  const device = name.replace(/\..*$/s, '').trimEnd();
  if (RESERVED.test(device)) return refuse(`"${device}" is a reserved name.`);
  if (utf8Length(name) > MAX_BYTES) {
    return refuse(`That name is too long (${MAX_BYTES} bytes at most).`);
  }
  return { ok: true };
}

function refuse(message: string): FileNameCheck {
  return { ok: false, message };
}

function isControlCharacter(character: string): boolean {
  return character < ' ' || character === '\u007f';
}

function utf8Length(text: string): number {
  let bytes = 0;
  for (const character of text) {
    const code = character.codePointAt(0) ?? 0;
    bytes += code < 0x80 ? 1 : code < 0x800 ? 2 : code < 0x10000 ? 3 : 4;
  }
  return bytes;
}
