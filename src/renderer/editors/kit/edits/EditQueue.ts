import { toast } from 'sonner';
import { isRecord } from '../../../../shared/isRecord';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { pathKey } from '../../../app/folders/pathKey';
import { UnfinishedWorkStore } from '../../../app/tabs/unfinishedWork';
import { offerUndo } from '../../../kit/notices/offerUndo';
import { countLabel, fileNameOf } from '../../../kit/text/text';
import { sentFromQueue } from './noteSlowEdit';
import type { EditOutcome } from './outcome';

/** An edit that can't be sent yet. It is stored on disk, so it must consist of plain data. */
export interface WaitingEdit {
  /** Also sent to the program as a key, so that the same edit is not applied twice. */
  readonly id: string;
  readonly label: string;
  readonly createdAt: number;
  /** What the edit waits for, by default the agent. */
  readonly waitsFor?: 'agent' | 'command';
}

export interface QueueLinks<Edit extends WaitingEdit> {
  readonly src: string;
  /** Called with all waiting edits in order, to list and preview them. */
  readonly show: (edits: readonly Edit[]) => void;
  /** Whether a stored edit has a form that can be sent. Others are ignored. Defaults to always. */
  readonly isReadable?: (kept: Edit) => boolean;
  /** Returns the ids of everything that an edit changes. Edits of the same element are sent in their order. */
  readonly subjectsOf: (edit: Edit) => readonly string[];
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
  #sendingId: string | null = null;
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
      for (const { id } of this.#edits) toast.dismiss(id);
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
    const { isReadable = () => true } = this.#links;
    // Only the editor of this document stores edits under this key, so they have the expected type.
    const restored = (Object.values(kept).filter(isWaitingEdit) as Edit[])
      .filter((edit) => !known.has(edit.id) && isReadable(edit))
      .sort((a, b) => a.createdAt - b.createdAt);
    if (this.#owner.ended || restored.length === 0) return;
    this.#set([...restored, ...this.#edits]);
    this.#offerAgain();
  }

  /**
   * Returns an older edit of the same elements that still waits, if there is one. It must be sent first, because
   * it would otherwise overwrite this edit later.
   */
  olderThan(edit: Edit): Edit | undefined {
    const { subjectsOf } = this.#links;
    const subjects = new Set(subjectsOf(edit));
    const end = this.#edits.findIndex(({ id }) => id === edit.id);
    return this.#edits
      .slice(0, end < 0 ? undefined : end)
      .find((older) => subjectsOf(older).some((id) => subjects.has(id)));
  }

  /**
   * Adds an edit at the end of the queue, unless it is already there. `until` completes the message to the
   * user.
   */
  hold(edit: Edit, until = 'Dolva finishes'): void {
    if (this.#edits.some(({ id }) => id === edit.id)) return;
    dolva.unsent.keep(this.#place, edit.id, edit);
    this.#set([...this.#edits, edit]);
    if (this.#isOffering) {
      // The question then names the new number of edits.
      this.#offerAgain();
      return;
    }
    this.#awaitProgram();
    toast.message(`${edit.label}: held until ${until}`, {
      id: edit.id,
      action: { label: 'Discard', onClick: () => this.discard(edit.id) },
    });
  }

  get isApplying(): boolean {
    return this.#isApplying;
  }

  /**
   * Sends all edits, or only one and the older ones of its elements. Stops at the first that is not applied.
   */
  async apply(id?: string): Promise<void> {
    this.#withdraw();
    // Two runs at the same time would send the same edit twice.
    if (this.#isApplying) return;
    this.#isApplying = true;
    try {
      let next = this.#nextFor(id);
      while (next && (await this.#send(next))) next = this.#nextFor(id);
    } finally {
      this.#isApplying = false;
    }
  }

  #nextFor(id: string | undefined): Edit | undefined {
    if (id === undefined) return this.#edits[0];
    const edit = this.#edits.find((each) => each.id === id);
    const older = edit && this.olderThan(edit);
    return older ? this.#nextFor(older.id) : edit;
  }

  /** Sends an edit. Returns whether the next one can be sent. */
  async #send(edit: Edit): Promise<boolean> {
    this.#sendingId = edit.id;
    this.#publish();
    sentFromQueue.add(edit.id);
    const outcome = await this.#links
      .send(edit, () => void this.apply())
      .finally(() => sentFromQueue.delete(edit.id));
    this.#sendingId = null;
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

  /** Removes one or all edits. A message offers to bring them back, except one that is already being sent. */
  discard(id?: string): void {
    const edits = this.#edits.filter((edit) => id === undefined || edit.id === id);
    this.#drop(edits);
    const unsent = edits.filter((edit) => edit.id !== this.#sendingId);
    if (unsent.length === 0) return;
    const text = `Discarded ${countLabel(unsent.length, 'queued edit')} in ${fileNameOf(this.#links.src)}`;
    offerUndo(text, () => this.#bringBack(unsent));
  }

  #bringBack(edits: readonly Edit[]): void {
    for (const edit of edits) dolva.unsent.keep(this.#place, edit.id, edit);
    // After the tab was closed, the edits are read from the disk when the document is opened again.
    if (this.#owner.ended) return;
    this.#set([...this.#edits, ...edits].sort((a, b) => a.createdAt - b.createdAt));
    this.#offerAgain();
  }

  #offerAgain(): void {
    this.#couldSend = false;
    this.offer();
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
    const waitedForAgent = this.#edits.some(({ waitsFor = 'agent' }) => waitsFor === 'agent');
    toast.message(
      `${waitedForAgent ? 'Dolva has finished. ' : ''}Apply ${edits} in ${fileNameOf(this.#links.src)}?`,
      {
        id: this.#place,
        duration: Number.POSITIVE_INFINITY,
        action: { label: 'Apply', onClick: () => void this.apply() },
        cancel: { label: 'Discard', onClick: () => this.discard() },
      },
    );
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
    this.#timer = setTimeout(() => this.#offerAgain(), LINK_LAG_MS);
  }

  #drop(edits: readonly Edit[]): void {
    for (const { id } of edits) {
      dolva.unsent.keep(this.#place, id, null);
      toast.dismiss(id);
    }
    const dropped = new Set(edits.map(({ id }) => id));
    this.#set(this.#edits.filter(({ id }) => !dropped.has(id)));
    if (this.#edits.length === 0) this.#withdraw();
  }

  #set(edits: readonly Edit[]): void {
    this.#edits = edits;
    this.#publish();
    if (this.#owner.ended) return;
    const { src } = this.#links;
    const { length } = edits;
    const label = `${countLabel(length, 'edit')} ${length === 1 ? 'waits' : 'wait'} for Dolva to finish`;
    const work = length > 0 ? { src, label, fate: 'kept' as const } : null;
    UnfinishedWorkStore.getState().note(this.#place, work);
  }

  #publish(): void {
    this.#links.show(this.#edits.filter(({ id }) => id !== this.#sendingId));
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
