import type { GLTFLoaderPlugin, GLTFParser } from 'three/addons/loaders/GLTFLoader.js';
import { decodedPart } from '../../../../shared/decodedPart';
import { isRecord } from '../../../../shared/isRecord';
import { ReadProblem } from '../../../app/files/readAs';
import { fileNameOf } from '../../../kit/text/text';
import { readBesideModel } from '../filesBeside';

interface FileEntry {
  uri?: string;
}

interface TextureEntry {
  readonly source?: number;
  extensions?: Record<string, unknown>;
}

/**
 * Extension for compressed images that can't be decoded here. `source` then refers to an ordinary image, if
 * there is one.
 */
const COMPRESSED = 'KHR_texture_basisu';

/** The fields of a glTF document that are used here. The reader has validated them. */
interface GltfDocument {
  readonly buffers?: readonly FileEntry[];
  readonly images?: readonly FileEntry[];
  readonly textures?: readonly TextureEntry[];
  readonly materials?: readonly unknown[];
}

/**
 * Provides the glTF reader with the files beside a model. If images are missing, surfaces keep their plain
 * colours.
 */
export class FilesOfGltf {
  readonly #addresses: string[] = [];

  constructor(
    private readonly path: string | undefined,
    private readonly signal: AbortSignal | undefined,
  ) {}

  readonly plugin = (parser: GLTFParser): GLTFLoaderPlugin => ({
    name: 'files',
    beforeRoot: () => this.#provide(parser.json as GltfDocument),
  });

  release(): void {
    for (const address of this.#addresses.splice(0)) URL.revokeObjectURL(address);
  }

  async #provide({ buffers = [], images = [], textures = [], materials }: GltfDocument): Promise<void> {
    await Promise.all(
      buffers.map(async (buffer) => {
        const { uri } = buffer;
        if (!(await this.#find(buffer)))
          throw new ReadProblem(`This model needs "${fileNameOf(uri ?? '')}", which is not in its folder.`);
      }),
    );
    const found = await Promise.all(images.map((image) => this.#find(image)));
    const isLost = ({ source, extensions }: TextureEntry) =>
      source === undefined ? extensions?.[COMPRESSED] !== undefined : found[source] === false;
    const lost = new Set(textures.flatMap((texture, at) => (isLost(texture) ? [at] : [])));
    if (lost.size > 0) dropTextures(materials, lost);
    for (const { extensions } of textures) if (extensions) Reflect.deleteProperty(extensions, COMPRESSED);
  }

  /** Replaces a file name with an address that the reader can load. Returns whether the file exists. */
  async #find(entry: FileEntry): Promise<boolean> {
    const { uri } = entry;
    if (uri === undefined || uri.startsWith('data:')) return true;
    const file = await readBesideModel(this.path, [decodedPart(uri), uri], this.signal);
    entry.uri = 'data:,';
    if (!file) return false;
    entry.uri = URL.createObjectURL(file);
    this.#addresses.push(entry.uri);
    return true;
  }
}

/**
 * Removes missing textures from materials. It searches all properties, because there are many kinds of
 * textures and extensions add more.
 */
function dropTextures(value: unknown, lost: ReadonlySet<number>): void {
  if (Array.isArray(value)) for (const item of value) dropTextures(item, lost);
  if (!isRecord(value)) return;
  for (const [key, part] of Object.entries(value)) {
    const index = /texture$/i.test(key) && isRecord(part) ? part.index : undefined;
    if (typeof index === 'number' && lost.has(index)) Reflect.deleteProperty(value, key);
    else dropTextures(part, lost);
  }
}
