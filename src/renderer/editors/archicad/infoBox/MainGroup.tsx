import { StarIcon } from '../chrome/icons/controls';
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
import { iconFor } from '../commands/icons';
import { commandOf } from '../commands/table';
import { useCommand } from '../commands/useCommand';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { ArchicadToolSpec } from '../editorTypes';
import { activeView } from '../store/readers';
import { TOOLS } from '../tools/table';
import { type ArchicadPrefs, setArchicadPref, useArchicadUiPrefs } from '../uiPrefs';
import { InfoButton, InfoCell, InfoGroup } from './kit';
import type { SelectionSubject } from './settings';

export interface MainGroupProps {
  readonly selection: SelectionSubject | null;
  readonly tool: ArchicadToolSpec | undefined;
}

/** What the settings are about; with neither a selection nor a tool, how things are selected. */
export function MainGroup({ selection, tool }: MainGroupProps) {
  const selected = useArchicadSelector((state) => state.selected.length);
  if (selected === 0 && !tool) return <SelectionMethods />;
  return (
    <InfoGroup title="Main">
      {selected > 0 && <SelectionHead selection={selection} selected={selected} />}
      {selected === 0 && tool && <ToolHead tool={tool} />}
    </InfoGroup>
  );
}

function iconOfType(type: string | null): EditorIcon {
  if (type === null) return ArrowToolIcon;
  if (type === null) return ArrowToolIcon;
  const tool = TOOLS.find(({ draws }) => draws?.kind === type)?.tool;
  const name = tool ?? `${type.charAt(0).toLowerCase()}${type.slice(1)}`;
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
      <InfoCell row="cells" x={8} w={102}>
        <span className="truncate">All Selected: {selected.toLocaleString()}</span>
      </InfoCell>
      <InfoCell row="cells" x={112} w={40}>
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
    <InfoCell row="cells" x={153} w={28}>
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
          <InfoCell row="cells" x={112} w={40}>
            <InfoButton
              icon={iconFor(`tool.${tool}`).icon ?? ArrowToolIcon}
              label="Tool Settings"
              onClick={() => store.setState({ toolSettingsOpen: tool })}
            />
          </InfoCell>
          <FavoritesToggle />
        </>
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
      {isMarquee ? (
        <Choice
          label="Marquee Stories"
          ways={STORIES}
          value={marqueeStories}
          onPick={(value) => setArchicadPref('marqueeStories', value)}
        />
      ) : (
        <Choice
          label="Selection Method"
          ways={METHODS}
          value={selectionMethod}
          onPick={(value) => setArchicadPref('selectionMethod', value)}
        />
      )}
      <Choice
        label="Selection Area"
        ways={SHAPES}
        value={is3d ? 'rectangle' : selectionShape}
        disabled={is3d ? 'Selection area: rectangle only in 3D' : null}
        onPick={(value) => setArchicadPref('selectionShape', value)}
      />
      {!isMarquee && (
        <InfoGroup title="Quick Selection">
          <InfoCell row="cells" x={4} w={56}>
            <InfoButton
              icon={QuickSelectionIcon}
              label="Quick Selection"
              // Held down, Space turns it into its opposite.
              pressed={quickSelection !== quickHeld}
              disabled={is3d ? 'Quick Selection works on floor plans and worksheets' : null}
              onClick={() => setArchicadPref('quickSelection', !quickSelection)}
            />
          </InfoCell>
        </InfoGroup>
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

const WAY_W = 56;

function Choice<Value extends string>({ label, ways, value, disabled = null, onPick }: ChoiceProps<Value>) {
  return (
    <InfoGroup title={label}>
      {ways.map((way, at) => (
        <InfoCell key={way.value} row="cells" x={4 + at * (WAY_W + 4)} w={WAY_W}>
          <InfoButton
            icon={way.icon}
            label={way.label}
            pressed={way.value === value}
            disabled={way.value === value ? null : disabled}
            onClick={() => onPick(way.value)}
          />
        </InfoCell>
      ))}
    </InfoGroup>
  );
}
