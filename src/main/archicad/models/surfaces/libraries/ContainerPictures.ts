import { existsSync } from 'node:fs';
import { mkdir, stat } from 'node:fs/promises';
import { basename, join, relative } from 'node:path';
import { isRecord } from '../../../../../shared/isRecord';
import type { PrepareProgressListener } from '../../../../cad/prepareRequest';
import { copyWhole } from '../copyWhole';
import { readIndex, writeIndex } from './cacheIndex';
import type { LibraryConverter } from './LibraryConverter';
import { filesByKey, pictureKeyOfFile, sha1 } from './libraries';

/**
 * Caches the images of one version of a container in a folder of its own. The folder lists all images, but
 * contains only those that were needed before, because a container has thousands.
 */
export class ContainerPictures {
  private constructor(
    private readonly container: string,
    private readonly folder: string,
  ) {}

  static async of(container: string, cache: string): Promise<ContainerPictures> {
    const { size, mtimeMs } = await stat(container);
    return new ContainerPictures(container, join(cache, sha1(container, size, mtimeMs)));
  }

  /**
   * Returns the paths of the available images, keyed by `pictureKey`. Missing ones are unpacked if there is a
   * converter.
   */
  async find(
    keys: readonly string[],
    converter: LibraryConverter | null,
    tell: PrepareProgressListener,
  ): Promise<ReadonlyMap<string, string>> {
    const known = await this.#copies();
    const isKept = (copy: string | undefined) => copy === undefined || existsSync(copy);
    if (converter && !(known && keys.every((key) => isKept(known.get(key))))) {
      tell(`Unpacking textures from ${basename(this.container)}…`);
      await converter
        .unpacked(this.container, 'textures', (library) => this.#keep(library, keys))
        // Images that were unpacked earlier can still be used.
        .catch((error: unknown) =>
          console.warn('[archicad] could not read textures from', this.container, error),
        );
    }
    const copies = converter ? await this.#copies() : known;
    return new Map(
      keys.flatMap((key) => {
        const copy = copies?.get(key);
        return copy !== undefined && existsSync(copy) ? [[key, copy]] : [];
      }),
    );
  }

  async #keep(library: string, keys: readonly string[]): Promise<void> {
    const files = await filesByKey(library, pictureKeyOfFile, Number.POSITIVE_INFINITY);
    const pictures = new Map([...files].map(([key, path]) => [key, relative(library, path)]));
    await mkdir(this.folder, { recursive: true });
    await writeIndex(this.folder, { source: this.container, pictures: Object.fromEntries(pictures) });
    for (const key of keys) {
      const picture = pictures.get(key);
      if (picture === undefined || existsSync(this.#copyOf(picture))) continue;
      await copyWhole(join(library, picture), this.#copyOf(picture));
    }
  }

  readonly #copyOf = (picture: string) => join(this.folder, 'files', picture);

  /**
   * Returns the cache path of each image in the container, whether or not it was unpacked yet. Returns null
   * before the container was unpacked for the first time.
   */
  async #copies(): Promise<ReadonlyMap<string, string> | null> {
    const { pictures } = await readIndex(this.folder);
    if (!isRecord(pictures)) return null;
    return new Map(
      Object.entries(pictures).map(([key, picture]) => [key, this.#copyOf(String(picture))] as const),
    );
  }
}
