import { appendFileSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { moveOverSync } from '../shell/moveOverSync';
import type { HandlersOf } from './handlers/handler';

/** Maximum number of answers that are kept at a start. Older ones belong to runs that ended long ago. */
const MAX_KEPT = 5_000;

/**
 * Stores the user's answers to the agent's questions, for all windows and across restarts. Each answer is
 * appended to a file as a line: with automatic approval there are many answers, and each must be quick to
 * write.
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
      // The service has the answer as well, and the pages keep it until the app ends.
      console.warn('[answers] an answer could not be saved:', error);
    }
  }

  /** Removes the answers to the questions of deleted runs, whose ids are part of the answers' ids. */
  forget(runIds: readonly string[]): void {
    const ids = [...this.#answers.keys()].filter((id) => runIds.some((runId) => id.includes(`${runId}:`)));
    for (const id of ids) this.#answers.delete(id);
    if (ids.length > 0) this.#shorten();
  }

  #shorten(): void {
    try {
      writeFileSync(`${this.#path}.tmp`, [...this.#answers].map(lineOf).join(''), { mode: 0o600 });
      moveOverSync(`${this.#path}.tmp`, this.#path);
    } catch (error) {
      console.warn('[answers] the file could not be shortened:', error);
    }
  }
}

type Line = readonly [id: string, answer: unknown];

/**
 * Returns a line that begins with its line break, so that a line cut off by a crash doesn't spoil the next
 * one.
 */
const lineOf = (line: Line) => `\n${JSON.stringify(line)}`;

function readLines(path: string): readonly Line[] {
  let text = '';
  try {
    text = readFileSync(path, 'utf8');
  } catch {
    // The file doesn't exist before the first answer.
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
