import { ListRestart } from 'lucide-react';
import { useRhino, useRhinoState } from '../editorContext';
import { RhinoColorSwatch } from '../sidebar/kit/fields';
import { RhinoIconButton, RhinoPanelHint } from '../sidebar/kit/frame';
import { useRhinoPanelData } from '../sidebar/useRhinoPanelData';
import { LivePanel } from './LivePanel';
import { parseLinetype } from './parseLinetype';
import { AddByName, RhinoNamedList } from './RhinoNamedList';
import { rowOf } from './rowOf';

export function RhinoLinetypesPanel() {
  const { data, change, changeBy } = useRhinoPanelData('linetypes');
  const setCurrent = (name: string) =>
    void changeBy(
      'Current linetype',
      rowOf(name, (index) => ({ op: 'rh.linetype.current', index })),
    );

  function create(text: string): void {
    const linetype = parseLinetype(text);
    if (linetype) void change('New linetype', [{ op: 'rh.linetype.create', ...linetype }]);
  }

  return (
    <LivePanel title="Linetypes" data={data}>
      <AddByName
        title="New linetype: a name, then a pattern like 1,0.5"
        placeholder="Name, pattern: Dash, 1, 0.5"
        onSubmit={create}
      >
        <RhinoIconButton
          title="Load Rhino's default linetypes"
          onClick={() => void change('Load linetypes', [{ op: 'rh.linetype.defaults' }])}
        >
          <ListRestart aria-hidden="true" />
        </RhinoIconButton>
      </AddByName>
      <RhinoNamedList
        rows={(data ?? []).map(({ name, pattern, current }) => ({
          key: name,
          name,
          note: pattern,
          bold: current,
        }))}
        onApply={setCurrent}
        menu={(name) => [
          { label: 'Set Current', onClick: () => setCurrent(name) },
          {
            label: 'Delete',
            onClick: () =>
              void changeBy(
                'Delete linetype',
                rowOf(name, (index) => ({ op: 'rh.linetype.delete', index })),
              ),
          },
        ]}
      />
    </LivePanel>
  );
}

export function RhinoMaterialsPanel() {
  const { edits, context } = useRhino();
  const { data, change } = useRhinoPanelData('materials');
  const hasSelection = useRhinoState(({ selected }) => selected.size > 0);
  return (
    <LivePanel title="Materials" data={data}>
      <AddByName
        title="New material"
        placeholder="Material name"
        onSubmit={(name) => void change('New material', [{ op: 'rh.material.create', name }])}
      />
      <RhinoNamedList
        rows={(data ?? []).map(({ id, name, type, color }) => ({
          key: id,
          name,
          note: type,
          swatch: (
            <RhinoColorSwatch
              title={`${name} colour`}
              color={color}
              onChange={(picked) =>
                void change('Material colour', [{ op: 'rh.material.update', id, color: picked }])
              }
            />
          ),
        }))}
        onRename={(id, name) => void change('Rename material', [{ op: 'rh.material.update', id, name }])}
        menu={(id) => [
          {
            label: 'Assign to Selection',
            disabled: !hasSelection,
            onClick: () =>
              void edits.run('Material', [
                { op: 'rh.attributes', ids: context.selection(), set: { render_material: id } },
              ]),
          },
          {
            label: 'Delete',
            onClick: () => void change('Delete material', [{ op: 'rh.material.delete', id }]),
          },
        ]}
      />
    </LivePanel>
  );
}

export function RhinoBlocksPanel() {
  const { data, change } = useRhinoPanelData('blocks');
  return (
    <LivePanel title="Block Definitions" data={data}>
      {data?.length === 0 && <RhinoPanelHint>This model has no block definitions.</RhinoPanelHint>}
      <RhinoNamedList
        rows={(data ?? []).map(({ id, name, instances }) => ({
          key: id,
          name,
          note: instances === 1 ? '1 instance' : `${instances} instances`,
        }))}
        onRename={(id, name) => void change('Rename block', [{ op: 'rh.block.rename', id, name }])}
        menu={(id) => [
          { label: 'Delete', onClick: () => void change('Delete block', [{ op: 'rh.block.delete', id }]) },
        ]}
      />
    </LivePanel>
  );
}

export function RhinoLayoutsPanel() {
  const { data } = useRhinoPanelData('layouts');
  return (
    <LivePanel title="Layouts" data={data}>
      {data?.length === 0 && <RhinoPanelHint>This model has no layouts.</RhinoPanelHint>}
      <RhinoNamedList
        rows={(data ?? []).map(({ id, name, width, height }) => ({
          key: id,
          name,
          note: `${width} × ${height}`,
        }))}
      />
    </LivePanel>
  );
}
