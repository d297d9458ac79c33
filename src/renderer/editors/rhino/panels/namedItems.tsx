import { useRhino, useRhinoState } from '../editorContext';
import { rhinoToViewer } from '../scene/frame';
import type { RhinoMenuItem } from '../sidebar/kit/RhinoContextMenu';
import { useRhinoPanelData } from '../sidebar/useRhinoPanelData';
import { LivePanel } from './LivePanel';
import { AddByName, RhinoNamedList } from './RhinoNamedList';

const item = (label: string, onClick: () => unknown): RhinoMenuItem => ({
  label,
  onClick: () => void onClick(),
});

export function RhinoNamedViewsPanel() {
  const { engine, scene, store } = useRhino();
  const { data, change } = useRhinoPanelData('named_views');

  /** First in the active view here, then in Rhino. */
  function restore(key: string): void {
    const view = data?.find(({ index }) => index === Number(key));
    if (!view) return;
    const { activeView } = store.getState();
    const { frame } = scene();
    engine()?.setProjection(activeView, view.parallel);
    engine()?.setCamera(activeView, {
      position: rhinoToViewer(frame, view.camera),
      target: rhinoToViewer(frame, view.target),
      ...(!view.parallel && { lens: view.lens_mm }),
    });
    void change('Restore view', [{ op: 'rh.namedview.restore', index: view.index }]);
  }

  return (
    <LivePanel title="Named Views">
      <AddByName
        title="Save Rhino's active view"
        placeholder="View name"
        onSubmit={(name) => void change('Save view', [{ op: 'rh.namedview.save', name }])}
      />
      <RhinoNamedList
        rows={(data ?? []).map(({ index, name, parallel, lens_mm }) => ({
          key: `${index}`,
          name,
          note: parallel ? 'Parallel' : `${Math.round(lens_mm)} mm`,
        }))}
        onApply={restore}
        onRename={(key, name) =>
          void change('Rename view', [{ op: 'rh.namedview.rename', index: Number(key), name }])
        }
        menu={(key) => [
          item('Restore', () => restore(key)),
          item('Delete', () => change('Delete view', [{ op: 'rh.namedview.delete', index: Number(key) }])),
        ]}
      />
    </LivePanel>
  );
}

export function RhinoNamedCPlanesPanel() {
  const { data, change } = useRhinoPanelData('named_cplanes');
  const restore = (key: string) =>
    void change('Restore construction plane', [{ op: 'rh.namedcplane.restore', index: Number(key) }]);
  return (
    <LivePanel title="Named CPlanes">
      <AddByName
        title="Save Rhino's active construction plane"
        placeholder="Plane name"
        onSubmit={(name) => void change('Save construction plane', [{ op: 'rh.namedcplane.save', name }])}
      />
      <RhinoNamedList
        rows={(data ?? []).map(({ index, name, origin }) => ({
          key: `${index}`,
          name,
          note: origin.map((value) => value.toFixed(1)).join(', '),
        }))}
        onApply={restore}
        onRename={(key, name) =>
          void change('Rename construction plane', [
            { op: 'rh.namedcplane.rename', index: Number(key), name },
          ])
        }
        menu={(key) => [
          item('Restore', () => restore(key)),
          item('Delete', () =>
            change('Delete construction plane', [{ op: 'rh.namedcplane.delete', index: Number(key) }]),
          ),
        ]}
      />
    </LivePanel>
  );
}

export function RhinoNamedPositionsPanel() {
  const { context } = useRhino();
  const { data, change } = useRhinoPanelData('named_positions');
  const hasSelection = useRhinoState(({ selected }) => selected.size > 0);
  const restore = (id: string) => void change('Restore position', [{ op: 'rh.namedposition.restore', id }]);
  return (
    <LivePanel title="Named Positions">
      <AddByName
        title={hasSelection ? 'Save the selected objects’ position' : 'Select objects first'}
        placeholder="Position name"
        disabled={!hasSelection}
        onSubmit={(name) =>
          void change('Save position', [{ op: 'rh.namedposition.save', name, ids: context.selection() }])
        }
      />
      <RhinoNamedList
        rows={(data ?? []).map(({ id, name, objects }) => ({
          key: id,
          name,
          note: objects === 1 ? '1 object' : `${objects} objects`,
        }))}
        onApply={restore}
        onRename={(id, name) => void change('Rename position', [{ op: 'rh.namedposition.rename', id, name }])}
        menu={(id) => [
          item('Restore', () => restore(id)),
          item('Update', () => change('Update position', [{ op: 'rh.namedposition.update', id }])),
          item('Delete', () => change('Delete position', [{ op: 'rh.namedposition.delete', id }])),
        ]}
      />
    </LivePanel>
  );
}

export function RhinoLayerStatesPanel() {
  const { data, change } = useRhinoPanelData('layer_states');
  const restore = (name: string) =>
    void change('Restore layer state', [{ op: 'rh.layerstate.restore', name }]);
  return (
    <LivePanel title="Layer States">
      <AddByName
        title="Save the current layer state"
        placeholder="State name"
        onSubmit={(name) => void change('Save layer state', [{ op: 'rh.layerstate.save', name }])}
      />
      <RhinoNamedList
        rows={(data ?? []).map((name) => ({ key: name, name }))}
        onApply={restore}
        onRename={(name, to) => void change('Rename layer state', [{ op: 'rh.layerstate.rename', name, to }])}
        menu={(name) => [
          item('Restore', () => restore(name)),
          item('Delete', () => change('Delete layer state', [{ op: 'rh.layerstate.delete', name }])),
        ]}
      />
    </LivePanel>
  );
}
