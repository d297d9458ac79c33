import { realPathOf } from '../../node/realPathOf';
import { holdsSecrets } from '../../shared/holdsSecrets';
import { findPath } from './findPath';
import type { Turn } from './Turn';

/** Letters of the harmless options of programs that only read and print. */
const READERS = new Map(
  Object.entries({
    cat: 'n',
    grep: 'ABCEFchilmnovwx',
    head: 'cn',
    ls: 'AFRSadhlprt',
    tail: 'cn',
    wc: 'clmw',
  }),
);

/** Matches a word in which no shell replaces anything, with or without quotes around it. */
const WORD = /(?<!\S)(?:(["'])([^"'$%\\`!|;&\p{C}]*)\1|([\p{L}\p{M}\p{N}._/:,+@-]+))(?!\S)/gu;

/**
 * Whether a shell command certainly only reads, and only files that `read_file` reads without a question. Returns
 * false for everything that isn't known, and for all commands of PowerShell.
 */
export async function onlyReads(command: string, turn: Turn): Promise<boolean> {
  if (process.platform === 'win32') return false;
  for (const part of command.split(/\||;|&&/)) {
    const [program = '', ...words] = [...part.matchAll(WORD)].map(
      ([, , quoted, plain = '']) => quoted ?? plain,
    );
    const options = READERS.get(program);
    if (options === undefined || /[^ \t]/.test(part.replace(WORD, ''))) return false;
    const option = new RegExp(`^-[${options}\\d]+$`);
    for (const word of words) if (!option.test(word) && !(await isOpen(word, turn))) return false;
  }
  return true;
}

/** Whether a word names no file, or one that `read_file` reads without a question. */
async function isOpen(word: string, turn: Turn): Promise<boolean> {
  if (/^[-/~]|\.\./.test(word)) return false;
  const path = turn.workplace.resolve(word);
  const target = await realPathOf(path).catch(() => null);
  if (target === null) return true;
  if (holdsSecrets(path) || holdsSecrets(target)) return false;
  return (await findPath(turn, path).catch(() => null)) !== null;
}
