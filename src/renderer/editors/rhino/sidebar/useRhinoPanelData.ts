import { useEffect, useMemo, useState } from 'react';
import { toast } from 'sonner';
import type { RhinoOp } from '../../../../shared/cad/rhino/operations';
import type { RhinoPanelName, RhinoPanels } from '../../../../shared/cad/rhino/panels';
import { useRhino, useRhinoState } from '../editorContext';

const RHINO_PANEL_POLL_MS = 3000;

export interface RhinoPanelReads<Name extends RhinoPanelName> {
  /** Null until the data has been read, and while the document is not open in Rhino. */
  readonly data: RhinoPanels[Name] | null;
  readonly live: boolean;
  /** Sends an edit and then reads the panel again, even if the edit has failed. */
  change(label: string, operations: readonly RhinoOp[]): Promise<void>;
  /**
   * Sends an edit that depends on the data of the panel. `operationsOf` receives the current data from Rhino,
   * which may be newer than what is shown. Returns false if the edit has failed for good.
   */
  changeBy(
    label: string,
    operationsOf: (now: RhinoPanels[Name]) => readonly RhinoOp[] | null,
  ): Promise<boolean>;
  /** Stops updates of the data while the user is typing. */
  setTyping(isTyping: boolean): void;
}

/** Reads the data of a panel from Rhino every few seconds. */
export function useRhinoPanelData<Name extends RhinoPanelName>(name: Name): RhinoPanelReads<Name> {
  const { src, edits } = useRhino();
  const live = useRhinoState(({ tier }) => tier === 'live');
  const [data, setData] = useState<RhinoPanels[Name] | null>(null);

  const reads = useMemo(() => {
    let isTyping = false;
    let lastRequest = 0;
    let shownRequest = 0;
    async function read(): Promise<RhinoPanels[Name] | null> {
      const answer = await dolva.rhino.panel(src, name).catch(() => null);
      // The type of the data depends on the name of the panel.
      return answer?.status === 'ok' ? ((answer.result.data ?? null) as RhinoPanels[Name] | null) : null;
    }
    async function reload(): Promise<void> {
      lastRequest += 1;
      const request = lastRequest;
      const now = await read();
      // Responses may arrive out of order.
      if (now === null || isTyping || request < shownRequest) return;
      shownRequest = request;
      setData(now);
    }
    async function changeBy(
      label: string,
      operationsOf: (now: RhinoPanels[Name]) => readonly RhinoOp[] | null,
    ): Promise<boolean> {
      const now = await edits.prepare(read());
      if (now === null) {
        edits.offerRetry(
          `${label}: Rhino did not answer. Try again in a moment.`,
          () => void changeBy(label, operationsOf),
        );
        return true;
      }
      const operations = operationsOf(now);
      if (!operations) toast.message(`${label}: the data has changed in Rhino. Check it and try again.`);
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
      /** Removes the data and ignores pending responses. */
      clear() {
        shownRequest = lastRequest + 1;
        setData(null);
      },
    };
  }, [src, edits, name]);

  useEffect(() => {
    if (!live) return;
    let isEnded = false;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const poll = async () => {
      await reads.reload();
      // The pause begins after the response, so that a slow Rhino has time for other requests.
      if (!isEnded) timer = setTimeout(() => void poll(), RHINO_PANEL_POLL_MS);
    };
    void poll();
    return () => {
      isEnded = true;
      clearTimeout(timer);
      reads.clear();
    };
  }, [live, reads]);

  return { data, live, ...reads };
}
