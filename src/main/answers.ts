import { appendFileSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { moveOverSync } from '../shell/moveOverSync';
import type { HandlersOf } from './handlers/handler';

/** Number of answers that a start keeps. Older ones belong to runs that ended long ago. */
const MAX_KEPT = 5_000;

/**
 * Keeps what the user answered where the agent waited, for all windows and beyond a restart. Each answer is a
 * line at the end of a file: with automatic approval there are many, and each must be quick to write.
 */
export class AnswerLog {
  readonly #path: string;
  readonly #answers: Map<string, unknown>;

  readonly handlers: HandlersOf<'answers'> = {
    ANSWERS_ALL: () => Object.fromEntries(this.#answers),
    ANSWERS_KEEP: (_caller, id, answer) => this.keep(String(id), answer),
  };

  constructor(userDataFolder: string) {
    mkdirSync(userDataFolder, { recursive: true });
    this.#path = join(userDataFolder, 'answers.jsonl');
    const lines = readLines(this.#path);
    this.#answers = new Map(lines.slice(-MAX_KEPT));
    if (lines.length > 2 * MAX_KEPT) this.#shorten();
  }

  keep(id: string, answer: unknown): void {
    this.#answers.set(id, answer);
    try {
      appendFileSync(this.#path, lineOf([id, answer]), { mode: 0o600 });
    } catch (error) {
      // The service has the answer as well, and the pages have it until the app ends.
      console.warn('[answers] not kept:', error);
    }
  }

  #shorten(): void {
    try {
      writeFileSync(`${this.#path}.tmp`, [...this.#answers].map(lineOf).join(''), { mode: 0o600 });
      moveOverSync(`${this.#path}.tmp`, this.#path);
    } catch (error) {
      console.warn('[answers] the file stays long:', error);
    }
  }
}

type Line = readonly [id: string, answer: unknown];

/** The line break comes first, so that a line cut off by a crash doesn't spoil the next one. */
const lineOf = (line: Line) => `\n${JSON.stringify(line)}`;

function readLines(path: string): readonly Line[] {
  let text = '';
  try {
    text = readFileSync(path, 'utf8');
  } catch {
    // No answer was ever given.
  }
  return text.split('\n').flatMap((line) => {
    try {
      const read: unknown = JSON.parse(line);
      return Array.isArray(read) && typeof read[0] === 'string' ? [[read[0], read[1]] as const] : [];
    } catch {
      return [];
    }
  });
}
