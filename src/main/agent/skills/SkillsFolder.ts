import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { ScriptEntry } from '../../../shared/protocol/rest';
import { isSafeRelativePath } from '../../files/paths';
import { hasManifest, readManifest, writeManifest } from '../../files/skillsManifest';
import { toToolError } from '../../os/toolError';
import { createTaskQueue } from '../../taskQueue';
import { clearScripts, closingMark, liveLeases, namesIn, removePack, removeScript } from './clearScripts';
import { differingScripts, installScripts, scriptEntriesOf } from './installScripts';
import type { ScriptServer } from './scriptServer';

export interface SkillsOptions {
  readonly root: string;
  readonly server: ScriptServer;
  /** Time in ms without a tool call after which the folder is cleared. */
  readonly idleMs: number;
  /** Whether an agent or a command is running. Nothing is removed meanwhile. */
  readonly isBusy: () => boolean;
  readonly onRootCreated: () => void;
  /**
   * Removal of the script library that earlier versions of the app kept in this folder. It happens once for
   * each installation.
   */
  readonly retirement: {
    done(): boolean;
    markDone(): void;
    /** Whether Revit still loads its extension from this folder. */
    keepRevitExtension(): boolean;
  };
  readonly now?: () => number;
}

const TICK_MS = 60_000;
const QUIT_LOOKS = 30;
const QUIT_LOOK_EVERY_MS = 100;

/**
 * Caches the scripts that the hosted service provides for its runs. Scripts are downloaded on demand, and
 * removed when they are no longer needed. Running scripts communicate through marker files: they regularly
 * touch a file in `.leases` to keep the folder, `.closing` announces its removal, and `.scripts-version`
 * changes when files have been replaced.
 */
export class SkillsFolder {
  readonly #options: SkillsOptions;
  readonly #root: string;
  readonly #locked = createTaskQueue();
  #lastActivity: number;
  #clearWanted = false;
  /** Whether to check for files left by earlier versions. */
  #launching = false;
  #timer: NodeJS.Timeout | undefined;

  constructor(options: SkillsOptions) {
    this.#options = options;
    this.#root = options.root;
    this.#lastActivity = this.#now;
  }

  start(): void {
    this.#launching = true;
    this.#clearWanted = true;
    void this.tick();
    this.#timer ??= setInterval(() => void this.tick(), TICK_MS).unref();
  }

  stop(): void {
    clearInterval(this.#timer);
    this.#timer = undefined;
  }

  noteActivity(): void {
    this.#lastActivity = this.#now;
  }

  signedOut(): void {
    this.#clearWanted = true;
    void this.tick();
  }

  retryRetirement(): void {
    this.#launching = true;
    void this.tick();
  }

  /** Downloads the given scripts that are missing or outdated. */
  fetch(
    runId: string,
    files: unknown,
    scriptsVersion: string,
  ): Promise<{ readonly downloaded: number; readonly files: number }> {
    return this.#locked(async () => {
      this.noteActivity();
      const entries = scriptEntriesOf(files);
      this.#prepareRoot();
      const before = readManifest(this.#root);
      const installed = await this.#install(runId, entries);
      await writeManifest(this.#root, {
        files: new Map([...before.files, ...hashesOf(entries)]),
        scriptsVersion: before.files.size === 0 ? scriptsVersion : before.scriptsVersion,
      });
      if (installed.some(({ path }) => before.files.has(path))) this.#signalWorkers(scriptsVersion);
      return { downloaded: installed.length, files: entries.length };
    });
  }

  /** Updates the scripts in the folder. If that fails, they are removed soon. */
  sync(
    runId: string,
    scriptsVersion: string,
  ): Promise<{ readonly changed: boolean; readonly error?: string }> {
    return this.#locked(async () => {
      this.noteActivity();
      const before = readManifest(this.#root);
      if (before.files.size === 0) return { changed: false };
      rmSync(closingMark(this.#root), { force: true });
      if (before.scriptsVersion === scriptsVersion) return { changed: false };
      try {
        const reply = await this.#options.server.sync(runId, [...before.files.keys()]);
        const entries = scriptEntriesOf(reply.files);
        const installed = await this.#install(runId, entries);
        const removed = (reply.removed ?? []).filter(isSafeRelativePath);
        for (const path of removed) removeScript(this.#root, path);
        await writeManifest(this.#root, { files: new Map(hashesOf(entries)), scriptsVersion });
        const changed = installed.length + removed.length > 0;
        if (changed) this.#signalWorkers(scriptsVersion);
        return { changed };
      } catch (error) {
        this.#clearWanted = true;
        return { changed: false, error: toToolError(error).message };
      }
    });
  }

  /** Removes scripts that are no longer needed. Never rejects. */
  tick(): Promise<void> {
    return this.#locked(async () => {
      const { isBusy, idleMs } = this.#options;
      if (isBusy()) return;
      const isIdle = this.#now - this.#lastActivity >= idleMs;
      if (isIdle || this.#launching) {
        this.#launching = false;
        if (liveLeases(this.#root, this.#now) === 0) this.#retireOldFolder();
      }
      if (isIdle || this.#clearWanted) this.#clear();
    }).catch((error: unknown) => console.error('[skills] could not clear the scripts folder:', error));
  }

  /**
   * Clears the folder before the app quits. Blocks the process for up to three seconds while scripts are
   * still running.
   */
  clearForQuit(): void {
    this.stop();
    try {
      if (!hasManifest(this.#root)) return;
      writeFileSync(closingMark(this.#root), '');
      const sleeper = new Int32Array(new SharedArrayBuffer(4));
      for (let look = 0; look < QUIT_LOOKS && liveLeases(this.#root, this.#now) > 0; look += 1) {
        Atomics.wait(sleeper, 0, 0, QUIT_LOOK_EVERY_MS);
      }
      this.#clear();
    } catch (error) {
      console.error('[skills] could not clear the scripts folder on quit:', error);
    }
  }

  get #now(): number {
    return this.#options.now?.() ?? Date.now();
  }

  #clear(): void {
    const isClear = clearScripts(this.#root, this.#now, this.#options.retirement.keepRevitExtension());
    if (isClear) this.#clearWanted = false;
  }

  #prepareRoot(): void {
    if (!existsSync(this.#root)) {
      mkdirSync(dirname(this.#root), { recursive: true });
      mkdirSync(this.#root, { mode: 0o700 });
      this.#options.onRootCreated();
    }
    rmSync(closingMark(this.#root), { force: true });
  }

  /** Returns the scripts that had to be downloaded. */
  async #install(runId: string, entries: readonly ScriptEntry[]): Promise<readonly ScriptEntry[]> {
    const differing = await differingScripts(this.#root, entries);
    if (differing.length === 0) return [];
    const paths = differing.map(({ path }) => path);
    await installScripts(this.#root, differing, await this.#options.server.files(runId, paths));
    return differing;
  }

  #signalWorkers(scriptsVersion: string): void {
    writeFileSync(join(this.#root, '.scripts-version'), `${scriptsVersion}\n`);
  }

  #retireOldFolder(): void {
    const { retirement } = this.#options;
    if (retirement.done()) return;
    for (const name of namesIn(this.#root)) {
      try {
        removePack(this.#root, name, retirement.keepRevitExtension());
      } catch (error) {
        console.error(`[skills] could not remove ${name}; will try again:`, error);
      }
    }
    if (namesIn(this.#root).length === 0) retirement.markDone();
  }
}

function hashesOf(entries: readonly ScriptEntry[]): readonly (readonly [path: string, sha256: string])[] {
  return entries.map(({ path, sha256 }) => [path, sha256]);
}
