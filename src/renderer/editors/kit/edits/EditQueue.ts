import { toast } from 'sonner';
import { isRecord } from '../../../../shared/isRecord';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { pathKey } from '../../../app/folders/pathKey';
import { UnfinishedWorkStore } from '../../../app/tabs/unfinishedWork';
import { countLabel, fileNameOf } from '../../../kit/text';
import type { EditOutcome } from './outcome';

/**
 * An edit that waits until the agent has finished. It is stored on disk, so it must consist of plain data.
 */
export interface WaitingEdit {
  /** Also sent to the program as a key, so that the same edit is not applied twice. */
  readonly id: string;
  readonly label: string;
  readonly createdAt: number;
}

export interface QueueLinks<Edit extends WaitingEdit> {
  readonly src: string;
  /** Called with all waiting edits in order, to list and preview them. */
  readonly show: (edits: readonly Edit[]) => void;
  /** Converts an edit stored by an earlier version of the app. */
  readonly renew?: (kept: Edit) => Edit;
  /** Whether the program can take an edit now. */
  readonly canSend: () => boolean;
  /** Whether the user must confirm before the edits are sent. Defaults to always. */
  readonly asks?: (edits: readonly Edit[]) => boolean;
  /**
   * Whether edits are sent with a key, so that one whose response got lost can be sent again without being
   * applied twice.
   */
  readonly hasKeys: boolean;
  /** Sends an edit and shows the result to the user. Offers `again` where a retry makes sense. */
  readonly send: (edit: Edit, again: () => void) => Promise<EditOutcome>;
}

/** Time in ms after which the live connection is sure to have reported that the program is busy. */
const LINK_LAG_MS = 3000;

/**
 * Waiting edits of a document, in the order in which they were made. They are stored on disk, so they survive
 * closing the tab or reloading the page. An edit leaves the queue only when it has been sent or discarded.
 */
export class EditQueue<Edit extends WaitingEdit> {
  readonly #links: QueueLinks<Edit>;
  /** Key under which the edits are stored. Also the id of the toast that offers to apply them. */
  readonly #place: string;
  readonly #owner: Owner;
  #edits: readonly Edit[] = [];
  /**
   * The edit that is being sent. It is previewed as in progress, and keeps its place in the queue until the
   * program responds.
   */
  #sending: Edit | null = null;
  #couldSend = true;
  #isApplying = false;
  #isOffering = false;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(links: QueueLinks<Edit>) {
    this.#links = links;
    this.#place = `edits of ${pathKey(links.src)}`;
    this.#owner = new Owner(`waiting edits of ${links.src}`);
    this.#owner.own(() => {
      clearTimeout(this.#timer);
      this.#withdraw();
      UnfinishedWorkStore.getState().note(this.#place, null);
    });
    void this.#restore();
  }

  get end(): Stop {
    return this.#owner.end;
  }

  async #restore(): Promise<void> {
    const kept = await dolva.unsent.take(this.#place).catch((error: unknown) => {
      console.error('The waiting edits could not be read', error);
      return {};
    });
    const known = new Set(this.#edits.map(({ id }) => id));
    const restored = Object.values(kept)
      .filter(isWaitingEdit)
      .filter(({ id }) => !known.has(id))
      .sort((a, b) => a.createdAt - b.createdAt);
    if (this.#owner.ended || restored.length === 0) return;
    // Only the editor of this document stores edits under this key, so they have the expected type.
    const { renew = (edit) => edit } = this.#links;
    this.#set([...(restored as Edit[]).map(renew), ...this.#edits]);
    this.#couldSend = false;
    this.offer();
  }

  /**
   * Adds an edit at the end of the queue, unless it is already there. `until` completes the message to the
   * user.
   */
  hold(edit: Edit, until = 'Dolva finishes'): void {
    if (this.#edits.some(({ id }) => id === edit.id)) return;
    dolva.unsent.keep(this.#place, edit.id, edit);
    this.#set([...this.#edits, edit]);
    this.#awaitProgram();
    toast.message(`${edit.label}: held until ${until}`, {
      id: edit.id,
      action: { label: 'Discard', onClick: () => this.discard(edit.id) },
    });
  }

  /** Sends one or all edits, and stops at the first that is not applied. */
  async apply(id?: string): Promise<void> {
    this.#withdraw();
    // Two runs at the same time would send the same edit twice.
    if (this.#isApplying) return;
    this.#isApplying = true;
    try {
      for (const edit of this.#edits.filter((each) => id === undefined || each.id === id)) {
        // The user may have discarded the edit in the meantime.
        if (this.#edits.includes(edit) && !(await this.#send(edit))) break;
      }
    } finally {
      this.#isApplying = false;
    }
  }

  /** Sends an edit. Returns whether the next one can be sent. */
  async #send(edit: Edit): Promise<boolean> {
    this.#sending = edit;
    this.#publish();
    const outcome = await this.#links.send(edit, () => void this.apply());
    this.#sending = null;
    if (this.#staysAfter(outcome)) this.#publish();
    else this.#drop([edit]);
    if (outcome.status === 'done' || outcome.status === 'partly') return true;
    if (outcome.status === 'waiting') this.#awaitProgram();
    const { length } = this.#edits;
    if (length > 0 && this.#asks) {
      toast.message(`${countLabel(length, 'queued edit')} ${length === 1 ? 'is' : 'are'} still held.`);
    }
    return false;
  }

  #staysAfter(outcome: EditOutcome): boolean {
    if (outcome.status === 'unknown') return this.#links.hasKeys;
    return outcome.status === 'waiting' || (outcome.status === 'refused' && outcome.isUnseen);
  }

  discard(id?: string): void {
    this.#drop(this.#edits.filter((edit) => id === undefined || edit.id === id));
  }

  /**
   * Offers to apply the edits once the program can take them again. Must be called whenever that may have
   * changed.
   */
  offer(): void {
    const canSend = this.#links.canSend();
    const isNew = canSend && !this.#couldSend;
    if (!canSend) this.#withdraw();
    this.#couldSend = canSend;
    if (!isNew || this.#edits.length === 0 || this.#isApplying) return;
    if (!this.#asks) {
      void this.apply();
      return;
    }
    this.#isOffering = true;
    const edits = countLabel(this.#edits.length, 'queued edit');
    toast.message(`Dolva has finished. Apply ${edits} in ${fileNameOf(this.#links.src)}?`, {
      id: this.#place,
      duration: Number.POSITIVE_INFINITY,
      action: { label: 'Apply', onClick: () => void this.apply() },
      cancel: { label: 'Discard', onClick: () => this.discard() },
    });
  }

  #withdraw(): void {
    if (this.#isOffering) toast.dismiss(this.#place);
    this.#isOffering = false;
  }

  get #asks(): boolean {
    return this.#links.asks?.(this.#edits) ?? true;
  }

  /**
   * Waits until the program can take edits again. The live connection may still report it as free, which
   * counts only after a delay.
   */
  #awaitProgram(): void {
    this.#couldSend = this.#links.canSend();
    clearTimeout(this.#timer);
    if (this.#owner.ended || !this.#couldSend) return;
    this.#timer = setTimeout(() => {
      this.#couldSend = false;
      this.offer();
    }, LINK_LAG_MS);
  }

  #drop(edits: readonly Edit[]): void {
    for (const { id } of edits) {
      dolva.unsent.keep(this.#place, id, null);
      toast.dismiss(id);
    }
    this.#set(this.#edits.filter((edit) => !edits.includes(edit)));
    if (this.#edits.length === 0) this.#withdraw();
  }

  #set(edits: readonly Edit[]): void {
    this.#edits = edits;
    this.#publish();
    if (this.#owner.ended) return;
    const { src } = this.#links;
    const { length } = edits;
    const label = `${countLabel(length, 'edit')} ${length === 1 ? 'waits' : 'wait'} for Dolva to finish`;
    const work = length > 0 ? { src, label } : null;
    UnfinishedWorkStore.getState().note(this.#place, work);
  }

  #publish(): void {
    this.#links.show(this.#edits.filter((edit) => edit !== this.#sending));
  }
}

function isWaitingEdit(value: unknown): value is WaitingEdit {
  return (
    isRecord(value) &&
    typeof value.id === 'string' &&
    typeof value.label === 'string' &&
    typeof value.createdAt === 'number'
  );
}
