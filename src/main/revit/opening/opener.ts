import { basename } from 'node:path';
import type { PrepareResult } from '../../../shared/records/models';
import { holderAmong } from '../../cad/OpenDocuments';
import { pause } from '../../cad/pause';
import type { PrepareProgressListener } from '../../cad/prepareRequest';
import { checkCancelled, OpeningFailed, type OpeningRequest, SharedOpenings } from '../../cad/SharedOpenings';
import { type RevitBridge, type RevitHolder, type RevitInstance, withRevitLock } from '../bridge';
import type { RevitFacts } from '../facts';
import { isRevitRunning, startRevit } from './installs';

const POLL_MS = 3000;
const BUSY_LIMIT_MS = 180_000;
const OPENING_LIMIT_MS = 240_000;
/**
 * Time in ms that a running Revit gets until its bridge responds. A Revit that was just started gets twice as
 * long.
 */
const BRIDGE_GRACE_MS = 45_000;
/**
 * Time in ms after which a new Revit without the document is asked to open it. A dialog may have stopped it
 * from opening.
 */
const ASK_AGAIN_MS = 60_000;

const NO_BRIDGE =
  'The Dolva bridge is not loaded in this Revit. Enable the Revit plugin in Settings → Plugins, then restart Revit.';
const PLUGIN_OFF =
  'Revit models open through the Dolva bridge inside Revit. Enable the Revit plugin in Settings → Plugins (Windows only), then open the file again.';

type Instances = readonly RevitInstance[];
interface Bridge extends Pick<RevitBridge, 'listRevitInstances' | 'revitPost' | 'revitPluginOn'> {
  readonly documents: Pick<RevitBridge['documents'], 'find'>;
}

export type RevitOpenResult =
  (RevitHolder & { readonly ok: true }) | { readonly ok: false; readonly result: PrepareResult };

/** Opens documents in a running Revit, and reports progress while it waits. */
export interface RevitOpener {
  openRevitDocument(
    path: string,
    progress: PrepareProgressListener,
    signal?: AbortSignal,
  ): Promise<RevitOpenResult>;
  cancelRevitOpen(path: string): void;
  /**
   * Starts the Revit that matches the file, by default with the file. Returns null, or the reason why that
   * failed.
   */
  startRevit(path: string, withFile?: boolean): Promise<string | null>;
}

export function createRevitOpener(facts: RevitFacts, bridge: Bridge, start = startRevit): RevitOpener {
  const startWith = (path: string, withFile?: boolean) => start(facts, path, withFile);
  const openings = new SharedOpenings('revit', async (request) => {
    const holder = await new DocumentOpening(facts, bridge, startWith, request).open();
    return { ok: true, ...holder } as const;
  });
  return {
    openRevitDocument: (path, progress, signal) => openings.join(path, progress, signal),
    cancelRevitOpen: (path) => openings.cancel(path),
    startRevit: startWith,
  };
}

const secondsSince = (time: number) => Math.round((Date.now() - time) / 1000);

/** Opens one document: in the Revit that already has it open, in another running one, or in a new one. */
class DocumentOpening {
  readonly #path: string;
  readonly #name: string;

  constructor(
    private readonly facts: RevitFacts,
    private readonly bridge: Bridge,
    private readonly start: RevitOpener['startRevit'],
    private readonly request: OpeningRequest,
  ) {
    this.#path = request.path;
    this.#name = basename(request.path);
  }

  async open(): Promise<RevitHolder> {
    const { progress, failAgain } = this.request;
    progress('Looking for Revit…');
    const held = await this.bridge.documents.find(this.#path);
    if (held.status === 'open' && !held.holder.instance.busy) return held.holder;
    const instances = await this.bridge.listRevitInstances();
    checkCancelled(this.request);
    failAgain();
    return (
      (await this.#openInRespondingRevit(instances)) ??
      (await this.#openWhenBridgeResponds()) ??
      (await this.#startAndOpen())
    );
  }

  /**
   * Waits until a responding Revit can open the document. Returns null if no Revit responds, or none does any
   * longer.
   */
  async #openInRespondingRevit(first: Instances): Promise<RevitHolder | null> {
    const began = Date.now();
    let instances = first;
    for (;;) {
      const holder = holderAmong(instances, this.#path);
      if (holder && !holder.instance.busy) return holder;
      const busy = holder ? [holder.instance] : instances;
      if (busy.length === 0) return null;
      if (busy.some((instance) => !instance.busy)) return this.#openIn(instances);
      const reason = busy.find(({ busyReason }) => busyReason)?.busyReason ?? 'Revit is busy';
      if (Date.now() - began >= BUSY_LIMIT_MS) {
        throw new OpeningFailed('busy', `${reason}. Deal with it in Revit, then retry.`);
      }
      this.request.progress(`${reason}; waiting… ${secondsSince(began)} s`);
      instances = await this.#checkAgain();
    }
  }

  async #openIn(instances: Instances): Promise<RevitHolder> {
    const idle = instances.filter(({ busy }) => !busy);
    const chosen = idle.find(({ documents }) => documents.length === 0) ?? idle[0];
    if (!chosen) throw new OpeningFailed('busy', 'Every Revit is busy. Try again when it answers.');
    this.request.progress(`Opening ${this.#name} in Revit…`);
    try {
      await withRevitLock(chosen.port, async () => {
        // Waiting for the lock may have taken as long as an edit.
        checkCancelled(this.request);
        await this.#ask(chosen);
      });
    } catch (error) {
      checkCancelled(this.request);
      const reason = error instanceof Error ? error.message : String(error);
      throw new OpeningFailed('document_not_open', `Revit could not open ${this.#name}: ${reason}`);
    }
    checkCancelled(this.request);
    const held = await this.bridge.documents.find(this.#path);
    if (held.status === 'open') return held.holder;
    throw new OpeningFailed(
      'document_not_open',
      `Revit opened ${this.#name} but its bridge does not list it yet. Retry in a moment.`,
    );
  }

  /** Waits for the bridge of a running Revit. Returns null if no Revit is running. */
  async #openWhenBridgeResponds(): Promise<RevitHolder | null> {
    const began = Date.now();
    while (await isRevitRunning(this.facts)) {
      if (Date.now() - began >= BRIDGE_GRACE_MS) throw new OpeningFailed('app_missing', NO_BRIDGE);
      this.request.progress(`Revit is running; waiting for its Dolva bridge… ${secondsSince(began)} s`);
      const holder = await this.#openInRespondingRevit(await this.#checkAgain());
      if (holder) return holder;
    }
    return null;
  }

  async #startAndOpen(): Promise<RevitHolder> {
    const { progress, forgetFailure } = this.request;
    checkCancelled(this.request);
    if (!this.bridge.revitPluginOn()) throw new OpeningFailed('app_missing', PLUGIN_OFF);
    progress(`Starting Revit with ${this.#name}…`);
    const problem = await this.start(this.#path);
    if (problem) throw new OpeningFailed('failed', `Could not start Revit for ${this.#name}: ${problem}`);
    forgetFailure();

    const began = Date.now();
    let answeredAt: number | null = null;
    let isAsked = false;
    while (Date.now() - began < OPENING_LIMIT_MS) {
      const instances = await this.#checkAgain();
      const holder = holderAmong(instances, this.#path);
      if (holder) return holder;
      if (instances.length > 0) answeredAt ??= Date.now();
      else await this.#checkStart(Date.now() - began, answeredAt !== null);
      const idle = instances.find(({ busy }) => !busy);
      if (idle && !isAsked && answeredAt !== null && Date.now() - answeredAt > ASK_AGAIN_MS) {
        isAsked = true;
        // The result shows in the next checks, which also update the progress message.
        this.#ask(idle).catch(() => {});
      }
      const awaited = answeredAt === null ? 'start' : `open ${this.#name}`;
      progress(`Waiting for Revit to ${awaited}… ${secondsSince(began)} s`);
    }
    throw new OpeningFailed(
      'document_not_open',
      `Revit did not finish opening ${this.#name} within ${OPENING_LIMIT_MS / 60_000} minutes. It may be waiting for an answer in a dialog: deal with it in Revit, then retry.`,
    );
  }

  /**
   * Throws if a new Revit has ended, or never responded in time. A Revit that has responded before may just
   * be busy.
   */
  async #checkStart(sinceMs: number, hasAnswered: boolean): Promise<void> {
    if (sinceMs < BRIDGE_GRACE_MS) return;
    if (!(await isRevitRunning(this.facts))) {
      throw new OpeningFailed('failed', `Revit closed before it opened ${this.#name}.`);
    }
    if (!hasAnswered && sinceMs >= 2 * BRIDGE_GRACE_MS) throw new OpeningFailed('app_missing', NO_BRIDGE);
  }

  #ask({ port }: RevitInstance): Promise<unknown> {
    return this.bridge.revitPost(port, 'open', { path: this.#path }, OPENING_LIMIT_MS);
  }

  async #checkAgain(): Promise<Instances> {
    await pause(POLL_MS, this.request.signal);
    checkCancelled(this.request);
    return this.bridge.listRevitInstances();
  }
}
