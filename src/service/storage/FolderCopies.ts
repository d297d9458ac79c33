import { createHash, createHmac, randomBytes, randomUUID, timingSafeEqual } from 'node:crypto';
import { rmSync } from 'node:fs';
import { appendFile, mkdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join, resolve, sep } from 'node:path';
import { invalid, ServiceFailure } from '../failure';
import type { Chat } from './Chats';

const VALID_MS = 60 * 60_000;

/**
 * The folders in which agents work on the users' machines, as the app uploads them: `copies/<project>/folder`
 * and `copies/<project>/chats/<chat>`.
 */
export class FolderCopies {
  readonly #folder: string;
  readonly #unfinished: string;
  readonly #key = randomBytes(32);

  constructor(dataFolder: string) {
    this.#folder = resolve(dataFolder, 'copies');
    this.#unfinished = resolve(dataFolder, 'copies-unfinished');
    // The addresses of an earlier start are void, so nobody will finish these.
    rmSync(this.#unfinished, { recursive: true, force: true });
  }

  /** The end of an address under which the file may be written for an hour, by whoever has it. */
  addressOf({ id, project_id }: Chat, area: string, path: string): string {
    const place = area === 'chat' ? join(project_id, 'chats', id) : join(project_id, 'folder');
    const name = join(place, path);
    if (!name.startsWith(place + sep)) throw invalid(`“${path}” lies in no folder of the chat.`);
    const expires = String(Date.now() + VALID_MS);
    const query = new URLSearchParams({ expires, signature: this.#sign(name, expires) });
    return `${encodeURIComponent(name)}?${query}`;
  }

  checkAddress(name: string, query: URLSearchParams): void {
    const expires = query.get('expires') ?? '';
    const signature = Buffer.from(this.#sign(name, expires));
    const given = Buffer.from(query.get('signature') ?? '');
    const isOurs = given.length === signature.length && timingSafeEqual(given, signature);
    if (!isOurs || Number(expires) < Date.now()) {
      throw new ServiceFailure(403, 'forbidden', 'This address is not valid, or no longer.');
    }
  }

  async write(name: string, bytes: Uint8Array): Promise<void> {
    await this.#finish(name, (whole) => writeFile(whole, bytes));
  }

  /** Keeps a piece of a large file until all are there. */
  async writeBlock(name: string, id: string, bytes: Uint8Array): Promise<void> {
    const block = this.#blockOf(name, id);
    await mkdir(dirname(block), { recursive: true });
    await writeFile(block, bytes);
  }

  async joinBlocks(name: string, ids: readonly string[]): Promise<void> {
    await this.#finish(name, async (whole) => {
      for (const id of ids) await appendFile(whole, await readFile(this.#blockOf(name, id)));
    });
    await rm(dirname(this.#blockOf(name, '')), { recursive: true, force: true });
  }

  /** Of the whole project, or of one chat. */
  async remove(projectId: string, chatId?: string): Promise<void> {
    const chat = chatId === undefined ? [] : ['chats', chatId];
    await rm(join(this.#folder, projectId, ...chat), { recursive: true, force: true });
  }

  async #finish(name: string, write: (file: string) => Promise<void>): Promise<void> {
    const whole = join(this.#unfinished, randomUUID());
    await mkdir(this.#unfinished, { recursive: true });
    await write(whole);
    // What is a folder now may have been a file, and the other way round.
    const file = join(this.#folder, name);
    for (let above = dirname(file); above !== this.#folder; above = dirname(above)) {
      if ((await stat(above).catch(() => null))?.isFile()) await rm(above);
    }
    await rm(file, { recursive: true, force: true });
    await mkdir(dirname(file), { recursive: true });
    await rename(whole, file);
  }

  #blockOf(name: string, id: string): string {
    const file = createHash('sha256').update(name).digest('hex');
    return join(this.#unfinished, file, `block-${Buffer.from(id).toString('hex')}`);
  }

  #sign(name: string, expires: string): string {
    return createHmac('sha256', this.#key).update(`${expires} ${name}`).digest('hex');
  }
}
