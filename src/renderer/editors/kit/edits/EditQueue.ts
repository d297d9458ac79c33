import { toast } from 'sonner';
import { isRecord } from '../../../../shared/isRecord';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { pathKey } from '../../../app/folders/pathKey';
import { UnfinishedWorkStore } from '../../../app/tabs/unfinishedWork';
import { countLabel, fileNameOf } from '../../../kit/text';
import type { EditOutcome } from './outcome';

/** An edit that waits until the agent has finished. It is kept on the disk: plain data only. */
export interface WaitingEdit {
  /** Also its key with the program, which does nothing twice under the same one. */
  readonly id: string;
  readonly label: string;
  readonly createdAt: number;
}

export interface QueueLinks<Edit extends WaitingEdit> {
  readonly src: string;
  /** Takes over all that wait, in their order, to list them and to draw them where they will be. */
  readonly show: (edits: readonly Edit[]) => void;
  /** Makes of one that an earlier version of the app has kept what this one understands. */
  readonly renew?: (kept: Edit) => Edit;
  /** Whether the program could take one now. */
  readonly canSend: () => boolean;
  /** Whether somebody is asked before they go; without it, always. */
  readonly asks?: (edits: readonly Edit[]) => boolean;
  /** An edit whose answer got lost can be sent again under its key. Without keys it might be done twice. */
  readonly hasKeys: boolean;
  /** Tells the user what became of it, and offers `again` where that makes sense. */
  readonly send: (edit: Edit, again: () => void) => Promise<EditOutcome>;
}

/** The program knows that it is busy before its link tells. */
const LINK_LAG_MS = 3000;

/**
 * Edits that wait, in the order in which they were made. They belong to the document: the core keeps them when its
 * tab closes or the page starts anew, and one leaves only when it was sent or somebody discards it.
 */
export class EditQueue<Edit extends WaitingEdit> {
  readonly #links: QueueLinks<Edit>;
  /** Also names the offer to apply them. */
  readonly #place: string;
  readonly #owner: Owner;
  #edits: readonly Edit[] = [];
  /** It is drawn as one on its way, and keeps its place until there is an answer. */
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
    // What lies in the place of a document was put there by its own editor.
    const { renew = (edit) => edit } = this.#links;
    this.#set([...(restored as Edit[]).map(renew), ...this.#edits]);
    this.#couldSend = false;
    this.offer();
  }

  /** At the end, unless it is there already. `until` ends the text that tells so. */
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

  /** All of them, or one, for as long as each is done. */
  async apply(id?: string): Promise<void> {
    this.#withdraw();
    // Two at a time would send the same edit twice.
    if (this.#isApplying) return;
    this.#isApplying = true;
    try {
      for (const edit of this.#edits.filter((each) => id === undefined || each.id === id)) {
        // Somebody may have discarded it meanwhile.
        if (this.#edits.includes(edit) && !(await this.#send(edit))) break;
      }
    } finally {
      this.#isApplying = false;
    }
  }

  /** Answers whether the next one can go. */
  async #send(edit: Edit): Promise<boolean> {
    this.#sending = edit;
    this.#tell();
    const outcome = await this.#links.send(edit, () => void this.apply());
    this.#sending = null;
    if (this.#staysAfter(outcome)) this.#tell();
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

  /** Asks whether they are to be applied, once the program can take edits again. Call it whenever that may be. */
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

  /** While the link still says that it is free, only a while later that means what it says. */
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
    this.#tell();
    if (this.#owner.ended) return;
    const { src } = this.#links;
    const { length } = edits;
    const label = `${countLabel(length, 'edit')} ${length === 1 ? 'waits' : 'wait'} for Dolva to finish`;
    const work = length > 0 ? { src, label } : null;
    UnfinishedWorkStore.getState().note(this.#place, work);
  }

  #tell(): void {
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
