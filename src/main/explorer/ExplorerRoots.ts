import { dirname, isAbsolute, join, relative, resolve } from 'node:path';
import { realPathOf } from '../../node/realPathOf';
import { outsideRoot } from '../files/failures';
import { foldCase, isWithinPath } from '../files/paths';
import { refuseUnreachable } from './reachable';

export interface ExplorerRoot {
  /** The path as it was opened. All paths that pages receive begin with it. */
  readonly root: string;
  /** The path with all symbolic links resolved. */
  readonly realRoot: string;
}

/** Stores the open root folder of each page, and prevents access outside it. */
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

  /** Whether a path is inside a folder, or is the folder itself. */
  isWithin(folder: string, candidate: string): boolean {
    return isWithinPath(this.fold(candidate), this.fold(folder));
  }

  /** Whether a path is inside the owner's root. Links that lead out of the root aren't resolved. */
  hasPath(owner: number, path: string): boolean {
    const root = this.#roots.get(owner);
    return root !== undefined && this.isWithin(root.root, path);
  }

  /**
   * Returns the absolute path if it is inside the owner's root. Both the path itself and the real path of its
   * parent folder are checked, because links may lead out of the root. With `entry`, the root itself is
   * refused. Also throws if the drive or server doesn't respond, because any access would then take minutes.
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
    const place = join(root.realRoot, relative(root.root, resolved));
    await refuseUnreachable(mode === 'entry' ? dirname(place) : place);
    if (this.isSame(root.root, resolved)) {
      if (mode === 'entry') throw outsideRoot('The project folder itself cannot be renamed or removed.');
    } else if (!this.isWithin(root.realRoot, await realPathOf(dirname(resolved)))) {
      throw outsideRoot();
    }
    return { ...root, path: resolved };
  }

  /** Returns a folder that is about to be read or changed. Its own real path is checked, too. */
  async resolveFolder(
    owner: number,
    path: unknown,
  ): Promise<ExplorerRoot & { readonly path: string; readonly realPath: string }> {
    const folder = await this.resolveInRoot(owner, path, 'dir');
    const realPath = await realPathOf(folder.path);
    if (!this.isWithin(folder.realRoot, realPath)) throw outsideRoot();
    return { ...folder, realPath };
  }
}

export function isAbsolutePath(path: unknown): path is string {
  return typeof path === 'string' && !path.includes('\0') && isAbsolute(path);
}
