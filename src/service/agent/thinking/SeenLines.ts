interface LineRange {
  /** Index of the first line. */
  readonly from: number;
  /** Index after the last line. */
  readonly to: number;
}

interface FileVersion {
  readonly version: string;
  /** Infinity if the file is so long that the model can't read its end. */
  readonly lineCount: number;
}

/** Lines of a file that a call shows to the model. */
export interface ReadLines extends FileVersion, LineRange {
  readonly path: string;
}

interface SeenFile extends FileVersion {
  /** Each range with the ids of the calls that show it together. */
  readonly shown: readonly (LineRange & { readonly calls: readonly string[] })[];
}

/**
 * Remembers which lines of which files a run has shown to the model. Lines only count as long as the results of
 * their calls are complete in the conversation, because long conversations are shortened.
 */
export class SeenLines {
  readonly #files = new Map<string, SeenFile>();

  /** `isVisible` returns whether the model still sees the full result of a call. */
  constructor(readonly isVisible: (callId: string) => boolean) {}

  addRead(callId: string, { path, version, lineCount, from, to }: ReadLines): void {
    const known = this.#files.get(path);
    const isSame = known?.version === version;
    this.#files.set(path, {
      version,
      lineCount: isSame ? Math.max(known.lineCount, lineCount) : lineCount,
      shown: [...(isSame ? known.shown : []), { from, to, calls: [callId] }],
    });
  }

  /** Records that a call has written a whole file. */
  addWritten(callId: string, path: string, version: string): void {
    this.#addWhole(path, version, [callId]);
  }

  /**
   * Records that a call has changed a part of a file. If the model didn't know the whole version before, it has to
   * read the new one.
   */
  addEdited(callId: string, path: string, version: string, before: string): void {
    if (this.reasonToRead(path, before) !== null) return;
    const calls = this.#files.get(path)?.shown.flatMap((lines) => lines.calls) ?? [];
    this.#addWhole(path, version, [...new Set([...calls, callId])]);
  }

  #addWhole(path: string, version: string, calls: readonly string[]): void {
    const shown = [{ calls, from: 0, to: Number.POSITIVE_INFINITY }];
    this.#files.set(path, { version, lineCount: 0, shown });
  }

  /** Returns why the model must not replace this version of a file yet, or null if it sees all lines. */
  reasonToRead(path: string, version: string): string | null {
    const file = this.#files.get(path);
    if (!file) return 'The file exists already. Read all of it first, and keep what the user has written.';
    if (file.version !== version) {
      return 'The file was changed in the meantime. Read all of it first, and keep what the user has written.';
    }
    const { lineCount, shown } = file;
    if (lineCount === Number.POSITIVE_INFINITY) {
      return 'The file is too long for you to read all of it. Change it with a command, or write a new file.';
    }
    const visible = shown.filter(({ calls }) => calls.every(this.isVisible)).sort((a, b) => a.from - b.from);
    if (visible.length === 0 && shown.length > 0) {
      return 'You don’t see the file any more. Read all of it first, and keep what the user has written.';
    }
    let end = 0;
    for (const { from, to } of visible) if (from <= end) end = Math.max(end, to);
    if (end >= lineCount) return null;
    const next = visible.find(({ from }) => from > end)?.from ?? lineCount;
    return `You don’t see lines ${end + 1} to ${next} of the file. Read them first, and keep what the user has written.`;
  }
}
