import { closeSync, openSync, readFileSync, writeSync } from 'node:fs';
import { createInterface } from 'node:readline/promises';
import { Writable } from 'node:stream';
import { text } from 'node:stream/consumers';

/**
 * Value of `DOLVA_MODEL_KEY` that means: read the key from standard input, where no other program can see it.
 */
export const KEY_ON_INPUT = '-';

/**
 * Returns the API key of the language model and removes it from the environment, which all child processes
 * inherit. Only the local service may have the key.
 */
export function takeModelKey(env: NodeJS.ProcessEnv): string | undefined {
  const { DOLVA_MODEL_KEY: key } = env;
  if (!key) return key;
  // Set to an empty string instead of deleted: code that starts a login shell can then tell that the shell
  // may set the key again and has to remove it.
  env.DOLVA_MODEL_KEY = '';
  if (key !== KEY_ON_INPUT && process.platform === 'linux') wipeFromStart(`DOLVA_MODEL_KEY=${key}`);
  return key;
}

/**
 * Overwrites an entry of the environment that this process was started with. Linux shows that environment to
 * all programs of the user, and reads it from the memory of the process, where nothing else needs it any
 * more.
 */
function wipeFromStart(entry: string): void {
  try {
    const started = Buffer.concat([Buffer.alloc(1), readFileSync('/proc/self/environ')]);
    const at = started.indexOf(`\0${entry}\0`);
    // The second field, the program name in brackets, may contain spaces. Field 50 is the start address of
    // the environment.
    const fields = readFileSync('/proc/self/stat', 'latin1')
      .replace(/^.*\) /s, '')
      .split(' ');
    const start = Number(fields[50 - 3]);
    if (at < 0 || !(start > 0)) return;
    const memory = openSync('/proc/self/mem', 'r+');
    try {
      const nothing = Buffer.alloc(Buffer.byteLength(entry));
      writeSync(memory, nothing, 0, nothing.length, start + at);
    } finally {
      closeSync(memory);
    }
  } catch (error) {
    console.warn('Other programs of yours can still read the key of the language model:', error);
  }
}

/**
 * Reads the key from standard input: typed without echo in a terminal, or piped in by a program such as a
 * password manager.
 */
export async function readModelKey(input = process.stdin): Promise<string> {
  const key = (input.isTTY ? await typedUnseen(input) : await text(input)).trim();
  if (key === '') throw new Error('DOLVA_MODEL_KEY is “-”, but no key came on standard input.');
  return key;
}

async function typedUnseen(input: NodeJS.ReadStream): Promise<string> {
  process.stdout.write('Key of the language model: ');
  const nowhere = new Writable({ write: (_chunk, _encoding, done) => done() });
  const line = createInterface({ input, output: nowhere, terminal: true });
  line.on('SIGINT', () => process.exit(130));
  try {
    return await line.question('');
  } finally {
    line.close();
    process.stdout.write('\n');
  }
}
