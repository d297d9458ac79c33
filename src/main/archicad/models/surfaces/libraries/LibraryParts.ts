import { mkdir, readFile, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { isRecord } from '../../../../../shared/isRecord';
import type { PrepareProgressListener } from '../../../../cad/prepareRequest';
import { isWithinPath } from '../../../../files/paths';
import { readIndex, writeIndex } from './cacheIndex';
import type { LibraryConverter } from './LibraryConverter';
import {
  filesByKey,
  inSearchOrder,
  isContainer,
  isFolder,
  type Library,
  partKeyOfFile,
  sha1,
} from './libraries';
import { partsInContainer } from './partsInContainer';

/** The data of a library part that determines its materials. */
export interface LibraryPart {
  readonly master: string;
  readonly script3d: string;
  /** Path of the folder with the part's own images. */
  readonly pictures: string;
  /** Path of the container that included the part, or null. */
  readonly container: string | null;
}

/** The source of an extracted part, and the folder to which it was extracted. */
interface Extracted {
  readonly source: string;
  readonly container: string | null;
  readonly size: number;
  readonly mtimeMs: number;
  readonly dir: string;
}

/** Finds library parts by name. Extracted parts are cached on the disk. */
export class LibraryParts {
  readonly #parts = new Map<string, LibraryPart>();
  readonly #extracted = new Map<string, unknown>();

  constructor(
    /** Path of the folder for the extracted parts. */
    private readonly cache: string,
    private readonly converter: LibraryConverter | null,
    private readonly tell: PrepareProgressListener,
  ) {}

  async find(
    names: readonly string[],
    libraries: readonly Library[],
  ): Promise<ReadonlyMap<string, LibraryPart>> {
    for (const [name, part] of Object.entries(await readIndex(this.cache))) this.#extracted.set(name, part);
    const pending = new Set(names);
    for (const name of names) {
      const extracted = this.#extracted.get(name.toLowerCase());
      if (
        isExtracted(extracted) &&
        (await isCurrent(extracted, libraries)) &&
        (await this.#take(name, extracted))
      ) {
        pending.delete(name);
      }
    }
    if (pending.size === 0 || !this.converter) return this.#parts;

    for (const { path } of inSearchOrder(libraries)) {
      if (pending.size === 0) break;
      if (await isFolder(path)) await this.#searchFolder(path, pending, this.converter);
      else if (isContainer(path)) await this.#searchContainer(path, pending, this.converter);
    }
    await mkdir(this.cache, { recursive: true });
    await writeIndex(this.cache, Object.fromEntries(this.#extracted));
    return this.#parts;
  }

  async #searchFolder(folder: string, pending: Set<string>, converter: LibraryConverter): Promise<void> {
    const files = await filesByKey(folder, partKeyOfFile);
    for (const name of [...pending]) {
      const file = files.get(name.toLowerCase());
      if (file === undefined) continue;
      pending.delete(name);
      await this.#extract(name, file, { source: file, container: null }, converter).catch((error: unknown) =>
        console.warn('[archicad] could not read', file, error),
      );
    }
  }

  async #searchContainer(
    container: string,
    pending: Set<string>,
    converter: LibraryConverter,
  ): Promise<void> {
    const found = await partsInContainer(container, [...pending]).catch(() => new Set<string>());
    if (found.size === 0) return;
    this.tell(`Reading ${[...found].join(', ')} from ${basename(container)}…`);
    const extractAll = async (library: string) => {
      const files = await filesByKey(library, partKeyOfFile, Number.POSITIVE_INFINITY);
      for (const name of found) {
        const file = files.get(name.toLowerCase());
        if (file === undefined) continue;
        pending.delete(name);
        await this.#extract(name, file, { source: container, container }, converter).catch((error: unknown) =>
          console.warn('[archicad] could not read', name, error),
        );
      }
    };
    await converter
      .unpacked(container, 'parts', extractAll)
      .catch((error: unknown) => console.warn('[archicad] could not unpack', container, error));
  }

  async #extract(
    name: string,
    file: string,
    from: Pick<Extracted, 'source' | 'container'>,
    converter: LibraryConverter,
  ): Promise<void> {
    const dir = join(this.cache, sha1(from.source, name));
    const { size, mtimeMs } = await stat(from.source);
    await converter.extractPart(file, dir);
    const extracted = { ...from, size, mtimeMs, dir };
    if (await this.#take(name, extracted)) this.#extracted.set(name.toLowerCase(), extracted);
  }

  /** Returns false if the extracted files no longer exist. */
  async #take(name: string, { dir, container }: Extracted): Promise<boolean> {
    const description = await readFile(join(dir, 'part.xml'), 'utf8').catch(() => null);
    if (description === null) return false;
    const master = scriptIn(description, 'Script_1D');
    const script3d = scriptIn(description, 'Script_3D');
    this.#parts.set(name, { master, script3d, pictures: join(dir, 'img'), container });
    return true;
  }
}

/** Returns the text of a script. It consists of several sections if it contains "]]>". */
function scriptIn(description: string, element: string): string {
  const [, content = ''] =
    new RegExp(`<${element}(?:\\s[^>]*)?>(.*?)</${element}>`, 's').exec(description) ?? [];
  return [...content.matchAll(/<!\[CDATA\[(.*?)\]\]>/gs)].map(([, text]) => text).join('');
}

function isExtracted(part: unknown): part is Extracted {
  return isRecord(part) && typeof part.source === 'string' && typeof part.dir === 'string';
}

/**
 * Whether an extracted part is still valid. Other projects may have another part with the same name, and
 * libraries may change.
 */
async function isCurrent(
  { source, size, mtimeMs }: Extracted,
  libraries: readonly Library[],
): Promise<boolean> {
  if (!libraries.some(({ path }) => isWithinPath(source, path))) return false;
  const file = await stat(source).catch(() => null);
  return file?.size === size && file.mtimeMs === mtimeMs;
}
