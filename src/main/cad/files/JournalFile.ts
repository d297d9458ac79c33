import { appendFile, mkdir, open, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { JournalLine } from '../../../shared/cad/live';
import { isRecord } from '../../../shared/isRecord';
import type { Stop } from '../../../shared/lifecycle';
import { createTaskQueue } from '../../taskQueue';
import { DocumentMap } from '../DocumentMap';
import { sameDocument } from '../documents';

const CHECK_MS = 1500;
/** Default number of lines that `tail` returns. */
const LINES = 200;
const MAX_READ = 4_194_304;
/**
 * Maximum number of bytes that are searched from the end. A line can name thousands of elements, so a few
 * lines can fill many megabytes.
 */
const MAX_READ_BACK = 16 * MAX_READ;

/**
 * The change journal of one document: a file with one JSON object per line, to which lines are only ever
 * added. The agent's scripts write to it from other processes, so the last line may be incomplete.
 */
export class JournalFile {
  readonly #queue = createTaskQueue();

  constructor(
    readonly path: string,
    private readonly documentPath: string,
  ) {}

  /** Appends a line. Lines keep the order of the calls. Never rejects: a failure is only logged. */
  append(fields: Readonly<Record<string, unknown>>): Promise<void> {
    const line = { t: new Date().toISOString(), document_path: this.documentPath, ...fields };
    return this.#queue(async () => {
      await mkdir(dirname(this.path), { recursive: true });
      await appendFile(this.path, `${JSON.stringify(line)}\n`);
    }).catch((error: unknown) => console.warn('[cad] journal line not written', error));
  }

  /** Returns the last lines of this document, oldest first. A `limit` below 1 counts as 1. */
  async tail(limit = LINES): Promise<readonly JournalLine[]> {
    const wanted = Math.max(1, Math.floor(limit));
    const lines = await this.#readBack(wanted).catch(() => []);
    return lines.sort((a, b) => (a.t < b.t ? -1 : a.t > b.t ? 1 : 0)).slice(-wanted);
  }

  /** Reads the file in blocks from the end until enough lines are found. */
  async #readBack(wanted: number): Promise<JournalLine[]> {
    const file = await open(this.path, 'r');
    try {
      const { size } = await file.stat();
      const found: JournalLine[] = [];
      /** End of a line whose beginning is in an earlier block, which is read next. */
      let rest = Buffer.alloc(0);
      for (let end = size; end > 0 && found.length < wanted && size - end < MAX_READ_BACK; ) {
        const start = Math.max(0, end - MAX_READ);
        const piece = Buffer.alloc(end - start);
        await file.read(piece, 0, piece.length, start);
        const bytes = Buffer.concat([piece, rest]);
        const whole = start > 0 ? bytes.indexOf(0x0a) + 1 : 0;
        if (start === 0 || whole > 0) {
          const lines = parseJournalLines(bytes.toString('utf8', whole));
          found.unshift(...lines.filter((line) => this.#isOfDocument(line)));
          rest = bytes.subarray(0, whole);
        } else rest = bytes;
        end = start;
      }
      return found;
    } finally {
      await file.close();
    }
  }

  /** Calls `onLines` with all complete lines that this or another process adds from now on. */
  follow(onLines: (lines: readonly JournalLine[]) => void): Stop {
    let offset: number | null = null;
    let reading = false;
    let stopped = false;
    const check = async () => {
      if (reading) return;
      reading = true;
      try {
        const size = await sizeOf(this.path);
        offset ??= size;
        if (size < offset) offset = 0;
        if (size === offset) return;
        const { text, end } = await this.#read(offset);
        if (stopped || end === null) return;
        offset = end;
        const lines = parseJournalLines(text).filter((line) => this.#isOfDocument(line));
        if (lines.length > 0) onLines(lines);
      } catch {
        // The next check tries again.
      } finally {
        reading = false;
      }
    };
    void check();
    const timer = setInterval(() => void check(), CHECK_MS).unref();
    return () => {
      stopped = true;
      clearInterval(timer);
    };
  }

  /**
   * Reads the complete lines from `offset` on, but at most the last four mebibytes. `end` is the byte
   * position for the next read, or null if no line is complete yet.
   */
  async #read(offset: number): Promise<{ readonly text: string; readonly end: number | null }> {
    const file = await open(this.path, 'r');
    try {
      const { size } = await file.stat();
      const start = Math.max(offset, size - MAX_READ);
      const bytes = Buffer.alloc(size - start);
      await file.read(bytes, 0, bytes.length, start);
      const last = bytes.lastIndexOf(0x0a);
      // The first line may be cut off, so it is skipped.
      const first = start > offset ? bytes.indexOf(0x0a) + 1 : 0;
      return {
        text: bytes.toString('utf8', first, last + 1),
        end: last < 0 ? null : start + last + 1,
      };
    } finally {
      await file.close();
    }
  }

  #isOfDocument({ document_path }: JournalLine): boolean {
    return document_path === undefined || sameDocument(document_path, this.documentPath);
  }
}

/** Skips lines that aren't valid JSON or have no time. */
function parseJournalLines(text: string): readonly JournalLine[] {
  return text.split(/\r?\n/).flatMap((line) => {
    try {
      const value: unknown = line.trim() === '' ? null : JSON.parse(line);
      return isRecord(value) && typeof value.t === 'string' ? [{ ...value, t: value.t }] : [];
    } catch {
      return [];
    }
  });
}

async function sizeOf(path: string): Promise<number> {
  return stat(path).then(
    ({ size }) => size,
    () => 0,
  );
}

/**
 * Returns a function that finds the journal of each document of one program. `pathOf` returns the path of
 * its file.
 */
export function createJournalFiles(pathOf: (document: string) => string): (document: string) => JournalFile {
  const files = new DocumentMap<JournalFile>();
  return (document) => {
    const known = files.get(document);
    if (known) return known;
    const file = new JournalFile(pathOf(document), document);
    files.set(document, file);
    return file;
  };
}
