import { randomBytes } from 'node:crypto';
import type { RhinoCommandState } from '../../shared/cad/rhino/link';
import { Refusal } from '../frame/bridge';
import { Events } from '../frame/postEvent';
import type { ChangeSet, Document } from './Document';
import { isLayerEditable } from './records';

interface Subscriber {
  readonly id: string;
  readonly port: number;
  readonly path: string;
  readonly document: Document;
  readonly until: number;
}

const IDLE: RhinoCommandState = { active: false, depth: 0, name: null, prompt: '', dialog: false };

/** The running program, with its open documents and the subscribers to its events. */
export class Rhino {
  /** Token that requests must contain to change something; null if none is needed. */
  token: string | null = null;
  documents: readonly Document[] = [];
  front: Document | null = null;
  version = '1.0.0';
  protocol = 1;
  /** Command that is running and may wait for the user's input. */
  command: RhinoCommandState = IDLE;
  /** Key of the running command. */
  commandKey = '';
  busyUntil = 0;
  /** All lines that the command line has shown. */
  history: readonly string[] = [];
  /** Responses to batches, keyed by the batch's key. A batch that is sent twice is carried out only once. */
  readonly responses = new Map<string, object>();

  readonly events = new Events();
  /** Maximum number of ids in an event. Longer lists are truncated. */
  maxEventIds = 5000;

  private subscribers: readonly Subscriber[] = [];
  private opened = 0;
  private selections = 0;

  get document(): Document {
    if (!this.front) throw new Error('no document is open');
    return this.front;
  }

  /** Throws if Rhino shows a dialog or is busy. */
  checkFree(): void {
    if (this.command.dialog) throw new Refusal(409, 'dialog', 'Rhino is showing a dialog.');
    if (Date.now() < this.busyUntil) throw new Refusal(503, 'busy', 'Rhino is busy.');
  }

  /** Throws if a command is running. Changes have to wait until it ends. */
  checkIdle(): void {
    const { active, name, prompt } = this.command;
    if (!active) return;
    throw new Refusal(409, 'command_running', `The command ${name} is running in Rhino.`, { prompt });
  }

  nextSerial(): number {
    this.opened += 1;
    return this.opened;
  }

  show(document: Document): void {
    this.documents = [...this.documents.filter((other) => other !== document), document];
    this.front = document;
  }

  close(document: Document): void {
    this.notify({ type: 'document', state: 'closed' }, document);
    this.documents = this.documents.filter((other) => other !== document);
    this.subscribers = this.subscribers.filter((subscriber) => subscriber.document !== document);
    if (this.front === document) this.front = this.documents[0] ?? null;
  }

  /** Adds a subscriber. It replaces an earlier one with the same port and path. */
  subscribe(subscriber: Omit<Subscriber, 'id'>): string {
    const { port, path } = subscriber;
    this.subscribers = this.subscribers.filter((known) => known.port !== port || known.path !== path);
    const id = randomBytes(4).toString('hex');
    this.subscribers = [...this.subscribers, { ...subscriber, id }];
    return id;
  }

  forgetSubscribers(): void {
    this.subscribers = [];
  }

  unsubscribe(id: string): void {
    this.subscribers = this.subscribers.filter((known) => known.id !== id);
  }

  /** Selects objects, except hidden and locked ones and those on hidden or locked layers. */
  select(document: Document, ids: readonly string[]): void {
    document.selection = [...new Set(ids)].filter((id) => {
      const thing = document.state.objects.get(id);
      return thing && !thing.hidden && !thing.locked && isLayerEditable(document.state, thing.layer);
    });
    this.selections += 1;
    const selected = document.selection;
    const truncated = selected.length > this.maxEventIds;
    const event = {
      type: 'selection',
      seq: this.selections,
      ids: selected.slice(0, this.maxEventIds),
      truncated,
    };
    this.notify(event, document);
  }

  /** Notifies subscribers of a change, if there was one. */
  tellOfChange(document: Document, set: ChangeSet | null): ChangeSet | null {
    if (!set) return null;
    const { added, modified, deleted, tables, counter, revision, source, label } = set;
    const cut = (ids: readonly string[]) => ids.slice(0, this.maxEventIds);
    this.notify(
      {
        type: 'doc-changed',
        counter,
        revision,
        tables,
        source,
        label,
        added: cut(added),
        modified: cut(modified),
        deleted: cut(deleted),
        ids_capped: Math.max(added.length, modified.length, deleted.length) > this.maxEventIds,
      },
      document,
    );
    return set;
  }

  startCommand(name: string, prompt: string, key: string, dialog = false): void {
    this.command = { active: true, depth: 1, name, prompt, dialog };
    this.commandKey = key;
    this.notify({ type: 'command', ...this.command });
  }

  endCommand(output: readonly string[], ok = true): void {
    this.command = IDLE;
    this.history = [...this.history, ...output];
    this.notify({ type: 'command', ...this.command });
    this.notify({ type: 'command-finished', key: this.commandKey, ok, output });
  }

  /**
   * Sends an event to the subscribers of a document, or to all subscribers if it doesn't belong to a
   * document.
   */
  notify(event: object, document?: Document): void {
    for (const subscriber of this.subscribers) {
      if (subscriber.until < Date.now() || (document && subscriber.document !== document)) continue;
      const body = { ...event, ...(document && { document: document.serial }) };
      const { port, path } = subscriber;
      this.events.post({ host: '127.0.0.1', port, path }, body);
    }
  }
}
