import { DropdownMenu } from 'radix-ui';
import { Hint } from '../../../../kit/controls/Tooltip';
import { MoreIcon, StarIcon } from '../../chrome/icons/controls';
import type { EditorIcon } from '../../chrome/icons/drawIcon';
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
} from '../../chrome/icons/infoBox';
import { ArrowToolIcon } from '../../chrome/icons/tools';
import { commandOf } from '../../commands/table';
import { useCommand } from '../../commands/useCommand';
import { useArchicad, useArchicadSelector } from '../../editorContext';
import type { ArchicadToolSpec } from '../../editorTypes';
import { activeView } from '../../store/readers';
import { TOOLBOX, TOOLS } from '../../tools/table';
import { type ArchicadPrefs, setArchicadPref, useArchicadUiPrefs } from '../../uiPrefs';
import { ChoiceMenu } from './ChoiceMenu';
import { InfoButton, InfoCell, InfoGroup, type InfoRow } from './kit';
import type { SelectionSubject } from './settings';

const SETTINGS_AT = { x: 132, w: 26 };
const FAVORITES_AT = { x: 158, w: 23 };

export interface MainGroupProps {
  readonly selection: SelectionSubject | null;
  readonly tool: ArchicadToolSpec | undefined;
}

/** First group of the Info Box. It shows the subject of the settings, and the selection methods. */
export function MainGroup({ selection, tool }: MainGroupProps) {
  const selected = useArchicadSelector((state) => state.selected.length);
  return (
    <InfoGroup title="Main">
      {selected === 0 && tool ? (
        <ToolHead tool={tool} />
      ) : (
        <>
          <SelectionMethods row={selected > 0 ? 'lower' : 'cells'} />
          {selected > 0 ? <SelectionHead selection={selection} selected={selected} /> : <FavoritesToggle />}
        </>
      )}
    </InfoGroup>
  );
}

function iconOfType(type: string | null): EditorIcon {
  if (type === null) return ArrowToolIcon;
  const name = `${type.charAt(0).toLowerCase()}${type.slice(1)}`;
  // One tool draws both arcs and circles.
  const drawnType = type === 'Circle' ? 'Arc' : type;
  const tool =
    TOOLS.find(({ draws }) => draws?.kind === drawnType) ??
    TOOLBOX.flatMap(({ tools }) => tools).find((each) => each.tool === name);
  return tool?.draws?.icon ?? ArrowToolIcon;
}

interface SelectionHeadProps {
  readonly selection: SelectionSubject | null;
  readonly selected: number;
}

function SelectionHead({ selection, selected }: SelectionHeadProps) {
  const { title, disabled, run } = useCommand(commandOf('edit.elementSettings'));
  return (
    <>
      <InfoCell row="upper" x={8} w={126}>
        <span className="whitespace-nowrap text-xs">All Selected: {selected.toLocaleString()}</span>
      </InfoCell>
      <InfoCell row="cells" {...SETTINGS_AT}>
        <InfoButton
          icon={iconOfType(selection?.type ?? null)}
          label="Selection Settings"
          title={title}
          disabled={disabled ? title : null}
          onClick={run}
        />
      </InfoCell>
      <FavoritesToggle />
    </>
  );
}

function FavoritesToggle() {
  const { isOn, run } = useCommand(commandOf('window.favorites'));
  return (
    <InfoCell row="cells" {...FAVORITES_AT}>
      <InfoButton icon={StarIcon} label="Favorites" pressed={isOn} onClick={run} />
    </InfoCell>
  );
}

function ToolHead({ tool: { tool, draws } }: { readonly tool: ArchicadToolSpec }) {
  const { store } = useArchicad();
  return (
    <>
      <InfoCell row="cells" x={8} w={102}>
        Default Settings
      </InfoCell>
      {draws?.kind && (
        <>
          <InfoCell row="cells" {...SETTINGS_AT}>
            <InfoButton
              icon={draws.icon ?? ArrowToolIcon}
              label="Tool Settings"
              onClick={() => store.getState().openDialog({ id: 'toolSettings', tool })}
            />
          </InfoCell>
          <FavoritesToggle />
        </>
      )}
    </>
  );
}

interface MethodChoice<Value> {
  readonly value: Value;
  readonly label: string;
  readonly icon: EditorIcon;
}

const METHODS: readonly MethodChoice<ArchicadPrefs['selectionMethod']>[] = [
  { value: 'touch', label: 'Partial Elements', icon: PartialElementsIcon },
  { value: 'inside', label: 'Entire Elements', icon: EntireElementsIcon },
  { value: 'direction', label: 'Direction-Dependent', icon: DirectionDependentIcon },
];
const SHAPES: readonly MethodChoice<ArchicadPrefs['selectionShape']>[] = [
  { value: 'polygon', label: 'Polygon', icon: PolygonAreaIcon },
  { value: 'rectangle', label: 'Rectangle', icon: RectangleAreaIcon },
  { value: 'rotatedRect', label: 'Rotated Rectangle', icon: RotatedAreaIcon },
];
const STORIES: readonly MethodChoice<ArchicadPrefs['marqueeStories']>[] = [
  { value: 'single', label: 'Single Story', icon: SingleStoryIcon },
  { value: 'all', label: 'All Stories', icon: AllStoriesIcon },
];

function SelectionMethods({ row }: { readonly row: InfoRow }) {
  const isMarquee = useArchicadSelector(({ tool }) => tool === 'marquee');
  const is3d = useArchicadSelector((state) => activeView(state)?.kind === '3d');
  const quickHeld = useArchicadSelector((state) => state.quickHeld);
  const { selectionMethod, selectionShape, quickSelection, marqueeStories } = useArchicadUiPrefs(
    (prefs) => prefs,
  );
  return (
    <>
      {isMarquee ? (
        <Choice
          row={row}
          x={4}
          label="Marquee Stories"
          choices={STORIES}
          value={marqueeStories}
          onPick={(value) => setArchicadPref('marqueeStories', value)}
        />
      ) : (
        <Choice
          row={row}
          x={4}
          label="Selection Method"
          choices={METHODS}
          value={selectionMethod}
          onPick={(value) => setArchicadPref('selectionMethod', value)}
        />
      )}
      <Choice
        row={row}
        x={46}
        label="Selection Area"
        choices={SHAPES}
        value={is3d ? 'rectangle' : selectionShape}
        disabled={is3d ? 'Selection area: rectangle only in 3D' : null}
        onPick={(value) => setArchicadPref('selectionShape', value)}
      />
      {!isMarquee && (
        <InfoCell row={row} x={88} w={CHOICE_W}>
          <InfoButton
            icon={QuickSelectionIcon}
            label="Quick Selection"
            // Holding Space inverts the setting.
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
  readonly row: InfoRow;
  readonly x: number;
  readonly label: string;
  readonly choices: readonly MethodChoice<Value>[];
  readonly value: Value;
  readonly disabled?: string | null;
  onPick(value: Value): void;
}

const CHOICE_W = 40;

/** Button that shows the current choice and opens a menu with the others. */
function Choice<Value extends string>(props: ChoiceProps<Value>) {
  const { row, x, label, choices, value, disabled = null, onPick } = props;
  const chosen = choices.find((choice) => choice.value === value);
  const Icon = chosen?.icon ?? ArrowToolIcon;
  return (
    <InfoCell row={row} x={x} w={CHOICE_W}>
      <DropdownMenu.Root modal={false}>
        <Hint content={disabled ?? `${label}: ${chosen?.label}`} side="bottom">
          <DropdownMenu.Trigger
            aria-label={`${label}: ${chosen?.label}`}
            disabled={disabled !== null}
            className="focus-inset flex size-full items-center justify-center gap-1 rounded-[5px] text-(--ac-icon) hover:bg-(--ac-hover) disabled:opacity-45 data-[state=open]:bg-(--ac-pressed)"
          >
            <Icon />
            <MoreIcon />
          </DropdownMenu.Trigger>
        </Hint>
        <ChoiceMenu choices={choices} chosen={value} onPick={onPick} />
      </DropdownMenu.Root>
    </InfoCell>
  );
}
