import { useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import type { RhinoObject, RhinoObjectDetails } from '../../../../../shared/cad/rhino/document';
import type { RhinoAttributeChanges, RhinoExpectation } from '../../../../../shared/cad/rhino/operations';
import { CoalescedTask } from '../../../kit/CoalescedTask';
import { useRhino, useRhinoState } from '../../editorContext';

/** Maximum number of selected objects for which attributes are read. */
export const MAX_DETAILS = 50;
const RETRY_MS = 3000;

/** Keyed by object record. A changed object gets a new record, so its attributes are read again. */
const detailsOf = new WeakMap<RhinoObject, RhinoObjectDetails>();
/** Counts updates of `detailsOf`, so that the panels render again. */
const arrivals = createStore(() => ({ count: 0 }));

function keepDetails(records: readonly RhinoObject[], details: readonly RhinoObjectDetails[]): void {
  const byId = new Map(details.map((each) => [each.id, each]));
  for (const record of records) {
    const read = byId.get(record.id);
    if (read) detailsOf.set(record, read);
  }
  arrivals.setState(({ count }) => ({ count: count + 1 }));
}

/** Returns the selected objects that exist in the document. */
export function useSelectedObjects(): readonly RhinoObject[] {
  const selected = useRhinoState((state) => state.selected);
  const objects = useRhinoState((state) => state.objects);
  return useMemo(
    () => Array.from(selected, (id) => objects.get(id)).filter((object) => object !== undefined),
    [selected, objects],
  );
}

/** Reads the attributes of the selected objects, and reads them again after each change. */
export function useDetailsReads(records: readonly RhinoObject[]): void {
  const { src } = useRhino();
  const isLive = useRhinoState(({ tier }) => tier === 'live');
  const wanted = useRef(records);
  const reading = useMemo(() => {
    let retryTimer: ReturnType<typeof setTimeout> | undefined;
    const task = new CoalescedTask(async () => {
      clearTimeout(retryTimer);
      if (wanted.current.length > MAX_DETAILS) return;
      const missing = wanted.current.filter((record) => !detailsOf.has(record));
      if (missing.length === 0) return;
      const ids = missing.map(({ id }) => id);
      const answer = await dolva.rhino.details(src, ids).catch(() => null);
      if (answer?.status === 'ok') keepDetails(missing, answer.result.objects ?? []);
      // Rhino may be busy or show a dialog.
      else retryTimer = setTimeout(() => void task.run(), RETRY_MS);
    });
    return task;
  }, [src]);
  useEffect(() => {
    wanted.current = isLive ? records : [];
    void reading.run();
    return () => {
      wanted.current = [];
    };
  }, [isLive, reading, records]);
}

export interface SelectionAttributes {
  readonly records: readonly RhinoObject[];
  readonly ids: readonly string[];
  readonly loaded: readonly RhinoObjectDetails[];
  /** Attributes of all selected objects. Empty until all of them have been read. */
  readonly attributes: readonly RhinoObjectDetails['attributes'][];
  readonly live: boolean;
  /** Whether more objects are selected than attributes can be read for. */
  readonly isTooLarge: boolean;
  /** Whether the attributes can be changed. */
  readonly ready: boolean;
  /**
   * Changes the attributes of all selected objects, unless somebody else has changed the objects after `since`.
   */
  set(label: string, changes: RhinoAttributeChanges, since?: RhinoExpectation | null): void;
}

export function useRhinoSelectionAttributes(): SelectionAttributes {
  const { edits } = useRhino();
  const records = useSelectedObjects();
  const arrived = useStore(arrivals, ({ count }) => count);
  const live = useRhinoState(({ tier }) => tier === 'live');
  // Fields keep their previous values while changed objects are read again. Disabling a field would remove
  // its focus.
  const [before, setBefore] = useState<ReadonlyMap<string, RhinoObjectDetails>>(new Map());
  // biome-ignore lint/correctness/useExhaustiveDependencies: details may arrive while the records stay the same
  useEffect(() => {
    const details = records.flatMap((record) => detailsOf.get(record) ?? []);
    if (details.length === records.length) setBefore(new Map(details.map((each) => [each.id, each])));
  }, [records, arrived]);

  const loaded = records
    .map((record) => detailsOf.get(record) ?? before.get(record.id))
    .filter((record) => record !== undefined);
  const attributes = loaded.length === records.length ? loaded.map((record) => record.attributes) : [];
  const ids = records.map(({ id }) => id);
  return {
    records,
    ids,
    loaded,
    attributes,
    live,
    isTooLarge: live && records.length > MAX_DETAILS,
    ready: live && attributes.length > 0,
    set: (label, changes, since) =>
      void edits.run(label, [{ op: 'rh.attributes', ids, set: changes }], since),
  };
}
