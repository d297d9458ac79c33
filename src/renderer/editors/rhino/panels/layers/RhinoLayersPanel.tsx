import {
  ArrowDown,
  ArrowUp,
  ArrowUpLeft,
  BoxSelect,
  ChevronDown,
  ChevronRight,
  CircleHelp,
  CornerDownRight,
  Filter,
  ListChecks,
  Menu,
  Plus,
  Trash2,
} from 'lucide-react';
import { Fragment, useRef, useState } from 'react';
import { cn } from '../../../../kit/cn';
import { useRhinoState } from '../../editorContext';
import { RhinoIconButton, RhinoPanelTitle, RhinoPanelToolbar } from '../../sidebar/kit/frame';
import { NameInput } from '../../sidebar/kit/NameInput';
import { PanelSearch } from '../../sidebar/kit/PanelSearch';
import { positionBelow, useRhinoMenu } from '../../sidebar/kit/RhinoContextMenu';
import { toggledIn } from '../../sidebar/kit/values';
import { useSidebar } from '../../sidebar/sidebarContext';
import { rhinoLayerColumns, storeColumns, storedColumns } from './columns';
import { LayerCell } from './LayerCell';
import { filterMenu, layerMenu, rowMenu } from './layerMenus';
import type { LayerRow } from './layerRows';
import { type LayersModel, useLayers } from './useLayers';

export function RhinoLayersPanel() {
  // The initially collapsed layers are known only after loading, so the table is created again then.
  const isLoaded = useRhinoState(({ catalog }) => catalog !== null);
  return <LayersTable key={`${isLoaded}`} />;
}

function LayersTable() {
  const model = useLayers();
  const { openPanel } = useSidebar();
  const [columns, setColumns] = useState(storedColumns);
  const [menu, openMenu] = useRhinoMenu();
  const { view, changeView, isMatching } = model;
  const shownColumns = rhinoLayerColumns.filter(({ id }) => columns.has(id));

  function toggleColumn(id: string): void {
    const next = toggledIn(columns, id);
    setColumns(next);
    storeColumns(next);
  }

  function openRowMenu({ layer }: LayerRow, at: { x: number; y: number }): void {
    const isChosen = model.chosen.has(layer.id);
    if (!isChosen) model.choose(new Set([layer.id]));
    openMenu(at, rowMenu(model, layer, isChosen ? model.selected : [layer]));
  }

  return (
    <>
      <RhinoPanelTitle>Layers</RhinoPanelTitle>
      <LayersToolbar
        model={model}
        onFilter={(button) => openMenu(positionBelow(button), filterMenu(model))}
        onMenu={(button) => openMenu(positionBelow(button), layerMenu(model, openPanel))}
      />
      <PanelSearch value={view.search} onChange={(search) => changeView({ search })} />
      {isMatching && (
        <p role="status" className="bg-accent-soft px-2 py-1 text-sm">
          Click the layer to match…
        </p>
      )}
      <div className="min-h-0 flex-1 overflow-auto [&::-webkit-scrollbar-corner]:bg-transparent">
        <table className="w-max border-separate border-spacing-0 text-sm">
          <thead>
            <tr
              className="[&>th]:sticky [&>th]:top-0 [&>th]:z-10 [&>th]:border-b [&>th]:bg-surface"
              onContextMenu={(event) => {
                event.preventDefault();
                openMenu(
                  { x: event.clientX, y: event.clientY },
                  rhinoLayerColumns.map(({ id, label }) => ({
                    label,
                    checked: columns.has(id),
                    onClick: () => toggleColumn(id),
                  })),
                );
              }}
            >
              <th className="left-0 z-20! h-5.5 w-37.5 p-0 text-left font-normal">
                <button
                  type="button"
                  className="flex h-full w-37.5 items-center gap-1 px-2 text-ink-2"
                  disabled={view.sort === 0}
                  onClick={() => changeView({ sort: view.sort === 1 ? -1 : 1 })}
                >
                  Layer
                  {view.sort !== 0 && (
                    <ChevronDown
                      aria-hidden="true"
                      className={cn('size-3', view.sort === -1 && 'rotate-180')}
                    />
                  )}
                </button>
              </th>
              {shownColumns.map(({ id, label, width, ...rest }) => (
                <th
                  key={id}
                  title={label}
                  aria-label={label}
                  className="truncate p-0 text-left font-normal text-ink-2"
                  style={{ minWidth: width, maxWidth: width }}
                >
                  {'header' in rest && rest.header}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {model.shown.map((row) => {
              const { layer } = row;
              const isChosen = model.chosen.has(layer.id);
              return (
                <Fragment key={layer.id}>
                  <tr
                    data-rhino-layer={layer.name}
                    aria-selected={isChosen}
                    className={cn(
                      'h-5.5',
                      isChosen ? 'bg-[#2f6fdb] text-white' : 'bg-surface hover:bg-sunken',
                    )}
                    onContextMenu={(event) => {
                      event.preventDefault();
                      openRowMenu(row, { x: event.clientX, y: event.clientY });
                    }}
                  >
                    <td className="sticky left-0 z-1 w-37.5 bg-inherit p-0">
                      <LayerName row={row} model={model} />
                    </td>
                    {shownColumns.map(({ id, width }) => (
                      <td key={id} className="p-0" style={{ minWidth: width, maxWidth: width }}>
                        <span className="flex items-center">
                          <LayerCell column={id} layer={layer} model={model} />
                        </span>
                      </td>
                    ))}
                  </tr>
                  {model.draft?.parent === layer.id && <NewLayerRow model={model} depth={row.depth + 1} />}
                </Fragment>
              );
            })}
            {model.draft && !model.shown.some(({ layer }) => layer.id === model.draft?.parent) && (
              <NewLayerRow model={model} depth={0} />
            )}
          </tbody>
        </table>
      </div>
      {menu}
    </>
  );
}

/** Asks for the name of a new layer. Escape accepts the suggested name. */
function NewLayerRow({ model, depth }: { readonly model: LayersModel; readonly depth: number }) {
  const { draft } = model;
  const typed = useRef<string | null>(null);
  if (!draft) return null;
  return (
    <tr className="h-5.5 bg-surface">
      <td className="sticky left-0 z-1 w-37.5 bg-inherit p-0" style={{ paddingLeft: 22 + 14 * depth }}>
        <NameInput
          label="Layer name"
          name={draft.name}
          onSubmit={(name) => {
            typed.current = name;
          }}
          onDone={() => void model.create({ ...draft, name: typed.current ?? draft.name })}
        />
      </td>
    </tr>
  );
}

function LayerName({ row, model }: { readonly row: LayerRow; readonly model: LayersModel }) {
  const { layer, depth, children } = row;
  const { id, name, path, current } = layer;
  const isCollapsed = model.view.collapsed.has(id);
  const Chevron = isCollapsed ? ChevronRight : ChevronDown;
  return (
    <span className="flex h-5.5 w-37.5 items-center" style={{ paddingLeft: 6 + 14 * depth }}>
      {children > 0 ? (
        <button
          type="button"
          aria-label={isCollapsed ? 'Expand' : 'Collapse'}
          className="flex size-4 shrink-0 items-center justify-center"
          onClick={() => model.setCollapsed([id], !isCollapsed)}
        >
          <Chevron aria-hidden="true" className="size-3" />
        </button>
      ) : (
        <span className="w-4 shrink-0" />
      )}
      {model.renaming === id ? (
        <NameInput
          label="Layer name"
          name={name}
          onSubmit={(typed) => model.updateAlone(layer, 'Rename layer', { name: typed })}
          onDone={() => model.rename(null)}
        />
      ) : (
        <button
          type="button"
          title={path}
          className={cn('focus-inset h-full min-w-0 flex-1 truncate text-left', current && 'font-bold')}
          onClick={(event) => model.click(layer, event)}
          onDoubleClick={() => model.isLive && model.rename(id)}
          onKeyDown={(event) => {
            // Prevents the key from deleting the selected objects of the model.
            if (event.key === 'Delete' || event.key === 'Backspace') event.preventDefault();
          }}
        >
          {name}
        </button>
      )}
    </span>
  );
}

interface LayersToolbarProps {
  readonly model: LayersModel;
  onFilter(button: Element): void;
  onMenu(button: Element): void;
}

function LayersToolbar({ model, onFilter, onMenu }: LayersToolbarProps) {
  const { openPanel } = useSidebar();
  const { isLive, selected } = model;
  const only = selected.length === 1 ? selected[0] : undefined;
  const move = (direction: 'up' | 'down' | 'out') =>
    only && void model.send('Move layer', [{ op: 'rh.layer.move', id: only.id, direction }]);
  const canDelete = isLive && selected.length > 0 && selected.every(({ current }) => !current);
  return (
    <RhinoPanelToolbar>
      <RhinoIconButton title="New Layer" disabled={!isLive} onClick={() => model.beginNew()}>
        <Plus aria-hidden="true" />
      </RhinoIconButton>
      <RhinoIconButton title="New Sublayer" disabled={!isLive || !only} onClick={() => model.beginNew(only)}>
        <CornerDownRight aria-hidden="true" />
      </RhinoIconButton>
      <RhinoIconButton title="Delete" disabled={!canDelete} onClick={() => model.remove(selected)}>
        <Trash2 aria-hidden="true" />
      </RhinoIconButton>
      <RhinoIconButton
        title="Select Objects"
        disabled={selected.length === 0}
        onClick={() => model.selectObjects(selected)}
      >
        <BoxSelect aria-hidden="true" />
      </RhinoIconButton>
      <RhinoIconButton title="Move Up" disabled={!isLive || !only} onClick={() => move('up')}>
        <ArrowUp aria-hidden="true" />
      </RhinoIconButton>
      <RhinoIconButton title="Move Down" disabled={!isLive || !only} onClick={() => move('down')}>
        <ArrowDown aria-hidden="true" />
      </RhinoIconButton>
      <RhinoIconButton title="Move to Parent" disabled={!isLive || !only?.parent} onClick={() => move('out')}>
        <ArrowUpLeft aria-hidden="true" />
      </RhinoIconButton>
      <RhinoIconButton
        title="Filter"
        active={model.view.filters.size > 0}
        onClick={({ currentTarget }) => onFilter(currentTarget)}
      >
        <Filter aria-hidden="true" />
      </RhinoIconButton>
      <RhinoIconButton
        title="Select All"
        onClick={() => model.choose(new Set(model.shown.map(({ layer }) => layer.id)))}
      >
        <ListChecks aria-hidden="true" />
      </RhinoIconButton>
      <RhinoIconButton title="Layer menu" onClick={({ currentTarget }) => onMenu(currentTarget)}>
        <Menu aria-hidden="true" />
      </RhinoIconButton>
      <RhinoIconButton title="Help" onClick={() => openPanel('help')}>
        <CircleHelp aria-hidden="true" />
      </RhinoIconButton>
    </RhinoPanelToolbar>
  );
}
