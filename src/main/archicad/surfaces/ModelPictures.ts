import { stat } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { copyWhole } from './copyWhole';
import { sha1 } from './libraries/libraries';

const FOLDER = 'textures';

/** The pictures beside one model. */
export class ModelPictures {
  /** Where each file came from, in lower case as some disks don't tell them apart. */
  readonly #sources = new Map<string, string>();

  constructor(private readonly model: string) {}

  /** Copies a picture there, unless it is there already. Answers its path from the model's folder. */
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

/** Libraries are large, and a model is prepared often. */
async function isCopy(path: string, source: string): Promise<boolean> {
  const [copy, original] = await Promise.all([stat(path).catch(() => null), stat(source)]);
  return copy !== null && copy.size === original.size && copy.mtimeMs >= original.mtimeMs;
}
