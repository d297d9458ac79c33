import { stat } from 'node:fs/promises';

/** Knows whether a project has unsaved changes, as far as Archicad reports them. */
export class SaveState {
  #saves = 0;
  /** Null if unknown. */
  #isModified: boolean | null = null;
  #reportedAt = 0;

  constructor(private readonly file: string) {}

  /** Records a change that was made just now. */
  noteChange(): void {
    this.#isModified = true;
    this.noteReport();
  }

  /** Records a change that a check has found. It may have been made before the last save. */
  noteFound(): void {
    this.#isModified = true;
  }

  /** Records that Archicad has reported a change, which will be logged later. */
  noteReport(): void {
    this.#reportedAt = Date.now();
  }

  noteClean(): void {
    this.#isModified = false;
  }

  /** Records that the project was saved, and returns the time in ms. */
  noteSaved(): number {
    this.#saves += 1;
    this.#isModified = false;
    return Date.now();
  }

  /** Call this once the changes made before a save have been found. They were saved as well. */
  confirmSaved(savedAt: number): void {
    if (this.#reportedAt <= savedAt) this.#isModified = false;
  }

  async version() {
    const file = await stat(this.file).catch(() => null);
    return {
      guid: file && `${Math.round(file.mtimeMs)}:${file.size}`,
      saves: this.#saves,
      modified: this.#isModified,
    };
  }
}
