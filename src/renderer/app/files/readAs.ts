/** Its message is meant for people. */
export class ReadProblem extends Error {}

/**
 * Has a library read a file. What one says of a damaged file is meant for programmers and goes to the log;
 * people get a sentence.
 */
export async function readAs<Value>(
  kind: string,
  bytes: Uint8Array,
  read: () => Value | Promise<Value>,
): Promise<Value> {
  if (bytes.length === 0) throw new ReadProblem(`This ${kind} file is empty.`);
  try {
    return await read();
  } catch (error) {
    if (error instanceof ReadProblem || (error instanceof Error && error.name === 'AbortError')) throw error;
    if (needsPassword(bytes, error)) {
      throw new ReadProblem(`This ${kind} file is protected by a password.`, { cause: error });
    }
    console.error(`A ${kind} file could not be read`, error);
    throw new ReadProblem(`This ${kind} file can't be read. It is damaged or incomplete.`, { cause: error });
  }
}

/** How compound files begin: those of older Office versions, and all that Office has encrypted. */
const COMPOUND_FILE = '\xd0\xcf\x11\xe0';
/** The name of the part that holds the encrypted document, in UTF-16. */
const ENCRYPTED_PART = Array.from('EncryptedPackage').join('\0');

function needsPassword(bytes: Uint8Array, error: unknown): boolean {
  if (error instanceof Error && /password/i.test(error.message)) return true;
  // A library may have transferred the bytes to its worker, as the one for PDF files does.
  if (bytes.length === 0) return false;
  const beginning = String.fromCharCode(...bytes.subarray(0, COMPOUND_FILE.length));
  return beginning === COMPOUND_FILE && new TextDecoder('latin1').decode(bytes).includes(ENCRYPTED_PART);
}
