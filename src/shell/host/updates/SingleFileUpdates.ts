import { spawn } from 'node:child_process';
import { renameSync } from 'node:fs';
import { access, constants, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { Notice } from '../../../shared/lifecycle';
import type { ShellUpdates, UpdateNotice } from '../../shell';
import { downloadRelease, isRelease, newerRelease, type Release, type ReleaseFeed } from './releaseFeed';

export interface SingleFileBuild {
  readonly version: string;
  /** The one file that the app consists of. Linux lets it be replaced while it runs. */
  readonly program: string;
  readonly feed: ReleaseFeed;
  readonly quit: () => void;
  /** Takes what only the user can put right. */
  readonly tell: (mishap: string) => void;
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
  /** The digest of a release that is this very file, although its version is another. */
  #own = '';
  #hasTold = false;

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
      this.#replace(program);
    } catch (error) {
      console.error('[update] could not be installed:', error);
    }
    if (this.#restarts) spawn(program, { detached: true, stdio: 'ignore' }).unref();
  }

  #replace(program: string): void {
    if (process.platform !== 'win32') {
      renameSync(this.#next, program);
      return;
    }
    // There a program that runs can be moved, but nothing can take its place.
    const old = `${program}.old`;
    renameSync(program, old);
    try {
      renameSync(this.#next, program);
    } catch (error) {
      renameSync(old, program);
      throw error;
    }
  }

  async #lookForRelease(): Promise<void> {
    this.onNotice.emit({ kind: 'checking' });
    try {
      const release = await newerRelease(this.#build.feed, this.#build.version);
      if (!release || (await this.#isOwn(release))) this.onNotice.emit({ kind: 'none' });
      else if (await this.#mayInstall(release)) void this.#download(release);
    } catch (error) {
      this.#fail(error);
    }
  }

  /** Such a one would be installed for ever. */
  async #isOwn(release: Release): Promise<boolean> {
    if (release.sha256 !== this.#own && (await isRelease(this.#build.program, release))) {
      this.#own = release.sha256;
    }
    return release.sha256 === this.#own;
  }

  async #mayInstall({ version }: Release): Promise<boolean> {
    const folder = dirname(this.#build.program);
    try {
      await access(folder, constants.W_OK);
      return true;
    } catch {
      const reason = `Dolva ${version} is out, but Dolva may not write into its folder, ${folder}. Give yourself the right to do so, or move Dolva into a folder of your own.`;
      if (!this.#hasTold) this.#build.tell(reason);
      this.#hasTold = true;
      this.#rest(reason);
      return false;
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
      this.#rest(error);
      return;
    }
    this.#state = 'ready';
    this.onNotice.emit({ kind: 'downloaded', version });
  }

  #rest(error: unknown): void {
    this.#restsUntil = Date.now() + REST_AFTER_FAILURE_MS;
    this.#fail(error);
  }

  #fail(error: unknown): void {
    this.onNotice.emit({ kind: 'error', message: error instanceof Error ? error.message : String(error) });
  }
}
