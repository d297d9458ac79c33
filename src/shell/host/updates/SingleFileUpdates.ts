import { rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { Notice } from '../../../shared/lifecycle';
import { mayWriteInto } from '../../mayWriteInto';
import { moveOverSync } from '../../moveOverSync';
import type { ShellUpdates, UpdateNotice } from '../../shell';
import { type InstalledApp, installedApp } from './installedApp';
import { downloadRelease, isRelease, newerRelease, type Release, type ReleaseFeed } from './releaseFeed';

export interface SingleFileBuild {
  readonly version: string;
  /** Path of the running program. On macOS, this is the executable inside the app bundle. */
  readonly program: string;
  readonly feed: ReleaseFeed;
  readonly quit: () => void;
  /** Reports a problem that only the user can solve. */
  readonly tell: (problem: string) => void;
  /** Hash of a release that could not be installed, from the environment variable `DOLVA_UPDATE_FAILED`. */
  readonly failed?: string | undefined;
}

const PAUSE_AFTER_FAILURE_MS = 10 * 60_000;

/**
 * Updates a packaged app. Downloads the next version to a file next to it, and replaces the app when it
 * quits.
 */
export class SingleFileUpdates implements ShellUpdates {
  readonly onNotice = new Notice<[UpdateNotice]>();
  readonly #build: SingleFileBuild;
  readonly #app: InstalledApp;
  readonly #download: string;
  /** Path of the next version, or an empty string until it is ready. */
  #next = '';
  #state: 'looking' | 'downloading' | 'ready' = 'looking';
  #checking: Promise<void> | null = null;
  #restarts = false;
  /**
   * Time until which automatic checks are paused after a failure, so that a broken release isn't downloaded
   * repeatedly.
   */
  #pausedUntil = 0;
  /** Hash of the release that will be installed. */
  #chosen = '';
  /**
   * Hash of a release that is skipped, because it is identical to the running program or could not be
   * installed. Otherwise it would be installed again and again.
   */
  #skipped: string;
  #hasReported = false;

  constructor(build: SingleFileBuild) {
    this.#build = build;
    this.#app = installedApp(build.program);
    this.#download = `${this.#app.path}.update`;
    this.#skipped = build.failed ?? '';
    if (build.failed)
      build.tell(`The update could not replace ${build.program}. The previous version keeps running.`);
    // Windows can only delete the previous version after it has ended, which may take another moment.
    const deletion = { recursive: true, force: true, maxRetries: 10, retryDelay: 500 };
    rm(`${this.#app.path}.old`, deletion).catch(() => {});
  }

  check(isUserAsking: boolean): Promise<void> {
    const rests = !isUserAsking && Date.now() < this.#pausedUntil;
    if (this.#state !== 'looking' || rests) return Promise.resolve();
    this.#checking ??= this.#lookForRelease().finally(() => {
      this.#checking = null;
    });
    return this.#checking;
  }

  quitAndInstall(): void {
    this.#restarts = true;
    this.#build.quit();
  }

  /** Installs the downloaded version. Must be the last action before the app exits. */
  install(): void {
    if (this.#state !== 'ready') return;
    const env = { ...process.env };
    try {
      this.#replace();
    } catch (error) {
      console.error('[update] could not be installed:', error);
      env.DOLVA_UPDATE_FAILED = this.#chosen;
    }
    if (this.#restarts) this.#app.start(env);
  }

  #replace(): void {
    const { path } = this.#app;
    const isReplaceable = process.platform !== 'win32' && path === this.#build.program;
    if (isReplaceable) {
      moveOverSync(this.#next, path);
      return;
    }
    // A running program on Windows and a folder can't be replaced, but they can be renamed.
    const old = `${path}.old`;
    rmSync(old, { recursive: true, force: true });
    moveOverSync(path, old);
    try {
      moveOverSync(this.#next, path);
    } catch (error) {
      moveOverSync(old, path);
      throw error;
    }
    try {
      for (const rest of [`${path}.new`, old]) rmSync(rest, { recursive: true, force: true });
    } catch {
      // On Windows, the old version is still running. The next start deletes it.
    }
  }

  async #lookForRelease(): Promise<void> {
    this.onNotice.emit({ kind: 'checking' });
    try {
      const release = await newerRelease(this.#build.feed, this.#build.version);
      if (!release || (await this.#isSkipped(release))) this.onNotice.emit({ kind: 'none' });
      else if (await this.#mayInstall(release)) void this.#fetch(release);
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
    const obstacle = await obstacleIn(dirname(this.#app.path));
    if (obstacle === null) return true;
    const reason = `Dolva ${version} is available, but ${obstacle}`;
    if (!this.#hasReported) this.#build.tell(reason);
    this.#hasReported = true;
    this.#rest(reason);
    return false;
  }

  async #fetch(release: Release): Promise<void> {
    const { version } = release;
    this.#chosen = release.sha256;
    this.#state = 'downloading';
    this.onNotice.emit({ kind: 'available', version });
    try {
      await downloadRelease(release, this.#download, (percent) =>
        this.onNotice.emit({ kind: 'progress', percent }),
      );
      const next = await this.#app.unpack(this.#download);
      if (next === null) {
        this.#skipped = release.sha256;
        this.#state = 'looking';
        this.onNotice.emit({ kind: 'none' });
        return;
      }
      this.#next = next;
    } catch (error) {
      await rm(this.#download, { force: true });
      this.#state = 'looking';
      this.#rest(error);
      return;
    }
    this.#state = 'ready';
    this.onNotice.emit({ kind: 'downloaded', version });
  }

  #rest(error: unknown): void {
    this.#pausedUntil = Date.now() + PAUSE_AFTER_FAILURE_MS;
    this.#fail(error);
  }

  #fail(error: unknown): void {
    this.onNotice.emit({ kind: 'error', message: error instanceof Error ? error.message : String(error) });
  }
}

/** Returns why the app can't be replaced in this folder and what the user can do, or null if it can. */
async function obstacleIn(folder: string): Promise<string | null> {
  if (folder.includes('/AppTranslocation/')) {
    return 'macOS runs Dolva from a temporary copy that can’t be updated. Quit Dolva, move it into the Applications folder, and start it there.';
  }
  if (await mayWriteInto(folder)) return null;
  return `Dolva can’t write to its folder, ${folder}. Change the permissions of this folder, or move Dolva to a folder of your own.`;
}
