/** Reading error with a message for users. */
export class ReadProblem extends Error {}

/**
 * Reads a file with a library. The library's errors are logged, because they are written for developers. The
 * user gets a clear message instead.
 */
export async function readAs<Value>(
  kind: string,
  /** Null if the library requests the content itself. */
  bytes: Uint8Array | null,
  read: () => Value | Promise<Value>,
): Promise<Value> {
  if (bytes?.length === 0) throw new ReadProblem(`This ${kind} file is empty.`);
  try {
    return await read();
  } catch (error) {
    if (error instanceof ReadProblem || (error instanceof Error && error.name === 'AbortError')) throw error;
    if (needsPassword(bytes, error)) {
      throw new ReadProblem(`This ${kind} file is protected by a password.`, { cause: error });
    }
    console.error(`A ${kind} file could not be read`, error);
    throw new ReadProblem(`This ${kind} file can’t be read. It is damaged or incomplete.`, { cause: error });
  }
}

/** First bytes of compound files. Old Office files and all encrypted Office files use this format. */
const COMPOUND_FILE = '\xd0\xcf\x11\xe0';
/** Name of the entry that contains the encrypted document, as UTF-16. */
const ENCRYPTED_PART = Array.from('EncryptedPackage').join('\0');

function needsPassword(bytes: Uint8Array | null, error: unknown): boolean {
  if (error instanceof Error && /password/i.test(error.message)) return true;
  // A library may have transferred the bytes to its worker, as the PDF library does.
  if (!bytes?.length) return false;
  const beginning = String.fromCharCode(...bytes.subarray(0, COMPOUND_FILE.length));
  return beginning === COMPOUND_FILE && new TextDecoder('latin1').decode(bytes).includes(ENCRYPTED_PART);
}
