import { toast } from 'sonner';
import type { RevitOpsBatch, RevitOpsReply, RevitOpsResult } from '../../../../shared/cad/revit/operations';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { pause } from '../../../app/backend/pause';
import { isHttpUrl } from '../../../app/tabs/tabKinds';
import { countLabel } from '../../kit/countLabel';
import type { RevitDocStore, RevitHistoryEntry, RevitPendingOp } from '../editorTypes';

/** As long is an edit drawn ahead that Revit has confirmed and no patch has shown. */
export const KEEP_AHEAD_MS = 10_000;
export const LONG_TOAST_MS = 12_000;
const AGAIN_MS = 1000;

/** What all edits of a tab share: how they reach Revit, and how they are told. */
export interface EditDesk {
  readonly store: RevitDocStore;
  readonly src: string;
  readonly owner: Owner;
  /** Whether there is a document that could be changed, open or not. */
  readonly canEdit: boolean;
  /** Never rejects. */
  ask(call: () => Promise<RevitOpsResult>): Promise<RevitOpsResult>;
  send(batch: RevitOpsBatch): Promise<RevitOpsResult>;
  note(entry: Omit<RevitHistoryEntry, 't' | 'source'>): void;
  /** Takes over what Revit read back, and where the document stands by now. */
  takeReply(reply: RevitOpsReply): void;
  /** Not at all once the tab is closed. */
  later(ms: number, run: () => void): Stop;
  hold(op: RevitPendingOp, kind: 'Edit' | 'Placement', discard: () => void): void;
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
        if (result.status === 'dialog') store.setState({ dialog: result.message });
        else if (result.status === 'ok' && state().dialog !== null) store.setState({ dialog: null });
        return result;
      } catch (error) {
        return { status: 'failed', code: 'failed', httpStatus: 0, message: coreErrorMessage(error) };
      }
    },
    async send(batch) {
      const result = await desk.ask(() => dolva.revit.ops(src, batch));
      if (!isCutOff(result)) return result;
      // Revit may have done it: under the same key it only tells so once more.
      await pause(AGAIN_MS, new AbortController().signal);
      return desk.ask(() => dolva.revit.ops(src, batch));
    },
    note: (entry) => state().appendHistory({ t: new Date().toISOString(), source: 'editor', ...entry }),
    takeReply({ results = [], revision_after = null }) {
      const told = results.flatMap(({ readback = [] }) => readback);
      if (told.length > 0) {
        const records = new Map(told.map((record) => [String(record.id), record]));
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
    hold(op, kind, discard) {
      state().queuePending(op);
      const waiting = `${state().pendingOps.length} pending`;
      toast.message(`Dolva is working in this model. ${kind} queued (${waiting})`, {
        description: op.label,
        action: { label: 'Discard', onClick: discard },
      });
    },
  };
  return desk;
}

/** The connection ended before an answer came. */
const isCutOff = (result: RevitOpsResult): boolean =>
  result.status === 'failed' && result.code === 'unreachable';

/** Whether Revit has not even looked at what was sent. */
export const isUnseen = (result: RevitOpsResult): boolean =>
  result.status === 'offline' ||
  result.status === 'dialog' ||
  result.status === 'unauthorized' ||
  isCutOff(result);

export const elementCount = (ids: readonly unknown[]): string => countLabel(ids.length, 'element');
