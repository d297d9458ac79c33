import type { RevitOpsBatch, RevitOpsReply, RevitOpsResult } from '../../../../shared/cad/revit/operations';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { isHttpUrl } from '../../../app/tabs/tabKinds';
import { countLabel } from '../../../kit/text';
import { repeatIfLost } from '../../kit/edits/lostAnswer';
import { type FailureOptions, tellFailure } from '../../kit/edits/tellFailure';
import type { RevitDocStore, RevitHistoryEntry } from '../editorTypes';
import { isLostAnswer } from './messages';

/** As long is an edit drawn ahead that Revit has confirmed and no patch has shown. */
export const KEEP_AHEAD_MS = 10_000;
export const LONG_TOAST_MS = 12_000;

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
  /** What Revit answered and did not apply counts as rejected. */
  change(batch: RevitOpsBatch): Promise<RevitOpsResult>;
  note(entry: Omit<RevitHistoryEntry, 't' | 'source'>): void;
  /** Tells the user why an edit came to nothing. */
  tellFailure(label: string, reason: string, options?: FailureOptions): void;
  /** Takes over what Revit read back, and where the document stands by now. */
  takeReply(reply: RevitOpsReply): void;
  /** Not at all once the tab is closed. */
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
    send: (batch) => repeatIfLost(() => desk.ask(() => dolva.revit.ops(src, batch)), isLostAnswer),
    async change(batch) {
      const answer = await desk.send(batch);
      if (answer.status !== 'ok' || answer.result.applied !== false) return answer;
      return { status: 'rejected', message: '', result: answer.result };
    },
    note: (entry) => state().appendHistory({ t: new Date().toISOString(), source: 'editor', ...entry }),
    tellFailure: (label, reason, options) => tellFailure({ document: owner, src, label }, reason, options),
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
  };
  return desk;
}

export const elementCount = (ids: readonly unknown[]): string => countLabel(ids.length, 'element');
