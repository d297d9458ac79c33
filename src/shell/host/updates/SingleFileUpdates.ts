import { spawn } from 'node:child_process';
import { renameSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { Notice } from '../../../shared/lifecycle';
import type { ShellUpdates, UpdateNotice } from '../../shell';
import { downloadRelease, newerRelease, type Release, type ReleaseFeed } from './releaseFeed';

export interface SingleFileBuild {
  readonly version: string;
  /** The one file that the app consists of. Linux lets it be replaced while it runs. */
  readonly program: string;
  readonly feed: ReleaseFeed;
  readonly quit: () => void;
}

const REST_AFTER_FAILURE_MS = 10 * 60_000;

/** Updates of a build that is one file: the new one waits beside it and takes its place at the quit. */
export class SingleFileUpdates implements ShellUpdates {
  readonly onNotice = new Notice<[UpdateNotice]>();
  readonly #build: SingleFileBuild;
  readonly #next: string;
  #state: 'looking' | 'downloading' | 'ready' = 'looking';
  #look: Promise<void> | null = null;
  #restarts = false;
  /** A broken release must not be downloaded every few seconds by everybody. */
  #restsUntil = 0;

  constructor(build: SingleFileBuild) {
    this.#build = build;
    this.#next = `${build.program}.update`;
  }

  check(): Promise<void> {
    if (this.#state !== 'looking' || Date.now() < this.#restsUntil) return Promise.resolve();
    this.#look ??= this.#lookForRelease().finally(() => {
      this.#look = null;
    });
    return this.#look;
  }

  quitAndInstall(): void {
    this.#restarts = true;
    this.#build.quit();
  }

  /** The last thing that the leaving app does. */
  install(): void {
    if (this.#state !== 'ready') return;
    const { program } = this.#build;
    try {
      renameSync(this.#next, program);
    } catch (error) {
      console.error('[update] could not be installed:', error);
    }
    if (this.#restarts) spawn(program, { detached: true, stdio: 'ignore' }).unref();
  }

  async #lookForRelease(): Promise<void> {
    this.onNotice.emit({ kind: 'checking' });
    try {
      const release = await newerRelease(this.#build.feed, this.#build.version);
      if (release) void this.#download(release);
      else this.onNotice.emit({ kind: 'none' });
    } catch (error) {
      this.#fail(error);
    }
  }

  async #download(release: Release): Promise<void> {
    const { version } = release;
    this.#state = 'downloading';
    this.onNotice.emit({ kind: 'available', version });
    try {
      await downloadRelease(release, this.#next, (percent) =>
        this.onNotice.emit({ kind: 'progress', percent }),
      );
    } catch (error) {
      await rm(this.#next, { force: true });
      this.#state = 'looking';
      this.#restsUntil = Date.now() + REST_AFTER_FAILURE_MS;
      this.#fail(error);
      return;
    }
    this.#state = 'ready';
    this.onNotice.emit({ kind: 'downloaded', version });
  }

  #fail(error: unknown): void {
    this.onNotice.emit({ kind: 'error', message: error instanceof Error ? error.message : String(error) });
  }
}
