import { stat } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { copyWhole } from './copyWhole';
import { sha1 } from './libraries/libraries';

const FOLDER = 'textures';

/** Manages the image files in the folder of one model. */
export class ModelPictures {
  /** Source of each file, keyed by its name in lower case, because some file systems ignore case. */
  readonly #sources = new Map<string, string>();

  constructor(private readonly model: string) {}

  /**
   * Copies an image unless an up-to-date copy exists. Returns its path relative to the model's folder, or
   * null if that failed.
   */
  async add(source: string, name: string): Promise<string | null> {
    const { name: title, ext } = parse(name);
    const isTaken = (this.#sources.get(name.toLowerCase()) ?? source) !== source;
    const file = isTaken ? `${title} ${sha1(source).slice(0, 8)}${ext}` : name;
    const path = join(this.model, FOLDER, file);
    try {
      if (!this.#sources.has(file.toLowerCase()) && !(await isCopy(path, source))) {
        await copyWhole(source, path);
      }
    } catch (error) {
      console.warn('[archicad] could not copy', source, error);
      return null;
    }
    this.#sources.set(file.toLowerCase(), source);
    return `${FOLDER}/${file}`;
  }
}

/**
 * Whether an up-to-date copy exists. Models are prepared often, and copying large libraries every time would
 * take too long.
 */
async function isCopy(path: string, source: string): Promise<boolean> {
  const [copy, original] = await Promise.all([stat(path).catch(() => null), stat(source)]);
  return copy !== null && copy.size === original.size && copy.mtimeMs >= original.mtimeMs;
}
