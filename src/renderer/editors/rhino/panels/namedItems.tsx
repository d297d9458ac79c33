import { useRhino, useRhinoState } from '../editorContext';
import { rhinoToViewer } from '../scene/frame';
import type { RhinoMenuItem } from '../sidebar/kit/RhinoContextMenu';
import { useRhinoPanelData } from '../sidebar/useRhinoPanelData';
import { LivePanel } from './LivePanel';
import { AddByName, RhinoNamedList } from './RhinoNamedList';
import { rowOf } from './rowOf';

const item = (label: string, onClick: () => unknown): RhinoMenuItem => ({
  label,
  onClick: () => void onClick(),
});

export function RhinoNamedViewsPanel() {
  const { engine, scene, store } = useRhino();
  const { data, change, changeBy } = useRhinoPanelData('named_views');

  /** Restores a named view in the active view of the tab, and then in Rhino. */
  function restore(name: string): void {
    const view = data?.find((each) => each.name === name);
    if (!view) return;
    const { activeView } = store.getState();
    const { frame } = scene();
    engine()?.setProjection(activeView, view.parallel);
    engine()?.setCamera(activeView, {
      position: rhinoToViewer(frame, view.camera),
      target: rhinoToViewer(frame, view.target),
      ...(!view.parallel && { lens: view.lens_mm }),
    });
    void changeBy(
      'Restore view',
      rowOf(name, (index) => ({ op: 'rh.namedview.restore', index })),
    );
  }

  return (
    <LivePanel title="Named Views" data={data}>
      <AddByName
        title="Save Rhino's active view"
        placeholder="View name"
        onSubmit={(name) => void change('Save view', [{ op: 'rh.namedview.save', name }])}
      />
      <RhinoNamedList
        rows={(data ?? []).map(({ name, parallel, lens_mm }) => ({
          key: name,
          name,
          note: parallel ? 'Parallel' : `${Math.round(lens_mm)} mm`,
        }))}
        onApply={restore}
        onRename={(old, name) =>
          void changeBy(
            'Rename view',
            rowOf(old, (index) => ({ op: 'rh.namedview.rename', index, name })),
          )
        }
        menu={(name) => [
          item('Restore', () => restore(name)),
          item('Delete', () =>
            changeBy(
              'Delete view',
              rowOf(name, (index) => ({ op: 'rh.namedview.delete', index })),
            ),
          ),
        ]}
      />
    </LivePanel>
  );
}

export function RhinoNamedCPlanesPanel() {
  const { data, change, changeBy } = useRhinoPanelData('named_cplanes');
  const restore = (name: string) =>
    void changeBy(
      'Restore construction plane',
      rowOf(name, (index) => ({ op: 'rh.namedcplane.restore', index })),
    );
  return (
    <LivePanel title="Named CPlanes" data={data}>
      <AddByName
        title="Save Rhino's active construction plane"
        placeholder="Plane name"
        onSubmit={(name) => void change('Save construction plane', [{ op: 'rh.namedcplane.save', name }])}
      />
      <RhinoNamedList
        rows={(data ?? []).map(({ name, origin }) => ({
          key: name,
          name,
          note: origin.map((value) => value.toFixed(1)).join(', '),
        }))}
        onApply={restore}
        onRename={(old, name) =>
          void changeBy(
            'Rename construction plane',
            rowOf(old, (index) => ({ op: 'rh.namedcplane.rename', index, name })),
          )
        }
        menu={(name) => [
          item('Restore', () => restore(name)),
          item('Delete', () =>
            changeBy(
              'Delete construction plane',
              rowOf(name, (index) => ({ op: 'rh.namedcplane.delete', index })),
            ),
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
    <LivePanel title="Named Positions" data={data}>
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
    <LivePanel title="Layer States" data={data}>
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
