import { isDeepStrictEqual } from 'node:util';
import type { RhinoEvent, RhinoLiveState } from '../../../shared/cad/rhino/link';
import { isRecord } from '../../../shared/isRecord';
import { Owner } from '../../../shared/lifecycle';
import { sameDocument } from '../../cad/documents';
import { EventServer } from '../../cad/EventServer';
import type { DocumentLink } from '../../cad/LiveLinks';
import { createTaskQueue } from '../../taskQueue';
import { isRhinoOccupied, rhinoRequest } from '../bridge';
import { rhinoChangesOf } from '../changes';
import type { RhinoBridge, RhinoFacts, RhinoHolder, RhinoJournals } from '../parts';
import { idsOf, numberOr, recordOf, rhinoCommandOf, textOr } from '../records';
import { ChangeFollower, type FollowerParts } from './ChangeFollower';

const LIVE_CHECK_MS = 30_000;
const OFFLINE_CHECK_MS = 3000;
const SUBSCRIBE_MS = 5000;
const UNSUBSCRIBE_MS = 3000;
const MOST_IDS = 200;

const EVENT_PATH = '/dolva/event';

const FOLLOWING = 'Following Rhino';
const NOT_OPEN = 'Not open in Rhino: showing the saved file. Open it in Rhino to edit it here.';
const NO_RHINO = 'Rhino is not running: showing the saved file. Open it in Rhino to edit it here.';
const OUTDATED = 'Restart Rhino to load the new Dolva plugin. Showing the saved file until then.';
const OCCUPIED = 'Rhino is busy. Showing the saved file until it answers.';

export interface LinkParts extends FollowerParts {
  readonly bridge: RhinoBridge;
  readonly journals: RhinoJournals;
}

type LinkFacts = Pick<RhinoFacts, 'agentWork' | 'noteModelChanged'>;
type LinkState = Omit<RhinoLiveState, 'path'>;
type Fields = Readonly<Record<string, unknown>>;

/** Follows one document in the Rhino that has it open, for all pages that show it. */
export class LiveLink implements DocumentLink {
  readonly #server = new EventServer(EVENT_PATH, (event) => this.#take(event));
  readonly #follower: ChangeFollower;
  readonly #owner: Owner;
  readonly #checks = createTaskQueue();
  #timer: NodeJS.Timeout | undefined;
  #subscriber: string | null = null;
  /**
   * The first state is the answer to whoever began to watch. Pushed as well it would pass for news, and viewers
   * reload a document that goes live.
   */
  #isStateKnown = false;
  #state: LinkState = {
    state: 'offline',
    message: NO_RHINO,
    revision: null,
    agentBusy: false,
    port: null,
    serial: null,
    session: null,
    counter: 0,
    modified: false,
    command: null,
    outdated: false,
  };

  constructor(
    readonly file: string,
    private readonly facts: LinkFacts,
    private readonly parts: LinkParts,
  ) {
    this.#owner = new Owner(`link to ${file}`);
    this.#follower = new ChangeFollower(file, facts, parts, () => this.#state);
  }

  get state(): LinkState {
    return this.#state;
  }

  async start(): Promise<void> {
    await this.#server.start();
    this.#owner.own(() => this.#server.stop());
    if (this.#owner.ended) return;
    this.#owner.own(() => clearTimeout(this.#timer));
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

  reconcile(): Promise<void> {
    return this.#checks(async () => {
      if (this.#owner.ended) return;
      await this.#check().catch((error: unknown) => {
        console.warn('[rhino] live link', error);
        this.#goOffline(NO_RHINO);
      });
      this.#isStateKnown = true;
      this.#armCheck();
    });
  }

  #armCheck(): void {
    clearTimeout(this.#timer);
    if (this.#owner.ended) return;
    const delay = this.#state.state === 'live' ? LIVE_CHECK_MS : OFFLINE_CHECK_MS;
    this.#timer = setTimeout(() => void this.reconcile(), delay).unref();
  }

  async #check(): Promise<void> {
    const instances = await this.parts.bridge.listRhinoInstances();
    if (this.#owner.ended) return;
    for (const instance of instances) {
      const document = instance.documents.find(({ path }) => sameDocument(path, this.file));
      if (!document) continue;
      if (instance.outdated) this.#goOffline(OUTDATED, true);
      else await this.#join({ instance, document, port: instance.port });
      return;
    }
    this.#goOffline(instances.length > 0 ? NOT_OPEN : NO_RHINO);
  }

  /** Rhino forgets a listener in the end, so each check subscribes anew; the new one takes the old one's place. */
  async #join({ instance, document, port }: RhinoHolder): Promise<void> {
    const { serial } = document;
    const body = { port: this.#server.port, path: EVENT_PATH, document: serial, ttl_s: 3600 };
    try {
      const options = { body, timeoutMs: SUBSCRIBE_MS };
      const reply = recordOf(await rhinoRequest(port, 'POST', 'events/subscribe', options));
      this.#subscriber = textOr(reply.subscriber_id, null);
    } catch (error) {
      if (!isRhinoOccupied(error)) throw error;
      // What was subscribed before lasts much longer than a dialog.
      const { state, session } = this.#state;
      if (state !== 'live' || session !== document.session) this.#goOffline(OCCUPIED);
      return;
    }
    const { state, session, counter, revision } = this.#state;
    if (this.#owner.ended) {
      this.#note({ port });
      return this.#unsubscribe();
    }
    const isSame = session === document.session;
    // An event since Rhino was asked knows better.
    const isNews = !isSame || document.counter > counter;
    this.#tell({
      state: 'live',
      message: FOLLOWING,
      port,
      serial,
      session: document.session,
      revision: isNews ? document.revision : revision,
      counter: isNews ? document.counter : counter,
      modified: document.modified,
      command: instance.command,
      outdated: false,
    });
    if (!isSame) this.#follower.forget();
    // Whoever hears that it is live again reads everything anyway.
    if (state !== 'live') return;
    if (!isSame) this.#follower.reload();
    else if (isNews) this.#follower.catchUp(counter);
  }

  async #unsubscribe(): Promise<void> {
    const { port } = this.#state;
    if (port === null || this.#subscriber === null) return;
    const options = { body: { subscriber_id: this.#subscriber }, timeoutMs: UNSUBSCRIBE_MS };
    // It forgets by itself in the end.
    await rhinoRequest(port, 'POST', 'events/unsubscribe', options).catch(() => {});
  }

  #goOffline(message: string, outdated = false): void {
    const offline = { state: 'offline', message, port: null, serial: null, command: null } as const;
    this.#tell({ ...offline, modified: false, outdated });
  }

  #take(event: unknown): void {
    if (this.#owner.ended || !isRecord(event)) return;
    const { serial } = this.#state;
    if (typeof event.document === 'number' && serial !== null && event.document !== serial) return;
    const { pages } = this.parts;
    switch (event.type) {
      case 'doc-changed':
        this.#noteChange(event);
        break;
      case 'selection':
        pages.push(this.file, 'MODELS_RHINO_SELECTION', {
          seq: numberOr(event.seq, 0),
          ids: idsOf(event.ids),
          truncated: event.truncated === true,
        });
        break;
      case 'command': {
        const command = rhinoCommandOf(event);
        this.#note({ command });
        pages.push(this.file, 'MODELS_RHINO_COMMAND', { command });
        break;
      }
      case 'command-finished':
        pages.push(this.file, 'MODELS_RHINO_COMMAND_FINISHED', {
          key: String(event.key ?? ''),
          ok: event.ok === true,
          output: idsOf(event.output),
        });
        break;
      case 'document':
        if (event.state === 'closed') this.#noteClosed();
        if (event.state === 'saved') this.#noteSaved();
        break;
    }
  }

  #noteChange(event: Fields): void {
    const { agentBusy, counter: last, serial } = this.#state;
    const counter = numberOr(event.counter, last);
    const revision = textOr(event.revision, this.#state.revision);
    if (event.ids_capped === true || (last !== 0 && counter > last + 1)) this.#follower.catchUp(last);
    else this.#follower.note(rhinoChangesOf(event));
    this.#tell({ modified: true, ...(counter >= last && { counter, revision }) });

    const source = event.source === 'editor' ? 'editor' : agentBusy ? 'agent' : 'rhino';
    const label = textOr(event.label, null);
    const ids = [event.added, event.modified, event.deleted].flatMap(idsOf);
    void this.parts.journals.appendRhinoJournal(this.file, {
      document_serial: serial,
      source,
      kind: 'doc-changed',
      ids,
      label: label ?? undefined,
      result: 'observed',
      revision_after: revision,
    });
    this.#tellEvent({ kind: 'change', source, label, ids: ids.slice(0, MOST_IDS), revision });
  }

  #noteClosed(): void {
    this.#goOffline(NOT_OPEN);
    this.#tellEvent({ kind: 'closed', source: 'rhino', label: null, ids: [], revision: null });
    this.#armCheck();
  }

  #noteSaved(): void {
    this.#tell({ modified: false });
    const { serial, revision } = this.#state;
    void this.parts.journals.appendRhinoJournal(this.file, {
      document_serial: serial,
      source: 'rhino',
      kind: 'saved',
      ids: [],
      result: 'observed',
      revision_after: revision,
    });
    this.#tellEvent({ kind: 'saved', source: 'rhino', label: null, ids: [], revision });
  }

  #note(news: Partial<LinkState>): void {
    this.#state = { ...this.#state, ...news };
  }

  /** Only what is new, since most checks find everything as it was. */
  #tell(news: Partial<LinkState>): void {
    const before = this.#state;
    this.#note(news);
    if (!this.#isStateKnown || isDeepStrictEqual(before, this.#state)) return;
    this.parts.pages.push(this.file, 'MODELS_RHINO_LIVE', this.#state);
  }

  #tellEvent(event: Omit<RhinoEvent, 'path'>): void {
    this.parts.pages.push(this.file, 'MODELS_RHINO_EVENT', event);
  }
}
