import { randomUUID } from 'node:crypto';
import { isDeepStrictEqual } from 'node:util';
import type { LiveState } from '../../../shared/cad/live';
import { isNewerRevision } from '../../../shared/cad/revision';
import { Owner } from '../../../shared/lifecycle';
import { createTaskQueue } from '../../taskQueue';
import type { AgentWork } from '../AgentWork';
import type { NotHeld } from '../DocumentHolders';
import { sameDocument } from '../documents';
import type { HolderOf, OpenDocuments, RunningProgram } from '../OpenDocuments';
import { EventServer } from './EventServer';
import type { DocumentLink } from './LiveLinks';
import { PortPresence } from './PortPresence';

const CHECK_MS = 3000;
const SUBSCRIBE_AGAIN_MS = 30_000;

/**
 * Follows one document in the program that has it open, for all pages that show it. The link looks for this
 * program at regular intervals, and at once when the status or port of the document has changed.
 */
export abstract class ProgramLink<Program extends RunningProgram, State extends Omit<LiveState, 'path'>>
  implements DocumentLink
{
  protected readonly owner: Owner;
  /**
   * Secret path for events. Any program on this machine can post to the port, but only the CAD program
   * receives this path.
   */
  protected readonly eventPath = `/dolva/event/${randomUUID()}`;
  readonly #server = new EventServer(this.eventPath, (event) => {
    if (!this.owner.ended) this.receive(event);
  });
  readonly #inTurn = createTaskQueue();
  readonly #presence = new PortPresence(() => void this.reconcile());
  #timer: NodeJS.Timeout | undefined;
  #reconciledAt = 0;
  /**
   * Whether the first state is known. It is returned to the page that began to watch and must not be pushed
   * as well: viewers reload a document whose state changes to live.
   */
  #isStateKnown = false;
  #state: State;

  constructor(
    readonly file: string,
    private readonly agentWork: AgentWork,
    private readonly documents: OpenDocuments<Program>,
    first: State,
  ) {
    this.owner = new Owner(`link to ${file}`);
    this.#state = first;
  }

  get state(): State {
    return this.#state;
  }

  protected get eventPort(): number {
    return this.#server.port;
  }

  /** Rejects if no port is available for events. */
  async start(): Promise<void> {
    const { owner, documents, agentWork } = this;
    await this.#server.start();
    owner.own(() => this.#server.stop());
    if (owner.ended) return;
    owner.own(() => clearTimeout(this.#timer));
    owner.own(() => this.#presence.follow(null));
    owner.own(
      documents.changed.on((path) => {
        if (sameDocument(path, this.file)) void this.reconcile();
      }),
    );
    owner.own(
      documents.locks.long.on((port, waitsFor) => {
        if (port === this.#state.port) this.publish({ waitsFor } as Partial<State>);
      }),
    );
    owner.own(agentWork.follow(this.file, (agentBusy) => this.publish({ agentBusy } as Partial<State>)));
    await agentWork.check();
  }

  async stop(): Promise<void> {
    if (this.owner.ended) return;
    this.owner.end();
    await this.unsubscribe();
  }

  /** Finds the program that has the document open and subscribes to its events. */
  reconcile(): Promise<void> {
    return this.#inTurn(async () => {
      if (this.owner.ended) return;
      try {
        const held = await this.documents.find(this.file);
        if (this.owner.ended) return;
        if (held.status === 'open') await this.join(held.holder);
        else this.leave(held);
      } catch (error) {
        console.warn('[cad] a live link could not be updated:', error);
        this.leave({ status: 'closed', isProgramRunning: false });
      }
      this.#isStateKnown = true;
      this.#reconciledAt = Date.now();
      this.scheduleCheck();
    });
  }

  protected scheduleCheck(): void {
    clearTimeout(this.#timer);
    if (this.owner.ended) return;
    this.#timer = setTimeout(() => void this.#check(), CHECK_MS).unref();
  }

  async #check(): Promise<void> {
    const isDue = this.#state.state !== 'live' || Date.now() - this.#reconciledAt >= SUBSCRIBE_AGAIN_MS;
    if (isDue || (await this.#hasMissedChanges())) await this.reconcile();
    else this.scheduleCheck();
  }

  /**
   * Whether the program has sent events that never arrived. If the program can't report its state at the
   * moment, the next check asks again.
   */
  async #hasMissedChanges(): Promise<boolean> {
    const { port } = this.#state;
    const report = port === null ? null : await this.documents.at(this.file, port);
    if (report?.status !== 'open') return report?.status === 'closed';
    return this.isNewer(report.holder);
  }

  /** Whether the program reports a newer state of the document than its events did. */
  protected isNewer({ document }: HolderOf<Program>): boolean {
    return isNewerRevision(this.#state.revision, document.revision);
  }

  protected setState(changes: Partial<State>): void {
    this.#state = { ...this.#state, ...changes };
    const { state, port } = this.#state;
    this.#presence.follow(state === 'live' && !this.owner.ended ? port : null);
  }

  /** Updates the state, and pushes it to the pages only if it has changed: most checks find no change. */
  protected publish(changes: Partial<State>): void {
    const before = this.#state;
    this.setState(changes);
    if (this.#isStateKnown && !isDeepStrictEqual(before, this.#state)) this.push(this.#state);
  }

  /**
   * Subscribes to the program's events. Called at each check, because programs drop subscriptions after a
   * while. A new subscription replaces the old one.
   */
  protected abstract join(holder: HolderOf<Program>): Promise<void>;
  protected abstract leave(held: NotHeld): void;
  protected abstract unsubscribe(): Promise<void>;
  protected abstract receive(event: unknown): void;
  protected abstract push(state: State): void;
}
