import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { parsedJson } from '../../../shared/parsedJson';
import { numberOr, recordsOf, textOr } from '../../../shared/read';
import { isAnswerLost } from '../../cad/bridgeRequest';
import { sameDocument } from '../../cad/documents';
import { createTaskQueue } from '../../taskQueue';
import { withRevitLock } from '../bridge';
import { writeFileAtomic } from '../cache';
import type { RevitBridge, RevitInstance } from '../parts';

const CLOSE_MS = 60_000;
/** Time in ms after which Revit has opened a model or given up. */
const OPENED_MS = 30 * 60_000;

interface UnseenModel {
  readonly port: number;
  /** That of the Revit. Another one on the port knows nothing of the model. */
  readonly session: string | null;
  readonly path: string;
  /** Null while Revit opens the model. */
  readonly serial: number | string | null;
  /** Time at which Revit was asked to open the model, in ms. */
  readonly since: number;
}

/**
 * The models that Revit has open unseen for their index. They are written down before Revit opens them, since after a
 * crash of the app no person could close them.
 */
export class UnseenModels {
  readonly #file: string;
  readonly #inTurn = createTaskQueue();
  #open: readonly UnseenModel[] = [];
  readonly #closings = createTaskQueue();
  /**
   * Models that nobody reads any more and that could not be closed yet, also by an earlier start of the app. Null until
   * they have been read from the file.
   */
  #left: readonly UnseenModel[] | null = null;

  constructor(
    home: string,
    private readonly bridge: Pick<RevitBridge, 'listRevitInstances' | 'revitPost'>,
  ) {
    this.#file = join(home, 'Dolva', 'revit-unseen.json');
  }

  /**
   * Has Revit open a model unseen. Returns its serial, or null if a person has the model open. `open` returns what Revit
   * answers.
   */
  async open(
    model: Omit<UnseenModel, 'serial' | 'since'>,
    open: () => Promise<Readonly<Record<string, unknown>>>,
  ): Promise<number | string | null> {
    const opening = { ...model, serial: null, since: Date.now() };
    await this.#keep([...this.#open, opening]);
    const without = () => this.#open.filter((other) => other !== opening);
    try {
      const { background, serial } = await open();
      const isNamed = typeof serial === 'number' || typeof serial === 'string';
      const isUnseen = background === true && isNamed;
      await this.#keep(isUnseen ? [...without(), { ...opening, serial }] : without());
      return isUnseen ? serial : null;
    } catch (error) {
      // Revit may still be opening it.
      if (isAnswerLost(error)) this.#left = [...(this.#left ?? []), opening];
      await this.#keep(without());
      throw error;
    }
  }

  async close({ port, serial }: Pick<UnseenModel, 'port' | 'serial'>): Promise<void> {
    const model = this.#open.find((other) => other.port === port && other.serial === serial);
    if (!model) return;
    try {
      await this.#close(port, serial);
    } catch (error) {
      this.#left = [...(this.#left ?? []), model];
      throw error;
    } finally {
      await this.#keep(this.#open.filter((other) => other !== model));
    }
  }

  /** Closes what could not be closed before, as far as Revit takes requests now. Has to be called before `open`. */
  closeLeft(): Promise<void> {
    return this.#closings(async () => {
      this.#left ??= modelsIn(await readFile(this.#file, 'utf8').catch(() => ''));
      if (this.#left.length === 0) return;
      const running = await this.bridge.listRevitInstances();
      const closed = new Set<UnseenModel>();
      for (const model of this.#left) if (await this.#isClosed(model, running)) closed.add(model);
      this.#left = this.#left.filter((model) => !closed.has(model));
      await this.#keep(this.#open);
    });
  }

  async #isClosed(model: UnseenModel, running: readonly RevitInstance[]): Promise<boolean> {
    const revit = running.find(({ port }) => port === model.port);
    // Revit may have hung for a moment, so only another Revit in its place is a proof that it has ended.
    if (!revit) return false;
    if (revit.session !== model.session) return true;
    const listed = revit.documents.find(({ path }) => sameDocument(path, model.path));
    // A person has opened the model meanwhile, and works in it.
    if (listed?.active) return true;
    const serial = model.serial ?? listed?.serial ?? null;
    if (serial === null) return Date.now() - model.since > OPENED_MS;
    return this.#close(model.port, serial).then(
      () => true,
      (error: unknown) => {
        console.warn('[revit] a model that was opened for its index stays open for now:', error);
        return false;
      },
    );
  }

  /** Revit keeps open what a person has opened meanwhile. */
  async #close(port: number, serial: UnseenModel['serial']): Promise<void> {
    const body = { document: { serial }, serial };
    await withRevitLock(port, () => this.bridge.revitPost(port, 'index/close', body, CLOSE_MS));
  }

  #keep(open: readonly UnseenModel[]): Promise<void> {
    this.#open = open;
    return this.#inTurn(async () => {
      const models = [...(this.#left ?? []), ...this.#open];
      if (models.length === 0) await rm(this.#file, { force: true });
      else await writeFileAtomic(this.#file, JSON.stringify(models));
    }).catch((error: unknown) => console.warn('[revit] unseen models not written down', error));
  }
}

function modelsIn(text: string): readonly UnseenModel[] {
  return recordsOf(parsedJson(text)).flatMap(({ port, session, path, serial, since }) => {
    if (typeof port !== 'number') return [];
    const isNamed = typeof serial === 'number' || typeof serial === 'string';
    return [
      {
        port,
        session: textOr(session, null),
        path: textOr(path, ''),
        serial: isNamed ? serial : null,
        since: numberOr(since, 0),
      },
    ];
  });
}
