import { randomUUID } from 'node:crypto';
import { isDeepStrictEqual } from 'node:util';
import type { LiveState } from '../../shared/cad/live';
import { isNewerRevision } from '../../shared/cad/revision';
import { Owner } from '../../shared/lifecycle';
import { createTaskQueue } from '../taskQueue';
import type { AgentWork } from './AgentWork';
import type { NotHeld } from './DocumentHolders';
import { sameDocument } from './documents';
import { EventServer } from './EventServer';
import type { DocumentLink } from './LiveLinks';
import type { HolderOf, OpenDocuments, RunningProgram } from './OpenDocuments';
import { PortPresence } from './PortPresence';

const CHECK_MS = 3000;
const SUBSCRIBE_AGAIN_MS = 30_000;

/**
 * Follows one document in the program that has it open, for all pages that show it. It looks for the program again
 * and again, and at once when anybody finds the document otherwise than it was known.
 */
export abstract class ProgramLink<Program extends RunningProgram, State extends Omit<LiveState, 'path'>>
  implements DocumentLink
{
  protected readonly owner: Owner;
  /** Anybody on this machine can post to a port, but only the program is told this address. */
  protected readonly eventPath = `/dolva/event/${randomUUID()}`;
  readonly #server = new EventServer(this.eventPath, (event) => {
    if (!this.owner.ended) this.take(event);
  });
  readonly #looks = createTaskQueue();
  readonly #presence = new PortPresence(() => void this.reconcile());
  #timer: NodeJS.Timeout | undefined;
  #reconciledAt = 0;
  /**
   * The first state is the answer to whoever began to watch. Pushed as well it would pass for news, and viewers
   * reload a document that goes live.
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

  /** Throws when there is no port to listen on. */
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
        if (port === this.#state.port) this.tell({ waitsFor } as Partial<State>);
      }),
    );
    owner.own(agentWork.follow(this.file, (agentBusy) => this.tell({ agentBusy } as Partial<State>)));
    await agentWork.look();
  }

  async stop(): Promise<void> {
    if (this.owner.ended) return;
    this.owner.end();
    await this.unsubscribe();
  }

  /** Finds the program that has the document, and has it report what happens there. */
  reconcile(): Promise<void> {
    return this.#looks(async () => {
      if (this.owner.ended) return;
      try {
        const held = await this.documents.find(this.file);
        if (this.owner.ended) return;
        if (held.status === 'open') await this.join(held.holder);
        else this.leave(held);
      } catch (error) {
        console.warn('[cad] live link', error);
        this.leave({ status: 'closed', isProgramRunning: false });
      }
      this.#isStateKnown = true;
      this.#reconciledAt = Date.now();
      this.armLook();
    });
  }

  protected armLook(): void {
    clearTimeout(this.#timer);
    if (this.owner.ended) return;
    this.#timer = setTimeout(() => void this.#check(), CHECK_MS).unref();
  }

  async #check(): Promise<void> {
    const isDue = this.#state.state !== 'live' || Date.now() - this.#reconciledAt >= SUBSCRIBE_AGAIN_MS;
    if (isDue || (await this.#hasMissedNews())) await this.reconcile();
    else this.armLook();
  }

  /** What a program reports may get lost on its way. One that can't say at the moment is asked again. */
  async #hasMissedNews(): Promise<boolean> {
    const { port } = this.#state;
    const there = port === null ? null : await this.documents.at(this.file, port);
    if (there?.status !== 'open') return there?.status === 'closed';
    return this.isNews(there.holder);
  }

  /** Whether the program reports a state of the document that it hasn't told of. */
  protected isNews({ document }: HolderOf<Program>): boolean {
    return isNewerRevision(this.#state.revision, document.revision);
  }

  protected note(news: Partial<State>): void {
    this.#state = { ...this.#state, ...news };
    const { state, port } = this.#state;
    this.#presence.follow(state === 'live' && !this.owner.ended ? port : null);
  }

  /** Only what is new, since most looks find everything as it was. */
  protected tell(news: Partial<State>): void {
    const before = this.#state;
    this.note(news);
    if (this.#isStateKnown && !isDeepStrictEqual(before, this.#state)) this.push(this.#state);
  }

  /** Programs forget a listener in the end, so each look subscribes anew; the new one takes the old one's place. */
  protected abstract join(holder: HolderOf<Program>): Promise<void>;
  protected abstract leave(held: NotHeld): void;
  protected abstract unsubscribe(): Promise<void>;
  protected abstract take(event: unknown): void;
  protected abstract push(state: State): void;
}
