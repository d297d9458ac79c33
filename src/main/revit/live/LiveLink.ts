import type { RevitEvent, RevitLiveState } from '../../../shared/cad/revit/link';
import { Owner } from '../../../shared/lifecycle';
import { sameDocument } from '../../cad/documents';
import { EventServer } from '../../cad/EventServer';
import { createTaskQueue } from '../../taskQueue';
import { revitRequest } from '../bridge';
import type { RevitBridge, RevitFacts, RevitHolder, RevitJournalFields, RevitJournals } from '../parts';
import { ChangeFollower, type FollowerParts } from './ChangeFollower';
import { EditorMarks } from './EditorMarks';
import { activeViewOf, changeOf, type PostedChange, type PostedEvent, postedEventOf } from './postedEvent';

const RECONCILE_MS = 30_000;
const SUBSCRIBE_MS = 15_000;
const UNSUBSCRIBE_MS = 5000;
const MOST_IDS = 200;

const EVENT_PATH = '/dolva/event';
const EVENTS = ['doc-changed', 'doc-opened', 'doc-closing', 'doc-saved', 'doc-synced', 'view-activated'];

const CLOSED = 'The document was closed in Revit. Open it again to follow edits.';
const NOT_OPEN =
  'The document is not open in Revit, so edits there are not followed. Use Refresh after opening it.';
const NO_REVIT =
  'No Revit with the Dolva bridge is running. Open the model in Revit (with the plugin on) to follow edits.';
const UNREAD = 'Some edits could not be read from Revit. Use Refresh to update.';

export interface LinkParts extends FollowerParts {
  readonly bridge: RevitBridge;
  readonly journals: RevitJournals;
}

type LinkFacts = Pick<RevitFacts, 'ports' | 'agentWork' | 'noteModelChanged'>;
type LinkState = Omit<RevitLiveState, 'path'>;

/** Follows one document in the Revit that has it open, for all pages that show it. */
export class LiveLink {
  readonly marks = new EditorMarks();
  readonly #server: EventServer;
  readonly #follower: ChangeFollower;
  readonly #owner: Owner;
  /** One attempt to connect at a time; whoever asks for one gets a new one. */
  readonly #attempts = createTaskQueue();
  #listenPort = 0;
  #serial: RevitHolder['document']['serial'] = null;
  #subscriber: string | null = null;
  #state: LinkState = {
    state: 'offline',
    message: 'Connecting to Revit…',
    revision: null,
    agentBusy: false,
    port: null,
    activeView: null,
    document: 'closed',
    workshared: null,
    savedAt: null,
  };

  constructor(
    readonly file: string,
    private readonly facts: LinkFacts,
    private readonly parts: LinkParts,
  ) {
    this.#owner = new Owner(`link to ${file}`);
    this.#server = new EventServer(EVENT_PATH, (event) => this.#take(event));
    this.#follower = new ChangeFollower(file, facts, parts, {
      port: () => this.#state.port,
      onRevision: (revision) => this.#note({ revision }),
      onGivenUp: () => this.#settle({ message: UNREAD }),
    });
  }

  get state(): LinkState {
    return this.#state;
  }

  /** Throws when there is no port to listen on. */
  async start(): Promise<void> {
    await this.#server.start();
    this.#owner.own(() => this.#server.stop());
    if (this.#owner.ended) return;
    this.#listenPort = this.#server.port;
    const timer = setInterval(() => void this.reconcile(), RECONCILE_MS).unref();
    this.#owner.own(() => clearInterval(timer));
    this.#owner.own(() => this.#follower.stop());
    const { agentWork } = this.facts;
    this.#owner.own(agentWork.follow(this.file, (agentBusy) => this.#tell({ agentBusy })));
    await agentWork.look();
  }

  async stop(): Promise<void> {
    if (this.#owner.ended) return;
    this.#owner.end();
    await this.#unsubscribe();
  }

  noteEdited(ids: readonly number[]): void {
    this.#follower.note(ids, [], 0);
  }

  adoptRevision(revision: string | null): void {
    if (revision !== null && revision !== this.#state.revision) this.#tell({ revision });
  }

  /** Finds the Revit that has the document, and has it report what happens there. Done again and again. */
  reconcile(): Promise<void> {
    return this.#attempts(async () => {
      if (this.#owner.ended) return;
      const { revision } = this.#state;
      const instances = await this.parts.bridge.listRevitInstances();
      if (this.#owner.ended) return;
      for (const instance of instances) {
        const document = instance.documents.find(({ path }) => sameDocument(path, this.file));
        if (document) return this.#join({ instance, document, port: instance.port }, revision);
      }
      this.#serial = null;
      this.#subscriber = null;
      this.#note({ port: null });
      const message = instances.length > 0 ? NOT_OPEN : NO_REVIT;
      this.#settle({ state: 'offline', message, document: 'closed' });
    }).catch((error: unknown) => console.error('[revit] live link', error));
  }

  /** `known` is the revision from before Revit was asked. */
  async #join({ instance, document, port }: RevitHolder, known: string | null): Promise<void> {
    const body = {
      host: '127.0.0.1',
      port: this.#listenPort,
      path: EVENT_PATH,
      events: EVENTS,
      client: 'desktop',
      ttl_s: 3600,
      document: document.serial,
    };
    this.#serial = document.serial;
    this.#note({ port });
    try {
      const reply = await revitRequest(port, 'POST', 'notify/subscribe', { body, timeoutMs: SUBSCRIBE_MS });
      this.#subscriber = typeof reply.subscriber_id === 'string' ? reply.subscriber_id : null;
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      const message = `Revit did not accept the live connection (${reason}). Use Refresh to update.`;
      this.#settle({ state: 'offline', message, document: 'open' });
      return;
    }
    if (this.#owner.ended) return this.#unsubscribe();
    const { revision, activeView, workshared, savedAt } = this.#state;
    const savedSeconds = Math.max(document.saved_at ?? 0, document.synced_at ?? 0);
    // The view in front may be another document's, whose ids mean nothing here.
    const shown = document.active === false ? null : activeViewOf(instance.status.active_view);
    this.#note({
      // An event since then knows better.
      revision: revision === known ? (document.revision ?? revision) : revision,
      activeView: shown ?? activeView,
      workshared: document.is_workshared ?? workshared,
      savedAt: Math.max(savedAt ?? 0, Math.round(savedSeconds * 1000)) || null,
    });
    this.#settle({ state: 'live', message: 'Following edits made in Revit.', document: 'open' });
  }

  async #unsubscribe(): Promise<void> {
    const { port } = this.#state;
    if (port === null) return;
    const listener = { host: '127.0.0.1', port: this.#listenPort, path: EVENT_PATH };
    const body = this.#subscriber === null ? listener : { subscriber_id: this.#subscriber };
    // It forgets by itself in the end.
    await revitRequest(port, 'POST', 'notify/unsubscribe', { body, timeoutMs: UNSUBSCRIBE_MS }).catch(
      () => {},
    );
  }

  #take(posted: unknown): void {
    const event = postedEventOf(posted);
    if (this.#owner.ended || !event || !this.#isOurs(event)) return;
    // Anybody on this machine can post: requests go to nothing but the ports of Revit.
    const port = this.facts.ports.find((known) => known === event.port);
    if (port !== undefined) this.#note({ port });
    switch (event.name) {
      case 'doc-changed':
        this.#noteChange(event, changeOf(event.data));
        break;
      case 'doc-opened':
        if (event.revision !== null) this.#note({ revision: event.revision });
        this.#settle({ document: 'open' });
        void this.reconcile();
        break;
      case 'doc-closing':
        this.#settle({ state: 'offline', message: CLOSED, document: 'closed' });
        break;
      case 'doc-saved':
        this.#noteSave(event, 'saved');
        break;
      case 'doc-synced':
        this.#noteSave(event, 'synced');
        break;
      case 'view-activated':
        this.#tell({ activeView: activeViewOf(event.data.view) ?? this.#state.activeView });
        break;
    }
  }

  #isOurs({ path, serial }: PostedEvent): boolean {
    return sameDocument(path, this.file) || (this.#serial !== null && serial === this.#serial);
  }

  #noteChange(event: PostedEvent, change: PostedChange): void {
    const { changed, deleted, transactions, operation, step, isAgents, isCut } = change;
    const ids = [...changed, ...deleted];
    const isEditors = this.marks.isEditorChange(ids);
    const isEditorsStep = step !== null && this.marks.takeUndo(step);
    const source = isEditors || isEditorsStep ? 'editor' : isAgents ? 'agent' : 'revit';
    const names = transactions.length > 0 ? transactions : undefined;
    this.#write(
      event,
      { source, kind: step ?? 'doc-changed', ids, op: names?.join('; ') },
      { transactions: names, truncated: isCut || undefined },
    );
    this.#follower.note(changed, deleted);
    this.#tell({ revision: event.revision ?? this.#state.revision });
    this.#tellEvent({
      kind: step ?? 'change',
      source,
      transactions,
      operation,
      ids: ids.slice(0, MOST_IDS),
      ...((isCut || ids.length > MOST_IDS) && { truncated: true }),
    });
  }

  #noteSave(event: PostedEvent, kind: 'saved' | 'synced'): void {
    const source = this.marks.takeSave() ? 'editor' : 'revit';
    this.#write(event, { source, kind: `doc-${kind}`, ids: [] });
    const { revision, workshared } = this.#state;
    this.#tell({
      revision: event.revision ?? revision,
      savedAt: Date.now(),
      workshared: event.isWorkshared ?? workshared,
    });
    this.#tellEvent({ kind, source, transactions: [], operation: null, ids: [] });
  }

  #write({ serial, revision }: PostedEvent, what: RevitJournalFields, more: RevitJournalFields = {}): void {
    const { revision: revision_before, activeView: view } = this.#state;
    void this.parts.journals.appendRevitJournal(this.file, {
      document_serial: serial ?? this.#serial,
      ...what,
      result: 'observed',
      revision_before,
      revision_after: revision,
      view,
      ...more,
    });
  }

  #note(news: Partial<LinkState>): void {
    this.#state = { ...this.#state, ...news };
  }

  #tell(news: Partial<LinkState>): void {
    this.#note(news);
    this.parts.pages.push(this.file, 'MODELS_REVIT_LIVE', this.#state);
  }

  /** Tells only what is new, since most attempts to connect find everything as it was. */
  #settle(news: Partial<Pick<LinkState, 'state' | 'message' | 'document'>>): void {
    const { state, message, document } = this.#state;
    const next = { state, message, document, ...news };
    const isSame = next.state === state && next.message === message && next.document === document;
    if (!isSame) this.#tell(next);
  }

  #tellEvent(event: Omit<RevitEvent, 'path' | 't' | 'revision'>): void {
    const t = new Date().toISOString();
    this.parts.pages.push(this.file, 'MODELS_REVIT_EVENT', { t, revision: this.#state.revision, ...event });
  }
}
