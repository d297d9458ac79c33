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
  /** `DOLVA_UPDATE_FAILED`: the digest of a release that could not take the place of this one. */
  readonly failed?: string | undefined;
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
  /** The digest of the release that is to be installed. */
  #chosen = '';
  /** That of one which would be installed for ever: it is this very file under another version, or has failed. */
  #skipped: string;
  #hasTold = false;

  constructor(build: SingleFileBuild) {
    this.#build = build;
    this.#next = `${build.program}.update`;
    this.#skipped = build.failed ?? '';
    if (build.failed) build.tell(`The update could not take the place of ${build.program}, which runs on.`);
  }

  check(isUserAsking: boolean): Promise<void> {
    const rests = !isUserAsking && Date.now() < this.#restsUntil;
    if (this.#state !== 'looking' || rests) return Promise.resolve();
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
    const env = { ...process.env };
    try {
      this.#replace(program);
    } catch (error) {
      console.error('[update] could not be installed:', error);
      env.DOLVA_UPDATE_FAILED = this.#chosen;
    }
    if (this.#restarts) spawn(program, { detached: true, stdio: 'ignore', env }).unref();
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
      if (!release || (await this.#isSkipped(release))) this.onNotice.emit({ kind: 'none' });
      else if (await this.#mayInstall(release)) void this.#download(release);
    } catch (error) {
      this.#fail(error);
    }
  }

  async #isSkipped(release: Release): Promise<boolean> {
    const { sha256 } = release;
    if (sha256 !== this.#skipped && (await isRelease(this.#build.program, release))) this.#skipped = sha256;
    return sha256 === this.#skipped;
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
    this.#chosen = release.sha256;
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
