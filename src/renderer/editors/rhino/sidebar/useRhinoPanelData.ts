import { useEffect, useMemo, useState } from 'react';
import { toast } from 'sonner';
import type { RhinoOp } from '../../../../shared/cad/rhino/operations';
import type { RhinoPanelName, RhinoPanels } from '../../../../shared/cad/rhino/panels';
import { useRhino, useRhinoState } from '../editorContext';

const RHINO_PANEL_POLL_MS = 3000;

export interface RhinoPanelReads<Name extends RhinoPanelName> {
  /** Null until it was read, and while Rhino doesn't have the document open. */
  readonly data: RhinoPanels[Name] | null;
  readonly live: boolean;
  /** Sends an edit, and reads the panel again whatever came of it. */
  change(label: string, operations: readonly RhinoOp[]): Promise<void>;
  /**
   * For what hangs on the panel's content: made of what Rhino has by now, which may be newer than what is shown.
   * Answers false when nothing will come of it.
   */
  changeBy(
    label: string,
    operationsOf: (now: RhinoPanels[Name]) => readonly RhinoOp[] | null,
  ): Promise<boolean>;
  /** While somebody types, nothing that is read takes the place of the data. */
  setTyping(isTyping: boolean): void;
}

/** Keeps what Rhino tells for a panel, read anew every few seconds. */
export function useRhinoPanelData<Name extends RhinoPanelName>(name: Name): RhinoPanelReads<Name> {
  const { src, edits } = useRhino();
  const live = useRhinoState(({ tier }) => tier === 'live');
  const [data, setData] = useState<RhinoPanels[Name] | null>(null);

  const reads = useMemo(() => {
    let isTyping = false;
    let asked = 0;
    let shown = 0;
    async function read(): Promise<RhinoPanels[Name] | null> {
      const answer = await dolva.rhino.panel(src, name).catch(() => null);
      // Each panel is answered with its own record.
      return answer?.status === 'ok' ? ((answer.result.data ?? null) as RhinoPanels[Name] | null) : null;
    }
    async function reload(): Promise<void> {
      asked += 1;
      const at = asked;
      const now = await read();
      // A slow answer may come after a later one.
      if (now === null || isTyping || at < shown) return;
      shown = at;
      setData(now);
    }
    async function changeBy(
      label: string,
      operationsOf: (now: RhinoPanels[Name]) => readonly RhinoOp[] | null,
    ): Promise<boolean> {
      const now = await read();
      if (now === null) {
        edits.offerRetry(
          `${label}: Rhino did not answer. Try again in a moment.`,
          () => void changeBy(label, operationsOf),
        );
        return true;
      }
      const operations = operationsOf(now);
      if (!operations) toast.message(`${label}: this has changed in Rhino meanwhile. Look again.`);
      const outcome = operations && (await edits.run(label, operations));
      await reload();
      return outcome !== null && (outcome.status !== 'refused' || outcome.isUnseen);
    }
    return {
      reload,
      async change(label: string, operations: readonly RhinoOp[]): Promise<void> {
        await edits.run(label, operations);
        await reload();
      },
      changeBy,
      setTyping(next: boolean) {
        isTyping = next;
      },
      /** What is still on its way counts no more. */
      clear() {
        shown = asked + 1;
        setData(null);
      },
    };
  }, [src, edits, name]);

  useEffect(() => {
    if (!live) return;
    void reads.reload();
    const timer = setInterval(() => void reads.reload(), RHINO_PANEL_POLL_MS);
    return () => {
      clearInterval(timer);
      reads.clear();
    };
  }, [live, reads]);

  return { data, live, ...reads };
}
