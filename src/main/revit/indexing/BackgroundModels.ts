import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { parsedJson } from '../../../shared/parsedJson';
import { numberOr, recordsOf, textOr } from '../../../shared/read';
import { sameDocument } from '../../cad/documents';
import { isAnswerLost } from '../../cad/requests/bridgeRequest';
import { createTaskQueue } from '../../taskQueue';
import { type RevitBridge, type RevitInstance, withRevitLock } from '../bridge';
import { writeFileAtomic } from '../cache';

const CLOSE_MS = 60_000;
/** Time in ms after which Revit has either opened a model or given up. */
const OPENED_MS = 30 * 60_000;

interface BackgroundModel {
  readonly port: number;
  /**
   * Session of the Revit that opened the model. Another Revit on the same port knows nothing of the model.
   */
  readonly session: string | null;
  readonly path: string;
  /** Null while Revit is opening the model. */
  readonly serial: number | string | null;
  /** Time at which Revit was asked to open the model, in ms. */
  readonly since: number;
}

/**
 * Tracks the models that Revit has open in the background for their index. They are written to a file before
 * Revit opens them, because the user can't close them after a crash of the app.
 */
export class BackgroundModels {
  readonly #file: string;
  readonly #writes = createTaskQueue();
  #open: readonly BackgroundModel[] = [];
  readonly #closings = createTaskQueue();
  /**
   * Models that are no longer read but couldn't be closed yet, including those of earlier runs of the app.
   * Null until the file has been read.
   */
  #left: readonly BackgroundModel[] | null = null;

  constructor(
    home: string,
    private readonly bridge: Pick<RevitBridge, 'listRevitInstances' | 'revitPost'>,
  ) {
    this.#file = join(home, 'Dolva', 'revit-unseen.json');
  }

  /**
   * Opens a model in the background. Returns its serial, or null if the user has the model open. `open`
   * returns the response of Revit.
   */
  async open(
    model: Omit<BackgroundModel, 'serial' | 'since'>,
    open: () => Promise<Readonly<Record<string, unknown>>>,
  ): Promise<number | string | null> {
    const opening = { ...model, serial: null, since: Date.now() };
    await this.#save([...this.#open, opening]);
    const without = () => this.#open.filter((other) => other !== opening);
    try {
      const { background, serial } = await open();
      const isNamed = typeof serial === 'number' || typeof serial === 'string';
      const isInBackground = background === true && isNamed;
      await this.#save(isInBackground ? [...without(), { ...opening, serial }] : without());
      return isInBackground ? serial : null;
    } catch (error) {
      // Without a response, Revit may still be opening the model.
      if (isAnswerLost(error)) this.#left = [...(this.#left ?? []), opening];
      await this.#save(without());
      throw error;
    }
  }

  async close({ port, serial }: Pick<BackgroundModel, 'port' | 'serial'>): Promise<void> {
    const model = this.#open.find((other) => other.port === port && other.serial === serial);
    if (!model) return;
    try {
      await this.#close(port, serial);
    } catch (error) {
      this.#left = [...(this.#left ?? []), model];
      throw error;
    } finally {
      await this.#save(this.#open.filter((other) => other !== model));
    }
  }

  /**
   * Closes models that couldn't be closed before, if Revit accepts requests now. Must be called before
   * `open`.
   */
  closeLeft(): Promise<void> {
    return this.#closings(async () => {
      this.#left ??= modelsIn(await readFile(this.#file, 'utf8').catch(() => ''));
      if (this.#left.length === 0) return;
      const running = await this.bridge.listRevitInstances();
      const closed = new Set<BackgroundModel>();
      for (const model of this.#left) if (await this.#isClosed(model, running)) closed.add(model);
      this.#left = this.#left.filter((model) => !closed.has(model));
      await this.#save(this.#open);
    });
  }

  async #isClosed(model: BackgroundModel, running: readonly RevitInstance[]): Promise<boolean> {
    const revit = running.find(({ port }) => port === model.port);
    // Revit may only have stopped responding for a moment. It has certainly ended once another Revit uses its
    // port.
    if (!revit) return false;
    if (revit.session !== model.session) return true;
    const listed = revit.documents.find(({ path }) => sameDocument(path, model.path));
    // The user has opened the model meanwhile and is working in it.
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

  /** Asks Revit to close a model. Revit keeps it open if the user has opened it meanwhile. */
  async #close(port: number, serial: BackgroundModel['serial']): Promise<void> {
    const body = { document: { serial }, serial };
    await withRevitLock(port, () => this.bridge.revitPost(port, 'index/close', body, CLOSE_MS));
  }

  #save(open: readonly BackgroundModel[]): Promise<void> {
    this.#open = open;
    return this.#writes(async () => {
      const models = [...(this.#left ?? []), ...this.#open];
      if (models.length === 0) await rm(this.#file, { force: true });
      else await writeFileAtomic(this.#file, JSON.stringify(models));
    }).catch((error: unknown) => console.warn('[revit] background models not saved', error));
  }
}

function modelsIn(text: string): readonly BackgroundModel[] {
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
