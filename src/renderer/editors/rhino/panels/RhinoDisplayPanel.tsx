import { readTyped } from '../../../kit/text/typedNumber';
import { useRhino, useRhinoState } from '../editorContext';
import type { RhinoDisplaySettings } from '../editorTypes';
import { DraftInput } from '../sidebar/kit/DraftInput';
import { RhinoColorSwatch, RhinoSelect, RhinoTriCheckbox } from '../sidebar/kit/fields';
import {
  RhinoButton,
  RhinoPanelBody,
  RhinoPanelRow,
  RhinoPanelSection,
  RhinoPanelTitle,
} from '../sidebar/kit/frame';
import { hexToRgb, rgbToHex } from '../sidebar/kit/values';
import { rhinoDisplayModes } from '../store/displaySettings';

const rhinoBackgroundKinds = [
  { value: 'app', label: 'Use application settings', colors: 0 },
  { value: 'solid', label: 'Solid color', colors: 1 },
  { value: 'gradient2', label: 'Gradient 2 colors', colors: 2 },
  { value: 'gradient4', label: 'Gradient 4 colors', colors: 4 },
  { value: 'transparent', label: 'Transparent', colors: 0 },
] as const;

type Switch = 'flat' | 'edges' | 'curves' | 'text' | 'points' | 'zAxis' | 'colorBackfaces';

interface DisplayRow {
  readonly label: string;
  /**
   * The setting that this row changes. Rows without a setting represent features that only Rhino can draw.
   */
  readonly edits?: Switch;
  readonly shows?: Switch;
  readonly shadedOnly?: true;
}

const inRhino = (...labels: readonly string[]): readonly DisplayRow[] => labels.map((label) => ({ label }));

const GENERAL: readonly DisplayRow[] = [
  { label: 'Flat shading', edits: 'flat', shadedOnly: true },
  ...inRhino('Shade vertex colors', 'Shadows', 'Surface isocurves'),
  { label: 'Surface edges', edits: 'edges' },
  { label: 'Tangent edges', shows: 'edges' },
  ...inRhino('Tangent seams', 'SubD creases', 'SubD wires', 'SubD boundaries', 'SubD symmetry', 'Mesh wires'),
  { label: 'Curves', edits: 'curves' },
  ...inRhino('Hidden lines', 'Edges', 'Silhouettes', 'Creases', 'Seams', 'Intersections', 'Lights'),
  ...inRhino('Clipping planes'),
  { label: 'Text', edits: 'text' },
  { label: 'Annotations', edits: 'text' },
  { label: 'Points', edits: 'points' },
  { label: 'Pointclouds', edits: 'points' },
];

const UNSUPPORTED = "Dolva's viewports do not draw this. Rhino's do.";
const SHADED_ONLY = 'Only in a shaded display mode';

/** Changes the display of the active view in this tab. The views in Rhino are not affected. */
export function RhinoDisplayPanel() {
  const { src } = useRhino();
  const name = useRhinoState(({ activeView }) => activeView);
  const settings = useRhinoState(({ display }) => display[name]);
  const mode = useRhinoState(({ modes }) => modes[name]);
  const isLive = useRhinoState(({ tier }) => tier === 'live');
  const setMode = useRhinoState((state) => state.setMode);
  const setDisplay = useRhinoState((state) => state.setDisplay);
  const change = (changes: Partial<RhinoDisplaySettings>) => setDisplay(name, changes);
  const isWireframe = mode === 'wireframe';
  const shadedTitle = isWireframe ? SHADED_ONLY : undefined;
  const rows = (list: readonly DisplayRow[]) =>
    list.map((row) => <SwitchRow key={row.label} {...{ row, settings, isWireframe }} onChange={change} />);

  return (
    <>
      <RhinoPanelTitle>Display</RhinoPanelTitle>
      <RhinoPanelBody>
        <RhinoPanelSection title="Viewport settings">
          <RhinoPanelRow label="Active viewport">{settings.title}</RhinoPanelRow>
          <RhinoPanelRow label="Display mode">
            <RhinoSelect
              label="Display mode"
              value={mode}
              options={rhinoDisplayModes.map(({ id, label }) => ({ value: id, label }))}
              onChange={(id) => setMode(name, id)}
            />
          </RhinoPanelRow>
          <Background settings={settings} onChange={change} />
        </RhinoPanelSection>
        <RhinoPanelSection title="General settings">
          {rows(GENERAL)}
          <div title={shadedTitle} className="flex items-center gap-1.5 pl-3 text-sm">
            Transparency:
            <DraftInput
              inputMode="numeric"
              aria-label="Transparency in per cent"
              className="w-12"
              value={`${settings.transparency}`}
              disabled={isWireframe}
              onCommit={(text) => {
                const typed = readTyped('share', text);
                if (typed !== null) change({ transparency: Math.min(100, Math.max(0, typed)) });
              }}
            />
            %
          </div>
        </RhinoPanelSection>
        <RhinoPanelSection title="Grid & axis settings">
          {rows([{ label: 'Z axis', edits: 'zAxis' }])}
        </RhinoPanelSection>
        <RhinoPanelSection title="Object settings">
          {rows([{ label: 'Color Backfaces', edits: 'colorBackfaces', shadedOnly: true }])}
          <div title={shadedTitle} className="flex min-h-5.5 items-center gap-1.5 pl-3 text-sm">
            Backface color
            <RhinoColorSwatch
              title="Backface colour"
              color={hexToRgb(settings.backface)}
              disabled={isWireframe}
              onChange={(color) => change({ backface: rgbToHex(color) })}
            />
          </div>
          {rows(inRhino('Bounding box display'))}
        </RhinoPanelSection>
        <RhinoPanelSection title="Clipping plane settings">
          {rows(inRhino('Show edges', 'Show fills'))}
        </RhinoPanelSection>
        <div className="p-2">
          <RhinoButton
            className="w-full"
            title="Opens in Rhino"
            disabled={!isLive}
            onClick={() => void dolva.rhino.show(src, { script: '_Options' }).catch(() => {})}
          >
            Edit {rhinoDisplayModes.find(({ id }) => id === mode)?.label} settings
          </RhinoButton>
        </div>
      </RhinoPanelBody>
    </>
  );
}

interface SettingsProps {
  readonly settings: RhinoDisplaySettings;
  onChange(changes: Partial<RhinoDisplaySettings>): void;
}

function Background({ settings: { background, colors }, onChange }: SettingsProps) {
  const count = rhinoBackgroundKinds.find(({ value }) => value === background)?.colors ?? 0;
  function setColor(at: number, color: string): void {
    const [a, b, c, d] = colors;
    onChange({
      colors: [at === 0 ? color : a, at === 1 ? color : b, at === 2 ? color : c, at === 3 ? color : d],
    });
  }
  return (
    <>
      <RhinoPanelRow label="Background">
        <RhinoSelect
          label="Background"
          value={background}
          options={rhinoBackgroundKinds}
          onChange={(kind) => onChange({ background: kind })}
        />
      </RhinoPanelRow>
      {count > 0 && (
        <RhinoPanelRow label="Colors">
          {colors.slice(0, count).map((color, at) => (
            <RhinoColorSwatch
              // biome-ignore lint/suspicious/noArrayIndexKey: two colours may be equal
              key={at}
              title={`Background colour ${at + 1}`}
              color={hexToRgb(color)}
              onChange={(picked) => setColor(at, rgbToHex(picked))}
            />
          ))}
        </RhinoPanelRow>
      )}
    </>
  );
}

interface SwitchRowProps extends SettingsProps {
  readonly row: DisplayRow;
  readonly isWireframe: boolean;
}

function SwitchRow({
  row: { label, edits, shows, shadedOnly },
  settings,
  isWireframe,
  onChange,
}: SwitchRowProps) {
  const shown = edits ?? shows;
  const isOutOfMode = shadedOnly === true && isWireframe;
  return (
    <div className="pl-3">
      <RhinoTriCheckbox
        label={label}
        title={edits ? (isOutOfMode ? SHADED_ONLY : undefined) : UNSUPPORTED}
        checked={shown !== undefined && settings[shown]}
        disabled={!edits || isOutOfMode}
        onChange={(isOn) => edits && onChange({ [edits]: isOn })}
      />
    </div>
  );
}
