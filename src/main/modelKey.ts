import { closeSync, openSync, readFileSync, writeSync } from 'node:fs';
import { createInterface } from 'node:readline/promises';
import { Writable } from 'node:stream';
import { text } from 'node:stream/consumers';

/** In place of the key: it comes on standard input, where no other program can read it. */
export const KEY_ON_INPUT = '-';

/** Whatever the core starts gets its environment, and the key of a language model is for the local service alone. */
export function takeModelKey(env: NodeJS.ProcessEnv): string | undefined {
  const { DOLVA_MODEL_KEY: key } = env;
  if (!key) return key;
  // Empty instead of gone: whoever starts a login shell then knows that there is one to be taken away again.
  env.DOLVA_MODEL_KEY = '';
  if (key !== KEY_ON_INPUT && process.platform === 'linux') wipeFromStart(`DOLVA_MODEL_KEY=${key}`);
  return key;
}

/**
 * Linux goes on showing every program of the user what a process was started with, and reads it in the memory of
 * that process, where nobody else needs it any more.
 */
function wipeFromStart(entry: string): void {
  try {
    const started = Buffer.concat([Buffer.alloc(1), readFileSync('/proc/self/environ')]);
    const at = started.indexOf(`\0${entry}\0`);
    // The second field, the program name in brackets, may contain blanks. The 50th is the start of the environment.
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
    console.warn('The key of the language model stays readable for other programs of yours:', error);
  }
}

/** Typed unseen on a terminal, or piped in by a program that keeps such things. */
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
