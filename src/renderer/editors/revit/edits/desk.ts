import type { RevitOpsBatch, RevitOpsReply, RevitOpsResult } from '../../../../shared/cad/revit/operations';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { isHttpUrl } from '../../../app/tabs/tabKinds';
import { countLabel } from '../../../kit/text/text';
import { noteSlowEdit } from '../../kit/edits/noteSlowEdit';
import { type FailureOptions, showFailure } from '../../kit/edits/showFailure';
import type { RevitDocStore, RevitHistoryEntry } from '../editorTypes';

/** Time in ms for which an edit confirmed by Revit stays drawn if no patch shows it. */
export const OPTIMISTIC_MS = 10_000;
export const LONG_TOAST_MS = 12_000;

/** Shared by all edits of a tab: sends them to Revit and reports their results. */
export interface EditDesk {
  readonly store: RevitDocStore;
  readonly src: string;
  readonly owner: Owner;
  /** Whether this is a Revit document, which can be edited, and not a plan from the web. */
  readonly canEdit: boolean;
  /** Runs a request and never rejects. */
  ask(call: () => Promise<RevitOpsResult>): Promise<RevitOpsResult>;
  send(batch: RevitOpsBatch): Promise<RevitOpsResult>;
  /** Sends a change. A response that says it was not applied counts as rejected. */
  change(batch: RevitOpsBatch): Promise<RevitOpsResult>;
  note(entry: Omit<RevitHistoryEntry, 't' | 'source'>): void;
  /** Tells the user why an edit failed. */
  showFailure(label: string, reason: string, options?: FailureOptions): void;
  /** Stores the element details and the revision that Revit returned. */
  takeReply(reply: RevitOpsReply): void;
  /** Calls `run` after a delay, unless the tab is closed before. */
  later(ms: number, run: () => void): Stop;
}

export function createEditDesk(store: RevitDocStore): EditDesk {
  const state = () => store.getState();
  const { src } = state();
  const owner = new Owner(`edits of ${src}`);
  const timers = new Set<ReturnType<typeof setTimeout>>();
  owner.own(() => timers.forEach(clearTimeout));

  const desk: EditDesk = {
    store,
    src,
    owner,
    canEdit: src !== '' && !isHttpUrl(src),
    async ask(call) {
      try {
        const result = await call();
        if (result.status === 'dialog') state().setHostDialog(result.message);
        else if (result.status === 'ok' && state().hostDialog !== null) state().setHostDialog(null);
        return result;
      } catch (error) {
        return { status: 'unknown', message: coreErrorMessage(error) };
      }
    },
    send(batch) {
      const { key: id, label = 'An edit' } = batch;
      const response = desk.ask(() => dolva.revit.ops(src, batch));
      return noteSlowEdit({ src, id, label, program: 'Revit' }, response);
    },
    async change(batch) {
      const answer = await desk.send(batch);
      if (answer.status !== 'ok' || answer.result.applied !== false) return answer;
      return { status: 'rejected', message: '', result: answer.result };
    },
    note: (entry) => state().appendHistory({ t: new Date().toISOString(), source: 'editor', ...entry }),
    showFailure: (label, reason, options) => showFailure({ document: owner, src, label }, reason, options),
    takeReply({ results = [], revision_after = null }) {
      const readbacks = results.flatMap(({ readback = [] }) => readback);
      if (readbacks.length > 0) {
        const records = new Map(readbacks.map((record) => [String(record.id), record]));
        state().mergeDetails(records, revision_after);
      }
      if (revision_after) state().setRevision(revision_after);
    },
    later(ms, run) {
      const timer = setTimeout(() => {
        timers.delete(timer);
        run();
      }, ms);
      timers.add(timer);
      return () => {
        clearTimeout(timer);
        timers.delete(timer);
      };
    },
  };
  return desk;
}

export const elementCount = (ids: readonly unknown[]): string => countLabel(ids.length, 'element');
