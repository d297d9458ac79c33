import { archicadPluginSupports } from '../../../../../shared/cad/archicad/plugin';
import { Popover, PopoverContent, PopoverTrigger } from '../../../../kit/menus/Popover';
import { FittingRow } from '../../../kit/FittingRow';
import { CommandButton } from '../../chrome/CommandButton';
import { OverflowIcon } from '../../chrome/icons/controls';
import type { EditorIcon } from '../../chrome/icons/drawIcon';
import {
  DesignOptionIcon,
  LayerCombinationIcon,
  ModelViewIcon,
  OverrideIcon,
  PenSetIcon,
  RenovationIcon,
  ScaleIcon,
  StructureIcon,
} from '../../chrome/icons/quickOptions';
import { type CommandId, commandOf } from '../../commands/table';
import { useArchicadSelector } from '../../editorContext';
import type { ArchicadEditorState, NavigatorItem, ViewKind } from '../../editorTypes';
import { activeView, drawingScale, viewKindOf } from '../../store/readers';
import { QuickOptionField } from './QuickOptionField';
import { type WindowSettingId, windowSettingOf } from './windowSettings';
import { ZoomField } from './ZoomField';

interface Row {
  readonly setting: WindowSettingId;
  readonly icon: EditorIcon;
  readonly offIn?: readonly ViewKind[];
  /** Command that a click on the icon runs. */
  readonly command?: CommandId;
  /** Whether the setting is a filter, which older plugins can't change. */
  readonly isFilter?: boolean;
}

const ROWS: readonly Row[] = [
  { setting: 'qo.archicadScale', icon: ScaleIcon, offIn: ['layout'] },
  { setting: 'qo.layerCombination', icon: LayerCombinationIcon, command: 'view.layers' },
  {
    setting: 'qo.structure',
    icon: StructureIcon,
    offIn: ['worksheet', 'layout'],
    command: 'view.structureDisplay',
  },
  { setting: 'qo.penSet', icon: PenSetIcon, command: 'options.penSets' },
  { setting: 'qo.mvo', icon: ModelViewIcon, offIn: ['layout'], command: 'view.mvo' },
  { setting: 'qo.override', icon: OverrideIcon, offIn: ['layout'], command: 'view.overrides' },
  { setting: 'qo.renovation', icon: RenovationIcon, offIn: ['layout'], isFilter: true },
  {
    setting: 'qo.designOption',
    icon: DesignOptionIcon,
    offIn: ['layout'],
    command: 'design.designOptions',
    isFilter: true,
  },
];

/** Shows and changes the display settings of Archicad's window. */
export function QuickOptionsBar() {
  const view = useArchicadSelector((state) => viewKindOf(activeView(state)));
  return (
    <div
      role="toolbar"
      aria-label="Quick Options"
      className="flex h-[18px] shrink-0 items-center border-(--ac-separator) border-t text-[11px]"
    >
      <Buttons width={71} commands={['qo.zoomPrev', 'qo.zoomNext', 'qo.zoomIn']} />
      {view === '3d' && <Buttons width={52} commands={['qo.orbit', 'qo.explore']} />}
      {view === 'layout' && <LayoutPager />}
      <FittingRow
        className="h-[17px] has-[>[data-waiting]:not([inert])]:*:invisible"
        more={(from) => <MoreOptions rows={ROWS.slice(Math.max(0, from - 1))} />}
      >
        <ZoomField />
        {ROWS.map((row) => (
          <RowField key={row.setting} row={row} />
        ))}
      </FittingRow>
    </div>
  );
}

function MoreOptions({ rows }: { readonly rows: readonly Row[] }) {
  return (
    <Popover>
      <PopoverTrigger
        aria-label="More Quick Options"
        title="More Quick Options"
        className="focus-inset flex h-[17px] w-5 items-center justify-center border-(--ac-separator) border-l text-(--ac-icon) hover:bg-(--ac-hover) data-[state=open]:bg-(--ac-open)"
      >
        <OverflowIcon />
      </PopoverTrigger>
      <PopoverContent
        side="top"
        align="end"
        aria-label="More Quick Options"
        className="ac-chrome w-[330px] p-1.5 text-sm"
      >
        {rows.map((row) => (
          <RowField key={row.setting} row={row} isListed />
        ))}
      </PopoverContent>
    </Popover>
  );
}

interface RowFieldProps {
  readonly row: Row;
  readonly isListed?: boolean;
}

function RowField({ row, isListed = false }: RowFieldProps) {
  const { setting: id, icon, command, offIn, isFilter } = row;
  const setting = windowSettingOf(id);
  const unavailable = useArchicadSelector((state) => {
    if (offIn?.includes(viewKindOf(activeView(state)))) return `${setting.label}: not available in this view`;
    const { live } = state;
    const isOld = live?.state === 'live' && !archicadPluginSupports(live.addon?.version, 'viewFilters');
    return isFilter && isOld ? `${setting.label}: update the Archicad plugin to set it from here` : null;
  });
  const fallback = useArchicadSelector((state) => {
    if (id === 'qo.archicadScale') return `1:${Math.round(drawingScale(state))}`;
    return (id === 'qo.penSet' && state.plan?.penTable) || undefined;
  });
  return (
    <QuickOptionField
      {...{ setting, icon, unavailable, isListed }}
      {...(command !== undefined && { command: commandOf(command) })}
      {...(fallback !== undefined && { fallback })}
    />
  );
}

interface ButtonsProps {
  readonly width: number;
  readonly commands: readonly CommandId[];
}

function Buttons({ width, commands }: ButtonsProps) {
  return (
    <div className="flex shrink-0 justify-center @max-[820px]/editor:hidden" style={{ width }}>
      {commands.map((id) => (
        <QuickOptionButton key={id} id={id} />
      ))}
    </div>
  );
}

function QuickOptionButton({ id }: { readonly id: CommandId }) {
  const command = commandOf(id);
  const { icon: Icon } = command;
  return (
    <CommandButton command={command} className="h-[17px] w-6 rounded-sm text-(--ac-icon) disabled:opacity-45">
      {Icon && <Icon className="max-h-4" />}
    </CommandButton>
  );
}

/** Shows the position of the active layout in the Layout Book. */
function LayoutPager() {
  const page = useArchicadSelector(layoutPage);
  return (
    <div className="flex w-[130px] shrink-0 items-center border-(--ac-separator) border-l">
      <QuickOptionButton id="qo.pagePrev" />
      <span className="flex-1 text-center tabular-nums">{page}</span>
      <QuickOptionButton id="qo.pageNext" />
    </div>
  );
}

/** Returns a text such as "2/5". */
function layoutPage(state: ArchicadEditorState): string {
  const view = activeView(state);
  if (view?.kind !== 'database') return '—';
  const book = state.navTrees.get('LayoutBook');
  const layouts = book?.status === 'ready' && book.root ? layoutsIn(book.root) : [];
  const at = layouts.findIndex(
    ({ id, sourceId }) => view.navItemId !== undefined && [id, sourceId].includes(view.navItemId),
  );
  if (at >= 0) return `${at + 1}/${layouts.length}`;
  const known = state.plan?.databases?.filter(({ kind }) => kind === 'Layout') ?? [];
  const place = known.findIndex(({ databaseId }) => databaseId === view.databaseId);
  return `${place < 0 ? '—' : place + 1}/${known.length}`;
}

const layoutsIn = (item: NavigatorItem): readonly NavigatorItem[] => [
  ...(item.type === 'LayoutItem' ? [item] : []),
  ...item.children.flatMap(layoutsIn),
];
