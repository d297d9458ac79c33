import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../../shared/isRecord';
import { textOr } from '../../../shared/read';
import { createTaskQueue } from '../../taskQueue';
import { withRevitLock } from '../bridge';
import { writeFileAtomic } from '../cache';
import type { RevitBridge } from '../parts';

const CLOSE_MS = 60_000;

interface UnseenModel {
  readonly port: number;
  /** Of the Revit: another one on the port knows nothing of it. */
  readonly session: string | null;
  readonly serial: number | string;
}

/**
 * The models that Revit has open unseen for their index. They are written down, since after a crash of the app nobody
 * else could close them.
 */
export class UnseenModels {
  readonly #file: string;
  readonly #inTurn = createTaskQueue();
  #open: readonly UnseenModel[] = [];

  constructor(
    home: string,
    private readonly bridge: Pick<RevitBridge, 'listRevitInstances' | 'revitPost'>,
  ) {
    this.#file = join(home, 'Dolva', 'revit-unseen.json');
  }

  add(model: UnseenModel): Promise<void> {
    return this.#keep([...this.#open, model]);
  }

  async close(model: Pick<UnseenModel, 'port' | 'serial'>): Promise<void> {
    await this.#close(model);
    await this.#keep(this.#open.filter(({ port, serial }) => port !== model.port || serial !== model.serial));
  }

  /** Those of an earlier start of the app. */
  async closeLeft(): Promise<void> {
    const left = modelsIn(await readFile(this.#file, 'utf8').catch(() => ''));
    if (left.length === 0) return;
    const running = await this.bridge.listRevitInstances();
    for (const model of left) {
      const isThere = running.some(({ port, session }) => port === model.port && session === model.session);
      if (isThere) await this.#close(model).catch((error) => console.warn('[revit] model left open', error));
    }
    await this.#keep(this.#open);
  }

  async #close({ port, serial }: Pick<UnseenModel, 'port' | 'serial'>): Promise<void> {
    const body = { document: { serial }, serial };
    await withRevitLock(port, () => this.bridge.revitPost(port, 'index/close', body, CLOSE_MS));
  }

  #keep(models: readonly UnseenModel[]): Promise<void> {
    this.#open = models;
    return this.#inTurn(() =>
      this.#open.length === 0
        ? rm(this.#file, { force: true })
        : writeFileAtomic(this.#file, JSON.stringify(this.#open)),
    ).catch((error: unknown) => console.warn('[revit] unseen models not written down', error));
  }
}

function modelsIn(text: string): readonly UnseenModel[] {
  try {
    const models: unknown = JSON.parse(text);
    return Array.isArray(models)
      ? models
          .filter(isRecord)
          .flatMap(({ port, session, serial }) =>
            typeof port === 'number' && (typeof serial === 'number' || typeof serial === 'string')
              ? [{ port, serial, session: textOr(session, null) }]
              : [],
          )
      : [];
  } catch {
    return [];
  }
}
