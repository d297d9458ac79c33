import { DropdownMenu } from 'radix-ui';
import { cn } from '../../../kit/cn';
import { ChevronDownIcon } from '../chrome/icons/controls';
import type { EditorIcon } from '../chrome/icons/drawIcon';
import {
  AllStoriesIcon,
  DirectionDependentIcon,
  EntireElementsIcon,
  PartialElementsIcon,
  PolygonAreaIcon,
  QuickSelectionIcon,
  RectangleAreaIcon,
  RotatedAreaIcon,
  SingleStoryIcon,
} from '../chrome/icons/infoBox';
import { ArrowToolIcon } from '../chrome/icons/tools';
import { MENU_SURFACE } from '../chrome/MenuEntryList';
import { menuLook } from '../chrome/menuLook';
import { iconFor } from '../commands/icons';
import { commandOf } from '../commands/table';
import { useCommand } from '../commands/useCommand';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { ArchicadToolSpec } from '../editorTypes';
import { activeView } from '../store/readers';
import { TOOLS } from '../tools/table';
import { type ArchicadPrefs, setArchicadPref, useArchicadUiPrefs } from '../uiPrefs';
import { InfoButton, InfoCell, InfoGroup } from './kit';
import type { SelectionSubject } from './useSelection';

export interface MainGroupProps {
  readonly selection: SelectionSubject | null;
  readonly tool: ArchicadToolSpec | undefined;
}

/** What the settings are about; with neither a selection nor a tool, how things are selected. */
export function MainGroup({ selection, tool }: MainGroupProps) {
  const selected = useArchicadSelector((state) => state.selected.length);
  return (
    <InfoGroup title="Main">
      {selected > 0 ? (
        <SelectionHead selection={selection} selected={selected} />
      ) : tool ? (
        <ToolHead tool={tool} />
      ) : (
        <SelectionMethods />
      )}
    </InfoGroup>
  );
}

function iconOfType(type: string | null): EditorIcon {
  const tool = TOOLS.find(({ draws }) => draws?.kind === type)?.tool;
  const name = tool ?? `${type?.charAt(0).toLowerCase()}${type?.slice(1)}`;
  return iconFor(`tool.${name}`).icon ?? ArrowToolIcon;
}

interface SelectionHeadProps {
  readonly selection: SelectionSubject | null;
  readonly selected: number;
}

function SelectionHead({ selection, selected }: SelectionHeadProps) {
  const { title, disabled, run } = useCommand(commandOf('edit.elementSettings'));
  return (
    <>
      <InfoCell row="cells" x={8} w={122} className="truncate">
        All Selected: {selected.toLocaleString()}
      </InfoCell>
      <InfoCell row="cells" x={136} w={44}>
        <InfoButton
          icon={iconOfType(selection?.type ?? null)}
          label="Selection Settings"
          title={title}
          disabled={disabled ? title : null}
          onClick={run}
        />
      </InfoCell>
    </>
  );
}

function ToolHead({ tool: { tool, draws } }: { readonly tool: ArchicadToolSpec }) {
  const { store } = useArchicad();
  return (
    <>
      <InfoCell row="cells" x={8} w={122}>
        Default Settings
      </InfoCell>
      {draws?.kind && (
        <InfoCell row="cells" x={136} w={44}>
          <InfoButton
            icon={iconFor(`tool.${tool}`).icon ?? ArrowToolIcon}
            label="Tool Settings"
            onClick={() => store.setState({ toolSettingsOpen: tool })}
          />
        </InfoCell>
      )}
    </>
  );
}

interface Way<Value> {
  readonly value: Value;
  readonly label: string;
  readonly icon: EditorIcon;
}

const METHODS: readonly Way<ArchicadPrefs['selectionMethod']>[] = [
  { value: 'touch', label: 'Partial Elements', icon: PartialElementsIcon },
  { value: 'inside', label: 'Entire Elements', icon: EntireElementsIcon },
  { value: 'direction', label: 'Direction-Dependent', icon: DirectionDependentIcon },
];
const SHAPES: readonly Way<ArchicadPrefs['selectionShape']>[] = [
  { value: 'polygon', label: 'Polygon', icon: PolygonAreaIcon },
  { value: 'rectangle', label: 'Rectangle', icon: RectangleAreaIcon },
  { value: 'rotatedRect', label: 'Rotated Rectangle', icon: RotatedAreaIcon },
];
const STORIES: readonly Way<ArchicadPrefs['marqueeStories']>[] = [
  { value: 'single', label: 'Single Story', icon: SingleStoryIcon },
  { value: 'all', label: 'All Stories', icon: AllStoriesIcon },
];

function SelectionMethods() {
  const isMarquee = useArchicadSelector(({ tool }) => tool === 'marquee');
  const is3d = useArchicadSelector((state) => activeView(state)?.kind === '3d');
  const quickHeld = useArchicadSelector((state) => state.quickHeld);
  const { selectionMethod, selectionShape, quickSelection, marqueeStories } = useArchicadUiPrefs(
    (prefs) => prefs,
  );
  return (
    <>
      <InfoCell row="cells" x={4} w={56}>
        {isMarquee ? (
          <Choice
            label="Marquee Stories"
            ways={STORIES}
            value={marqueeStories}
            onPick={(value) => setArchicadPref('marqueeStories', value)}
          />
        ) : (
          <Choice
            label="Selection method"
            ways={METHODS}
            value={selectionMethod}
            onPick={(value) => setArchicadPref('selectionMethod', value)}
          />
        )}
      </InfoCell>
      <InfoCell row="cells" x={64} w={56}>
        <Choice
          label="Selection area"
          ways={SHAPES}
          value={is3d ? 'rectangle' : selectionShape}
          disabled={is3d ? 'Selection area: rectangle only in 3D' : null}
          onPick={(value) => setArchicadPref('selectionShape', value)}
        />
      </InfoCell>
      {!isMarquee && (
        <InfoCell row="cells" x={124} w={56}>
          <InfoButton
            icon={QuickSelectionIcon}
            label="Quick Selection"
            // Held down, Space turns it into its opposite.
            pressed={quickSelection !== quickHeld}
            disabled={is3d ? 'Quick Selection works on floor plans and worksheets' : null}
            onClick={() => setArchicadPref('quickSelection', !quickSelection)}
          />
        </InfoCell>
      )}
    </>
  );
}

interface ChoiceProps<Value> {
  readonly label: string;
  readonly ways: readonly Way<Value>[];
  readonly value: Value;
  readonly disabled?: string | null;
  onPick(value: Value): void;
}

function Choice<Value extends string>({ label, ways, value, disabled, onPick }: ChoiceProps<Value>) {
  const current = ways.find((way) => way.value === value);
  const Icon = current?.icon ?? ArrowToolIcon;
  const title = disabled ?? `${label}: ${current?.label}`;
  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger
        aria-label={`${label}: ${current?.label}`}
        title={title}
        disabled={Boolean(disabled)}
        className="focus-inset flex size-full items-center justify-center gap-1 rounded-[5px] text-(--ac-icon) hover:bg-(--ac-hover) disabled:opacity-45 data-[state=open]:bg-(--ac-open)"
      >
        <Icon />
        <ChevronDownIcon />
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          align="start"
          sideOffset={4}
          collisionPadding={8}
          className={cn(MENU_SURFACE, 'min-w-[170px]')}
          onCloseAutoFocus={(event) => event.preventDefault()}
        >
          {ways.map((way) => (
            <DropdownMenu.Item
              key={way.value}
              role="menuitemradio"
              aria-checked={way.value === value}
              className={cn(menuLook.item, way.value === value && 'font-semibold')}
              onSelect={() => onPick(way.value)}
            >
              <span className="grid w-5 place-items-center">
                <way.icon />
              </span>
              {way.label}
            </DropdownMenu.Item>
          ))}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}
