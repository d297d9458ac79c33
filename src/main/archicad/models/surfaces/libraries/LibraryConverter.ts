import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { RunProcess } from '../../../../os/process';

const UNPACK_MS = 180_000;
const PART_MS = 60_000;

/** Runs Archicad's own program for unpacking library containers and parts. */
export class LibraryConverter {
  constructor(
    private readonly program: string,
    private readonly runProcess: RunProcess,
  ) {}

  /** Unpacks a container and passes the folder with its files to `work`. The folder is deleted afterwards. */
  async unpacked<Result>(
    container: string,
    purpose: string,
    work: (library: string) => Promise<Result>,
  ): Promise<Result> {
    const folder = await mkdtemp(join(tmpdir(), `dolva-${purpose}-`));
    try {
      await this.#unpack(container, folder);
      return await work(join(folder, 'library'));
    } finally {
      // A virus scanner may still have a file open. The system deletes such folders eventually.
      await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});
    }
  }

  async #unpack(container: string, folder: string): Promise<void> {
    const library = join(folder, 'library');
    if (!/\.libpack$/i.test(container)) return this.#run(UNPACK_MS, 'extractcontainer', container, library);
    const files = join(folder, 'package');
    await this.#run(UNPACK_MS, 'extractpackage', container, files);
    for (const name of await readdir(files)) {
      if (/\.lcf$/i.test(name)) await this.#run(UNPACK_MS, 'extractcontainer', join(files, name), library);
    }
    await rm(files, { recursive: true, force: true });
  }

  /** Extracts a library part to a folder: its description to `part.xml`, and its own images to `img`. */
  async extractPart(part: string, folder: string): Promise<void> {
    await rm(folder, { recursive: true, force: true });
    const pictures = join(folder, 'img');
    const description = join(folder, 'part.xml');
    await mkdir(pictures, { recursive: true });
    await this.#run(PART_MS, 'libpart2xml', '-img', pictures, part, description);
    if (!existsSync(description)) throw failure('libpart2xml', 0);
  }

  async #run(timeoutMs: number, verb: string, ...args: readonly string[]): Promise<void> {
    const { exit_code } = await this.runProcess({ file: this.program, args: [verb, ...args], timeoutMs });
    if (exit_code !== 0) throw failure(verb, exit_code);
  }
}

const failure = (verb: string, code: number) => new Error(`LP_XMLConverter ${verb} exited with code ${code}`);
