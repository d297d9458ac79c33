import { useMemo, useState } from 'react';
import type { RhinoLayer } from '../../../../../shared/cad/rhino/document';
import type { RhinoLayerChanges, RhinoLayerOp } from '../../../../../shared/cad/rhino/operations';
import { replyOf } from '../../../kit/edits/outcome';
import { useRhino, useRhinoState } from '../../editorContext';
import { toggledIn } from '../../sidebar/kit/values';
import {
  flattenRhinoLayers,
  type LayerView,
  layerContents,
  layersBetween,
  newLayerName,
  visibleLayers,
  withSublayers,
} from './layerRows';

const NO_LAYERS: readonly RhinoLayer[] = [];

interface LayerDraft {
  readonly name: string;
  /** Id of the parent layer, or null at the top level. */
  readonly parent: string | null;
}

export type LayersModel = ReturnType<typeof useLayers>;

/** Provides the state of the Layers panel and its actions on the document. */
export function useLayers() {
  const { edits, context } = useRhino();
  const layers = useRhinoState(({ catalog }) => catalog?.layers ?? NO_LAYERS);
  const isLive = useRhinoState(({ tier }) => tier === 'live');
  const objects = useRhinoState((state) => state.objects);
  const selectedObjects = useRhinoState((state) => state.selected);
  const [view, setView] = useState<LayerView>(() => ({
    search: '',
    filters: new Set(),
    sort: 0,
    collapsed: new Set(layers.filter(({ expanded }) => expanded === false).map(({ id }) => id)),
  }));
  const [chosen, choose] = useState<ReadonlySet<string>>(new Set());
  const [anchor, setAnchor] = useState<string | null>(null);
  const [renaming, rename] = useState<string | null>(null);
  /** A new layer that the user is naming, before it exists in Rhino. */
  const [draft, setDraft] = useState<LayerDraft | null>(null);
  const [isMatching, setMatching] = useState(false);

  const rows = useMemo(() => flattenRhinoLayers(layers), [layers]);
  const contents = useMemo(() => layerContents(objects, selectedObjects), [objects, selectedObjects]);
  const shown = useMemo(() => visibleLayers(rows, view, contents), [rows, view, contents]);
  const selected = useMemo(() => layers.filter(({ id }) => chosen.has(id)), [layers, chosen]);

  const send = (label: string, operations: readonly RhinoLayerOp[]) => edits.run(label, operations);

  /** Returns the layers that an action applies to: all selected layers if the given one is among them. */
  const affected = (layer: RhinoLayer): readonly RhinoLayer[] => (chosen.has(layer.id) ? selected : [layer]);

  function changeView(changes: Partial<LayerView>): void {
    setView((current) => ({ ...current, ...changes }));
  }

  function setCollapsed(ids: Iterable<string>, isCollapsed: boolean): void {
    const collapsed = new Set(view.collapsed);
    for (const id of ids) {
      if (isCollapsed) collapsed.add(id);
      else collapsed.delete(id);
    }
    changeView({ collapsed });
  }

  return {
    layers,
    rows,
    shown,
    selected,
    chosen,
    contents,
    view,
    renaming,
    draft,
    isMatching,
    isLive,
    changeView,
    setCollapsed,
    choose,
    rename,
    setMatching,
    send,
    hasSelectedObjects: selectedObjects.size > 0,

    click(
      layer: RhinoLayer,
      { shiftKey, ctrlKey, metaKey }: Record<'shiftKey' | 'ctrlKey' | 'metaKey', boolean>,
    ) {
      const { id } = layer;
      if (isMatching) {
        setMatching(false);
        const targets = selected.map((one) => one.id).filter((one) => one !== id);
        if (targets.length > 0) {
          void send('Match layer properties', [{ op: 'rh.layer.match', source: id, targets }]);
        }
        return;
      }
      if (shiftKey && anchor !== null) {
        choose(new Set(layersBetween(shown, anchor, id)));
        return;
      }
      choose(ctrlKey || metaKey ? toggledIn(chosen, id) : new Set([id]));
      setAnchor(id);
    },

    update: (layer: RhinoLayer, label: string, changes: RhinoLayerChanges) =>
      void send(
        label,
        affected(layer).map(({ id }) => ({ op: 'rh.layer.update', id, ...changes })),
      ),

    updateAlone: ({ id }: RhinoLayer, label: string, changes: RhinoLayerChanges) =>
      void send(label, [{ op: 'rh.layer.update', id, ...changes }]),

    /** Opens the name field before Rhino responds, so that text typed next doesn't go to the command line. */
    beginNew(parent?: RhinoLayer): void {
      if (parent) setCollapsed([parent.id], false);
      setDraft({ name: newLayerName(layers), parent: parent?.id ?? null });
    },

    async create({ name, parent }: LayerDraft): Promise<void> {
      setDraft(null);
      const operation = { op: 'rh.layer.create', name } as const;
      const outcome =
        parent === null
          ? await send('New layer', [operation])
          : await send('New sublayer', [{ ...operation, parent }]);
      const createdId = replyOf(outcome)?.results?.[0]?.layer;
      if (createdId === undefined) return;
      choose(new Set([createdId]));
      setAnchor(createdId);
    },

    remove(removed: readonly RhinoLayer[]): void {
      const ids = new Set(removed.map(({ id }) => id));
      // Deletes sublayers first, because deleting a layer also deletes its sublayers.
      const operations = rows.flatMap(({ layer: { id } }) =>
        ids.has(id) ? [{ op: 'rh.layer.delete', id } as const] : [],
      );
      void send('Delete layer', operations.reverse());
    },

    selectObjects(on: readonly RhinoLayer[], isDeep = false): void {
      const ids = new Set(on.map(({ id }) => id));
      const wanted = isDeep ? withSublayers(rows, ids) : ids;
      const found = [...objects.values()].filter(({ layer }) => layer !== null && wanted.has(layer));
      context.select(found.map(({ id }) => id));
    },

    moveObjects: ({ id: layer }: RhinoLayer) =>
      void edits.run('Change object layer', [
        { op: 'rh.attributes', ids: [...selectedObjects], set: { layer } },
      ]),

    copyObjects: ({ id: layer }: RhinoLayer) =>
      void edits.run('Copy objects to layer', [{ op: 'rh.copy_to_layer', ids: [...selectedObjects], layer }]),
  };
}
