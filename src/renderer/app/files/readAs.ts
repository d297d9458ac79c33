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
    console.error(`A ${kind} file could not be read`, error);
    throw new ReadProblem(`This ${kind} file can't be read. It is damaged or incomplete.`, { cause: error });
  }
}
