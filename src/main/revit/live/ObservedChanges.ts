import type { RevitEvent, RevitLiveState } from '../../../shared/cad/revit/link';
import type { HistorySet } from '../../cad/live/UnreadChanges';
import type { RevitJournalFields, RevitJournals } from '../journal';
import { EditorMarks } from './EditorMarks';
import type { PostedChange, PostedEvent } from './postedEvent';

const MAX_IDS = 200;

/** Description of a change for the pages. */
export type ObservedChange = Omit<RevitEvent, 'path' | 't' | 'revision'>;

/**
 * Finds out who made the changes that are observed in one document, and writes them to its journal. Each
 * method returns the description for the pages.
 */
export class ObservedChanges {
  readonly marks = new EditorMarks();

  constructor(
    private readonly file: string,
    private readonly journals: RevitJournals,
    /** Returns the state before the change. */
    private readonly state: () => Pick<RevitLiveState, 'revision' | 'activeView'> & {
      readonly serial: PostedEvent['serial'];
    },
  ) {}

  noteChange(event: PostedEvent, change: PostedChange): ObservedChange {
    const { changed, added, deleted, transactions, operation, step, isAgents, isCut } = change;
    const ids = [...changed, ...deleted];
    const isEditors = this.marks.isEditorChange(ids);
    const isEditorsStep = step !== null && this.marks.takeUndo(step);
    const source = isEditors || isEditorsStep ? 'editor' : isAgents ? 'agent' : 'revit';
    const names = transactions.length > 0 ? transactions : undefined;
    this.#write(event, {
      source,
      kind: step ?? 'doc-changed',
      ids,
      op: names?.join('; '),
      transactions: names,
      truncated: isCut || undefined,
    });
    const shown = { ...shownIds(ids, isCut), added: added.slice(0, MAX_IDS) };
    return { kind: step ?? 'change', source, transactions, operation, ...shown };
  }

  /** Notes a change that is in Revit's history but for which no event arrived. */
  noteMissedChange({ ids, revision, source: reportedSource }: HistorySet<number>): ObservedChange {
    const source = this.marks.isEditorChange(ids) ? 'editor' : reportedSource === 'agent' ? 'agent' : 'revit';
    this.#write({ serial: null, revision }, { source, kind: 'doc-changed', ids });
    return { kind: 'change', source, transactions: [], operation: null, ...shownIds(ids) };
  }

  noteSave(event: PostedEvent, kind: 'saved' | 'synced'): ObservedChange {
    const source = this.marks.takeSave() ? 'editor' : 'revit';
    this.#write(event, { source, kind: `doc-${kind}`, ids: [] });
    return { kind, source, transactions: [], operation: null, ids: [] };
  }

  #write(
    { serial, revision }: Pick<PostedEvent, 'serial' | 'revision'>,
    { transactions, truncated, ...what }: RevitJournalFields,
  ): void {
    const { revision: revision_before, activeView: view, serial: openSerial } = this.state();
    void this.journals.appendRevitJournal(this.file, {
      document_serial: serial ?? openSerial,
      ...what,
      result: 'observed',
      revision_before,
      revision_after: revision,
      view,
      transactions,
      truncated,
    });
  }
}

const shownIds = (ids: readonly number[], isCut = false): Pick<RevitEvent, 'ids' | 'truncated'> => ({
  ids: ids.slice(0, MAX_IDS),
  ...((isCut || ids.length > MAX_IDS) && { truncated: true }),
});
