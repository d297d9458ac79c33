import { DropdownMenu } from 'radix-ui';
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { foldedText } from '../../../../../shared/foldedText';
import { GlassInput } from '../../../../kit/controls/Field';
import { MenuItem } from '../../chrome/MenuEntryList';
import { menuLook } from '../../chrome/menuLook';
import { PopupMenu } from '../../chrome/PopupMenu';
import { actionOf, commandContext } from '../../commands/availability';
import { useArchicad, useArchicadSelector, useTabMemory } from '../../editorContext';
import type { ArchicadEditor, NavigatorItem, NavigatorMapId } from '../../editorTypes';
import { activeView } from '../../store/readers';
import { ArchicadUiPrefs, useArchicadUiPrefs } from '../../uiPrefs';
import { useNavigatorSplit } from '../paletteSizes';
import { Band } from './Band';
import { NAVIGATOR_MAPS, NavigatorHeader } from './NavigatorHeader';
import { NavigatorProperties } from './NavigatorProperties';
import { NavigatorToolbar } from './NavigatorToolbar';
import { NavigatorTree, type OpenRows } from './NavigatorTree';
import {
  entryState,
  type NavigatorMenu,
  type NavigatorPlace,
  navItemMenu,
  navigatorTools,
} from './navigatorEntries';
import {
  filterNavTree,
  findCurrentNode,
  findFirstNode,
  findNode,
  navNodeShowsView,
  planNavTree,
} from './navigatorItems';
import { PublishBar, PublisherFormat, PublisherSetBar, usePublisherSetName } from './publisher';
import { useLayoutInfo } from './useLayoutInfo';

interface OpenMenu {
  readonly item: NavigatorItem;
  readonly at: { readonly x: number; readonly y: number };
  readonly entries: NavigatorMenu;
}

const selectedItems = new WeakMap<ArchicadEditor, NavigatorItem | null>();

/** Palette with the views of the project, arranged as in Archicad. */
export function NavigatorPalette({ onOpened }: { readonly onOpened?: () => void }) {
  const editor = useArchicad();
  const { store, navigator } = editor;
  const map = useArchicadSelector((state) => state.navigatorMap);
  const { root, message } = useShownTree(map);
  const [lastSelected, select] = useTabMemory<NavigatorItem | null>(selectedItems, null);
  const isPropertiesOpen = useArchicadUiPrefs((prefs) => prefs.propertiesOpen[map] === true);
  const [search, setSearch] = useState('');
  const [opened, setOpened] = useState<OpenRows>(new Map());
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  const [isRenaming, setIsRenaming] = useState(false);
  const box = useRef<HTMLElement>(null);
  const [split, onSplitDrag] = useNavigatorSplit(box);

  const query = foldedText(search.trim());
  const found = filterNavTree(root, query);
  const selected = lastSelected && findCurrentNode(root, lastSelected, map);
  const active = useRowOfView(map, root, selected, select);
  const layout = useLayoutInfo(selected, map);
  const setName = usePublisherSetName(map);

  const placeOf = (item: NavigatorItem | null): NavigatorPlace => ({
    editor,
    map,
    isRoot: item !== null && item === root,
    collapse: (item) => setOpened((now) => new Map([...now, ...foldersBelow(item).map(closed)])),
    rename() {
      if (!isPropertiesOpen) ArchicadUiPrefs.getState().toggleProperties(map);
      setIsRenaming(true);
    },
  });
  /** Returns the complete item. While the user searches, a row only has the children that match. */
  const completeItem = ({ id }: NavigatorItem) => findNode(root, id);
  const openMenu = (row: NavigatorItem, at: OpenMenu['at']) => {
    const item = completeItem(row);
    if (!item) return;
    select(item);
    const entries = navItemMenu(item, placeOf(item));
    setMenu(entries.length > 0 ? { item, at, entries } : null);
  };
  const remove = (row: NavigatorItem) => {
    const item = completeItem(row);
    const entry = navigatorTools(item, placeOf(item)).find(({ command }) => command.id === 'nav.delete');
    const isOff = !entry || entry.isIdle || entryState(entry, commandContext(store.getState())).disabled;
    if (!isOff) actionOf(entry.command)?.(editor);
  };

  const label = NAVIGATOR_MAPS.find(({ id }) => id === map)?.label ?? '';
  const isPublisher = map === 'PublisherSets';
  const lowerPart = `${(1 - split) * 100}%`;
  return (
    <section ref={box} aria-label="Navigator" className="flex min-h-0 flex-1 flex-col bg-(--ac-tool-area)">
      <NavigatorHeader map={map} />
      {isPublisher && <PublisherSetBar name={setName} />}
      <div className="shrink-0 px-2 py-1.5">
        <GlassInput
          aria-label={`Search ${label}`}
          placeholder={isPublisher ? `Search '${setName}'` : `Search ${label}`}
          className="h-6 rounded-[6px] px-2 text-sm"
          value={search}
          onChange={({ target }) => setSearch(target.value)}
          onKeyDown={(event) => {
            if (event.key !== 'Escape' || search === '') return;
            event.preventDefault();
            setSearch('');
          }}
        />
      </div>
      <div className="min-h-[129px] flex-1 basis-0 overflow-auto border-(--ac-separator) border-t">
        {message !== null && <p className="selectable px-3 py-2 text-(--ac-text-2)">{message}</p>}
        {root && !found && <p className="px-3 py-2 text-(--ac-text-3)">No item matches the search.</p>}
        {found && (
          <NavigatorTree
            {...{ label, map, opened }}
            root={found}
            isSearch={query !== ''}
            selected={selected?.id ?? null}
            active={active}
            menuOf={menu?.item.id ?? null}
            masterLayout={layout.master}
            onSelect={select}
            onOpen={(row) => {
              void navigator.open(row);
              onOpened?.();
            }}
            onToggle={({ id }, isOpen) => setOpened((now) => new Map(now).set(id, isOpen))}
            onMenu={openMenu}
            onDelete={remove}
          />
        )}
      </div>
      <div
        className="flex max-h-[calc(100%-129px)] shrink-0 flex-col overflow-hidden"
        style={{ minHeight: isPublisher ? `max(249px, ${lowerPart})` : lowerPart }}
      >
        <div
          title="Resize the Navigator's Properties"
          className="relative h-0.5 shrink-0 cursor-row-resize touch-none bg-(--ac-edge) before:absolute before:inset-x-0 before:-inset-y-[3px] hover:bg-(--ac-accent)"
          onPointerDown={onSplitDrag}
        />
        <NavigatorToolbar item={selected} place={placeOf(selected)} />
        <Band
          label="Properties"
          isOpen={isPropertiesOpen}
          onToggle={() => ArchicadUiPrefs.getState().toggleProperties(map)}
        >
          {selected ? (
            <NavigatorProperties
              key={selected.id}
              item={selected}
              place={placeOf(selected)}
              layout={layout}
              isRenaming={isRenaming}
              onRenaming={() => setIsRenaming(false)}
            />
          ) : (
            // As high as the properties of a story, so that the toolbar above doesn't move when one is selected.
            <p className="min-h-12.5 py-2 text-center text-(--ac-text-3)">No Selection.</p>
          )}
        </Band>
        {isPublisher && <PublisherFormat />}
        {isPublisher && <PublishBar />}
      </div>
      {menu && <ItemMenu {...menu} onClose={() => setMenu(null)} />}
    </section>
  );
}

/** Returns the tree from Archicad. Until it has been read, the Project Map is built from the plan. */
function useShownTree(map: NavigatorMapId): {
  readonly root: NavigatorItem | null;
  /** Shown instead of a tree. */
  readonly message: string | null;
} {
  const { navigator } = useArchicad();
  const tree = useArchicadSelector((state) => state.navTrees.get(map));
  const plan = useArchicadSelector((state) => state.plan);
  const isUnread = tree === undefined && plan !== null;
  useEffect(() => {
    if (isUnread) void navigator.loadTree(map);
  }, [navigator, map, isUnread]);
  const local = useMemo(() => (map === 'ProjectMap' && plan ? planNavTree(plan) : null), [map, plan]);
  const root = tree?.root ?? local;
  if (root || !tree) return { root, message: null };
  const isLoading = tree.status === 'loading';
  return { root, message: isLoading ? 'Reading the Navigator from Archicad…' : (tree.message ?? null) };
}

/**
 * Returns the row of the active view. Selects it when the view or the map changes, or when a new tree lacks the
 * selected row.
 */
function useRowOfView(
  map: NavigatorMapId,
  root: NavigatorItem | null,
  selected: NavigatorItem | null,
  select: (item: NavigatorItem) => void,
): string | null {
  const view = useArchicadSelector(activeView);
  const row = findFirstNode(root, (item) => view !== null && navNodeShowsView(item, view));
  const selectRow = useEffectEvent(() => row && select(row));
  const selectMissingRow = useEffectEvent(() => !selected && selectRow());
  const place = `${map} ${view?.id}`;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a row that the user has selected stays selected.
  useEffect(() => {
    selectRow();
  }, [place]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs for each new tree.
  useEffect(() => {
    selectMissingRow();
  }, [root?.id]);
  return row?.id ?? null;
}

const closed = (id: string) => [id, false] as const;

function foldersBelow({ id, children }: NavigatorItem): readonly string[] {
  return children.length > 0 ? [id, ...children.flatMap(foldersBelow)] : [];
}

function ItemMenu({ at, entries, onClose }: OpenMenu & { onClose(): void }) {
  const editor = useArchicad();
  const context = useArchicadSelector(commandContext);
  const hasIcons = entries.some((entry) => entry !== 'separator' && entry.command.icon);
  return (
    <PopupMenu fixed {...at} aria-label="Navigator item menu" onClose={onClose}>
      {entries.map((entry, index) => {
        if (entry === 'separator') {
          // biome-ignore lint/suspicious/noArrayIndexKey: separators have no other key.
          return <DropdownMenu.Separator key={index} className={menuLook.separator} />;
        }
        const { command } = entry;
        const { label } = command;
        const run = () => actionOf(command)?.(editor);
        const state = { ...entryState(entry, context), label, isOn: false, run };
        return <MenuItem key={label} command={command} icons={hasIcons} state={state} />;
      })}
    </PopupMenu>
  );
}
