import { randomBytes } from 'node:crypto';
import { Refusal } from '../frame/bridge';
import { Events, type Listener } from '../frame/postEvent';
import type { ChangeSet, Content, Document } from './Document';

interface Subscriber extends Listener {
  readonly id: string;
  readonly events: readonly string[];
  readonly document: Document | null;
  readonly until: number;
}

/** The running program, with its open documents and the subscribers to its events. */
export class Revit {
  readonly session = randomBytes(4).toString('hex');
  readonly startedAt = Date.now();
  port = 0;
  /** Token that requests must contain to change something; null if none is needed. */
  token: string | null = null;
  documents: readonly Document[] = [];
  /** Contents of all saved files, keyed by path in lower case. */
  readonly saved = new Map<string, Content>();
  front: Document | null = null;
  /** Title of the dialog that blocks all requests; null if none is open. */
  dialog: string | null = null;
  busyFrom = 0;
  busyUntil = 0;
  /** Feature level of the bridge. Levels below 5 read each plan through the first view of its level. */
  phase = 5;
  cutsExactly = true;
  /** Responses to batches, keyed by the batch's key. A batch that is sent twice is carried out only once. */
  readonly responses = new Map<string, object>();

  readonly events = new Events();
  /** Maximum number of ids in an event. Longer lists are truncated. */
  maxEventIds = Number.MAX_SAFE_INTEGER;
  /** Number of the next batches that Revit rolls back without reporting an error. */
  batchesToRollBack = 0;

  private subscribers: readonly Subscriber[] = [];
  private opened = 0;

  get document(): Document {
    if (!this.front) throw new Error('no document is open');
    return this.front;
  }

  get isBusy(): boolean {
    return Date.now() < this.busyUntil;
  }

  /** Throws if Revit is waiting for its user or busy. */
  checkFree(): void {
    if (this.dialog !== null) {
      throw new Refusal(503, 'busy', 'Revit shows a dialog', { modal: { open: true, title: this.dialog } });
    }
    if (this.isBusy) throw new Refusal(503, 'busy', 'Revit is busy');
  }

  nextSerial(): number {
    this.opened += 1;
    return this.opened;
  }

  show(document: Document): void {
    this.documents = [...this.documents.filter((other) => other !== document), document].toSorted(
      (a, b) => a.serial - b.serial,
    );
    this.front = document;
  }

  close(document: Document): void {
    this.notify('doc-closing', document);
    this.documents = this.documents.filter((other) => other !== document);
    if (this.front === document) this.front = this.documents[0] ?? null;
  }

  /** Adds a subscriber. It replaces an earlier one with the same port and path. */
  subscribe(subscriber: Omit<Subscriber, 'id'>): string {
    this.unsubscribe(subscriber);
    const id = `${subscriber.port}-${randomBytes(3).toString('hex')}`;
    this.subscribers = [...this.subscribers, { ...subscriber, id }];
    return id;
  }

  unsubscribe(idOrAddress: string | Pick<Listener, 'port' | 'path'>): void {
    this.subscribers = this.subscribers.filter((known) =>
      typeof idOrAddress === 'string'
        ? known.id !== idOrAddress
        : known.port !== idOrAddress.port || known.path !== idOrAddress.path,
    );
  }

  forgetSubscribers(): void {
    this.subscribers = [];
  }

  /** Notifies subscribers of a change, if there was one. */
  tellOfChange(document: Document, set: ChangeSet | null): ChangeSet | null {
    if (!set) return null;
    const { added, modified, deleted, transaction, operation, source } = set;
    const cut = (ids: readonly number[]) => ids.slice(0, this.maxEventIds);
    this.notify('doc-changed', document, {
      added: cut(added),
      modified: cut(modified),
      deleted: cut(deleted),
      ...(Math.max(added.length, modified.length, deleted.length) > this.maxEventIds && { truncated: true }),
      transactions: [transaction],
      operation,
      ...(source === 'agent' && { dolva: true }),
    });
    return set;
  }

  notify(event: string, document: Document, data: object = {}): void {
    const { path, serial, isWorkshared, revision } = document;
    const body = {
      event,
      document: { path, serial, is_workshared: isWorkshared },
      port: this.port,
      revision,
      data,
    };
    for (const subscriber of this.subscribers) {
      const { events, until, document: wanted } = subscriber;
      // Documents are compared by path, so that a subscription continues after the document is opened again.
      const isWanted = wanted === null || wanted.path === path;
      if (!isWanted || !events.includes(event) || until < Date.now()) continue;
      this.events.post(subscriber, body);
    }
  }
}
