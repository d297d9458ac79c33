import { posix as posixPath, win32 as windowsPath } from 'node:path';
import type { RunStartFrame } from '../../shared/protocol/frames';

/** Describes the user's machine and resolves paths on it. */
export class Workplace {
  /** Folder of the project, or else the chat's folder for results. */
  readonly folder: string;
  readonly #home: string;
  readonly #path: typeof posixPath;
  /** Shared folders such as `\\server\plans\` that the user works with in this chat. */
  readonly #shares: ReadonlySet<string>;

  constructor({ workspace, attachments }: RunStartFrame) {
    const { root, outputs, project } = workspace;
    this.folder = project ?? outputs;
    const onWindows = /^(?:[a-z]:|\\\\)/i.test(this.folder);
    this.#path = onWindows ? windowsPath : posixPath;
    // A chat's folder is `~/Dolva/chats/<chat>`.
    this.#home = this.#path.resolve(root, '../../..');
    const known = [this.folder, root, ...attachments.map(({ local_path }) => local_path)];
    this.#shares = new Set(known.map((path) => shareOf(path)));
  }

  /** Describes the shell that runs the agent's commands, for the language model that writes them. */
  get shell(): string {
    if (this.#path === windowsPath) {
      return 'Windows PowerShell 5.1 (separate commands with “;”, because “&&” isn’t supported, and don’t use options of cmd)';
    }
    if (process.platform === 'darwin') return 'zsh on macOS';
    return `${this.#path.basename(process.env.SHELL || 'bash')} on Linux`;
  }

  /** Returns the absolute path for a path that the user wrote. */
  resolve(written: string): string {
    const fromHome = /^~(?:[\\/]+(.*))?$/s.exec(written);
    if (fromHome) return this.#path.resolve(this.#home, fromHome[1] ?? '');
    return this.#path.resolve(this.folder, written);
  }

  /**
   * Whether a path leads to another computer that has nothing to do with the chat. Windows signs in to such a
   * computer with the user's account as soon as anything is looked up there.
   */
  isForeign(path: string): boolean {
    const share = this.#path === windowsPath ? shareOf(path) : '';
    return share.startsWith('\\\\') && !this.#shares.has(share);
  }

  fileNameOf(path: string): string {
    return this.#path.basename(path);
  }

  /** Returns the shortest form of a path, relative to the folder if possible. */
  nameOf(path: string): string {
    const relative = this.#path.relative(this.folder, path);
    if (relative === '') return this.#path.basename(path);
    return relative.startsWith('..') || this.#path.isAbsolute(relative) ? path : relative;
  }
}

function shareOf(path: string): string {
  return windowsPath.parse(windowsPath.normalize(path)).root.toLowerCase();
}
