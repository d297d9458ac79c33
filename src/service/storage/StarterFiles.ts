import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { sha256Of } from '../../node/sha256';
import type { TemplateIndex } from '../../shared/protocol/rest';
import { missing } from '../failure';

interface StarterFile {
  readonly name: string;
  readonly ext: string;
  readonly version?: number;
}

/**
 * Provides the files with which new projects begin. Only the CAD programs can create them, so whoever runs
 * the service puts them into its folder: `empty.rvt`, or `empty-28.pln` for a certain version of the program.
 */
export class StarterFiles {
  readonly #folder: string;

  constructor(dataFolder: string) {
    this.#folder = join(dataFolder, 'project-templates');
  }

  async index(): Promise<TemplateIndex> {
    const items = await Promise.all(
      (await this.#files()).map(async ({ name, ...about }) => {
        const bytes = await this.#read(name);
        return { ...about, size: bytes.length, sha256: sha256Of(bytes) };
      }),
    );
    return {
      items: items.filter(({ version }) => version === undefined),
      versioned: items.flatMap(({ version, ...item }) => (version === undefined ? [] : { ...item, version })),
    };
  }

  async content(ext: string, version: number | undefined): Promise<Buffer> {
    const file = (await this.#files()).find((each) => each.ext === ext && each.version === version);
    if (!file) throw missing('project template');
    return this.#read(file.name);
  }

  #read(name: string): Promise<Buffer> {
    return readFile(join(this.#folder, name));
  }

  async #files(): Promise<readonly StarterFile[]> {
    const names = await readdir(this.#folder).catch(() => []);
    return names.flatMap((name) => {
      const [, version, ext] = /^empty(?:-(\d+))?\.(\w+)$/.exec(name) ?? [];
      if (ext === undefined) return [];
      return { name, ext: ext.toLowerCase(), ...(version !== undefined && { version: Number(version) }) };
    });
  }
}
