import { useEffect, useMemo, useRef, useState } from 'react';
import type { RhinoObject, RhinoObjectDetails } from '../../../../../shared/cad/rhino/document';
import type { RhinoAttributeChanges } from '../../../../../shared/cad/rhino/operations';
import { useRhino, useRhinoState } from '../../editorContext';

/** Of more objects the attributes aren't read. */
const MOST_DETAILS = 50;

/** The selected objects that the document has. */
export function useSelectedObjects(): readonly RhinoObject[] {
  const selected = useRhinoState((state) => state.selected);
  const objects = useRhinoState((state) => state.objects);
  return useMemo(
    () => Array.from(selected, (id) => objects.get(id)).filter((object) => object !== undefined),
    [selected, objects],
  );
}

/** Has the attributes of the selected objects read, again after each change of them. */
export function useDetailsReads(records: readonly RhinoObject[]): void {
  const { src, store } = useRhino();
  const isLive = useRhinoState(({ tier }) => tier === 'live');
  const details = useRhinoState((state) => state.details);
  const selected = useRhinoState((state) => state.selected);
  /** By their records, which are new after each change. What Rhino left out is asked for with the next selection. */
  const asked = useRef({ selected, records: new WeakSet<RhinoObject>() });
  useEffect(() => {
    if (!isLive || records.length > MOST_DETAILS) return;
    if (asked.current.selected !== selected) asked.current = { selected, records: new WeakSet() };
    const known = asked.current.records;
    const missing = records.filter((record) => !details.has(record.id) && !known.has(record));
    if (missing.length === 0) return;
    for (const record of missing) known.add(record);
    const read = async () => {
      const ids = missing.map(({ id }) => id);
      const answer = await dolva.rhino.details(src, ids).catch(() => null);
      if (answer?.status === 'ok') store.getState().setDetails(answer.result.objects ?? []);
      else for (const record of missing) known.delete(record);
    };
    void read();
  }, [isLive, records, details, selected, src, store]);
}

export interface SelectionAttributes {
  readonly records: readonly RhinoObject[];
  readonly ids: readonly string[];
  readonly loaded: readonly RhinoObjectDetails[];
  /** Empty until those of all objects are there. */
  readonly attributes: readonly RhinoObjectDetails['attributes'][];
  readonly live: boolean;
  /** Whether the attributes can be changed. */
  readonly ready: boolean;
  /** Of all selected objects. */
  set(label: string, changes: RhinoAttributeChanges): void;
}

export function useRhinoSelectionAttributes(): SelectionAttributes {
  const { edits } = useRhino();
  const records = useSelectedObjects();
  const details = useRhinoState((state) => state.details);
  const live = useRhinoState(({ tier }) => tier === 'live');
  // While changed objects are read anew their fields keep what they had: a disabled one would lose the keyboard.
  const [before, setBefore] = useState(details);
  const isWhole = records.every(({ id }) => details.has(id));
  useEffect(() => {
    if (isWhole) setBefore(details);
  }, [isWhole, details]);

  const loaded = records
    .map(({ id }) => details.get(id) ?? before.get(id))
    .filter((record) => record !== undefined);
  const attributes = loaded.length === records.length ? loaded.map((record) => record.attributes) : [];
  const ids = records.map(({ id }) => id);
  return {
    records,
    ids,
    loaded,
    attributes,
    live,
    ready: live && attributes.length > 0,
    set: (label, changes) => void edits.run(label, [{ op: 'rh.attributes', ids, set: changes }]),
  };
}
