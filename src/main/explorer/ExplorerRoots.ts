import { realpath } from 'node:fs/promises';
import { dirname, isAbsolute, resolve } from 'node:path';
import { foldCase, isWithinPath } from '../files/paths';
import { outsideRoot } from './failures';

export interface ExplorerRoot {
  /** As it was opened; every path that a page sees begins with it. */
  readonly root: string;
  /** With all symbolic links resolved. */
  readonly realRoot: string;
}

/** The open root of each page, and the border around it. */
export class ExplorerRoots {
  readonly #roots = new Map<number, ExplorerRoot>();

  constructor(readonly platform: NodeJS.Platform) {}

  set(owner: number, root: ExplorerRoot): void {
    this.#roots.set(owner, root);
  }

  delete(owner: number): void {
    this.#roots.delete(owner);
  }

  fold(path: string): string {
    return foldCase(path, this.platform);
  }

  isSame(a: string, b: string): boolean {
    return this.fold(a) === this.fold(b);
  }

  /** The folder itself counts as within. */
  isWithin(folder: string, candidate: string): boolean {
    return isWithinPath(this.fold(candidate), this.fold(folder));
  }

  /**
   * The path made absolute, if it lies within the owner's root: by its text and, as links may lead
   * elsewhere, by the real path of its folder. An `entry` is something in the root, never the root itself.
   */
  async resolveInRoot(
    owner: number,
    path: unknown,
    mode: 'dir' | 'entry',
  ): Promise<ExplorerRoot & { readonly path: string }> {
    const root = this.#roots.get(owner);
    if (!root) throw outsideRoot('No project folder is open.');
    if (!isAbsolutePath(path)) throw outsideRoot('The path must be absolute.');
    const resolved = resolve(path);
    if (!this.isWithin(root.root, resolved)) throw outsideRoot();
    if (this.isSame(root.root, resolved)) {
      if (mode === 'entry') throw outsideRoot('The project folder itself cannot be renamed or removed.');
    } else if (!this.isWithin(root.realRoot, await realpath(dirname(resolved)))) {
      throw outsideRoot();
    }
    return { ...root, path: resolved };
  }

  /** A folder that is about to be read or written into, with its own real path checked, too. */
  async resolveFolder(
    owner: number,
    path: unknown,
  ): Promise<ExplorerRoot & { readonly path: string; readonly realPath: string }> {
    const folder = await this.resolveInRoot(owner, path, 'dir');
    const realPath = await realpath(folder.path);
    if (!this.isWithin(folder.realRoot, realPath)) throw outsideRoot();
    return { ...folder, realPath };
  }
}

export function isAbsolutePath(path: unknown): path is string {
  return typeof path === 'string' && !path.includes('\0') && isAbsolute(path);
}
