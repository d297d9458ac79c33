import { useEffect, useRef } from 'react';
import type { PlanStory } from '../../../../../shared/cad/plan';
import { DialogButton } from '../../chrome/dialogKit';
import { LayoutIcon, MasterLayoutIcon } from '../../chrome/icons/views';
import { actionOf, commandContext } from '../../commands/availability';
import { useArchicad, useArchicadSelector } from '../../editorContext';
import type { NavigatorItem } from '../../editorTypes';
import { TextField } from '../../fields/fields';
import { navItemIcon } from './itemIcons';
import {
  canRenameNavItem,
  entryState,
  type NavigatorPlace,
  navSettingsEntry,
  worksheetRenameRefusal,
} from './navigatorEntries';
import { isLocalNode, navRowTitle, navTypeTitle, storyOfNode, stripViewSuffix } from './navigatorItems';
import { LaterButton } from './publisher';
import { isLayoutBookEntry, type LayoutInfo } from './useLayoutInfo';

export interface NavigatorPropertiesProps {
  readonly item: NavigatorItem;
  readonly place: NavigatorPlace;
  readonly layout: LayoutInfo;
  /** Whether the name should receive the focus for editing. */
  readonly isRenaming: boolean;
  onRenaming(): void;
}

/** Shows the name and the settings of the selected item. */
export function NavigatorProperties({
  item,
  place,
  layout,
  isRenaming,
  onRenaming,
}: NavigatorPropertiesProps) {
  const { map, isRoot } = place;
  const Icon = navItemIcon(item, map, isRoot);
  const name = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (!isRenaming) return;
    name.current?.focus();
    name.current?.select();
    onRenaming();
  }, [isRenaming, onRenaming]);
  return (
    <div className="flex flex-col gap-1.5">
      <div className="flex h-[22px] items-center gap-1.5">
        <span title={navTypeTitle(item)} className="flex shrink-0 text-(--ac-icon)">
          <Icon />
        </span>
        <Names item={item} place={place} nameRef={name} />
      </div>
      {isLayoutBookEntry(item, map) && (
        <>
          {item.type === 'LayoutItem' && (
            <Row Icon={MasterLayoutIcon} label="Master Layout">
              <LaterButton id="nav.layoutMaster" isList>
                <span className="truncate">{layout.master ?? '—'}</span>
              </LaterButton>
            </Row>
          )}
          <Row Icon={LayoutIcon} label="Size">
            <span className="tabular-nums">{layout.size ?? '—'}</span>
          </Row>
        </>
      )}
      {map !== 'PublisherSets' && <SettingsButton item={item} place={place} />}
    </div>
  );
}

function Row({
  Icon,
  label,
  children,
}: {
  Icon: typeof LayoutIcon;
  label: string;
  children: React.ReactNode;
}) {
  return (
    <div className="flex h-6 items-center gap-1.5">
      <span title={label} className="flex shrink-0 text-(--ac-icon)">
        <Icon />
      </span>
      {children}
    </div>
  );
}

interface NamesProps {
  readonly item: NavigatorItem;
  readonly place: NavigatorPlace;
  readonly nameRef: React.RefObject<HTMLInputElement | null>;
}

function Names({ item, place, nameRef }: NamesProps) {
  const { navigator, store } = useArchicad();
  /** Story whose name is being edited. Another one gets its number if a story is inserted meanwhile. */
  const edited = useRef<PlanStory>(undefined);
  const { map } = place;
  const writeBlock = useArchicadSelector((state) => commandContext(state).writeBlock);
  const version = useArchicadSelector((state) => state.live?.addon?.version);
  const name = stripViewSuffix(item.name);
  const refusal = writeBlock ?? worksheetRenameRefusal(item, map, version);
  const field = {
    variant: 'nav' as const,
    allowEmpty: false,
    disabled: refusal !== null,
    ...(refusal !== null && { title: refusal }),
  };
  if (map === 'ProjectMap' && item.type === 'StoryItem' && !isLocalNode(item)) {
    return (
      <>
        <span className="shrink-0 tabular-nums">{item.uiId.replace(/\.?$/, '.')}</span>
        <TextField
          {...field}
          ref={nameRef}
          aria-label="Name"
          value={name}
          onFocus={() => {
            edited.current = storyOfNode({ ...item, name }, store.getState().plan?.stories ?? []);
          }}
          onCommit={(text) => edited.current !== undefined && navigator.renameStory(edited.current, text)}
        />
      </>
    );
  }
  if (!canRenameNavItem(item, map)) {
    const title = navRowTitle(item);
    return (
      <span title={title} className="truncate">
        {title}
      </span>
    );
  }
  return (
    <>
      <span className="w-[70px] shrink-0">
        <TextField
          {...field}
          aria-label="ID"
          value={item.uiId}
          onCommit={(id) => navigator.rename(item, { id })}
        />
      </span>
      <TextField
        {...field}
        ref={nameRef}
        aria-label="Name"
        value={name}
        onCommit={(text) => navigator.rename(item, { name: text })}
      />
    </>
  );
}

function SettingsButton({ item, place }: Pick<NamesProps, 'item' | 'place'>) {
  const editor = useArchicad();
  const context = useArchicadSelector(commandContext);
  const entry = navSettingsEntry(item, place);
  const state = entry && entryState(entry, context);
  return (
    <DialogButton
      className="w-full disabled:pointer-events-auto"
      disabled={!state || state.disabled}
      title={state?.title}
      onClick={() => entry && actionOf(entry.command)?.(editor)}
    >
      Settings…
    </DialogButton>
  );
}
