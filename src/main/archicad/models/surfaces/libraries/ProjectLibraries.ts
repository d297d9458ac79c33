import { join } from 'node:path';
import type { PrepareProgressListener } from '../../../../cad/prepareRequest';
import type { TaskQueue } from '../../../../taskQueue';
import { ContainerPictures } from './ContainerPictures';
import type { LibraryConverter } from './LibraryConverter';
import { type LibraryPart, LibraryParts } from './LibraryParts';
import {
  filesByKey,
  inSearchOrder,
  isContainer,
  isFolder,
  type Library,
  pictureKeyOfFile,
} from './libraries';

export interface LibraryAccess {
  /** Path of the folder for images and parts from containers, which all projects share. */
  readonly cache: string;
  /** Queue for all projects. If two of them need the same container, it is only unpacked once. */
  readonly inTurn: TaskQueue;
  /** Without a converter, only cached images and parts are available. */
  readonly converter: LibraryConverter | null;
  readonly tell: PrepareProgressListener;
}

/** Finds images and library parts in the libraries of one project. */
export class ProjectLibraries {
  readonly #folders = new Map<string, ReturnType<typeof filesByKey>>();

  constructor(
    private readonly libraries: readonly Library[],
    private readonly access: LibraryAccess,
  ) {}

  /** Returns the paths of images, keyed by `pictureKey`. Each comes from the first library that has it. */
  async pictures(keys: readonly string[]): Promise<ReadonlyMap<string, string>> {
    const found = new Map<string, string>();
    for (const { name, path } of inSearchOrder(this.libraries)) {
      const missing = keys.filter((key) => !found.has(key));
      if (missing.length === 0) break;
      const pictures = (await isFolder(path))
        ? await this.#picturesBelow(path)
        : isContainer(path) && /surface|texture|material/i.test(name || path)
          ? await this.picturesIn(path, missing)
          : new Map<string, string>();
      for (const key of missing) {
        const picture = pictures.get(key);
        if (picture !== undefined) found.set(key, picture);
      }
    }
    return found;
  }

  /** Returns the images from one container, whatever its name is. */
  picturesIn(container: string, keys: readonly string[]): Promise<ReadonlyMap<string, string>> {
    const { cache, inTurn, converter, tell } = this.access;
    return inTurn(async () => {
      const pictures = await ContainerPictures.of(container, cache).catch(() => null);
      return pictures ? pictures.find(keys, converter, tell) : new Map();
    });
  }

  parts(names: readonly string[]): Promise<ReadonlyMap<string, LibraryPart>> {
    const { cache, inTurn, converter, tell } = this.access;
    return inTurn(() => new LibraryParts(join(cache, 'parts'), converter, tell).find(names, this.libraries));
  }

  #picturesBelow(folder: string): ReturnType<typeof filesByKey> {
    const files = this.#folders.get(folder) ?? filesByKey(folder, pictureKeyOfFile);
    this.#folders.set(folder, files);
    return files;
  }
}
