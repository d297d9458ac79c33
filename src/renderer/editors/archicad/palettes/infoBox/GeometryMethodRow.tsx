import { DropdownMenu } from 'radix-ui';
import {
  ArcDimensionIcon,
  AssociativeLabelIcon,
  HorizontalDimensionIcon,
  IndependentLabelIcon,
  PointDimensionIcon,
} from '../../chrome/icons/annotations';
import { MoreIcon } from '../../chrome/icons/controls';
import type { EditorIcon } from '../../chrome/icons/drawIcon';
import {
  ArcWallIcon,
  CaptureAreaIcon,
  ChainedLineIcon,
  EllipseIcon,
  MagicWandIcon,
  PolygonFillIcon,
  PolygonSlabIcon,
  RectangleFillIcon,
  RectangleLineIcon,
  RectangleSlabIcon,
  RectangleWallIcon,
  RotatedFillIcon,
  RotatedLineIcon,
  RotatedSlabIcon,
  RotatedWallIcon,
  SingleLineIcon,
  StraightWallIcon,
} from '../../chrome/icons/infoBox';
import { ArcToolIcon } from '../../chrome/icons/tools';
import type { ArchicadToolSpec } from '../../editorTypes';
import { noPluginCommandText } from '../../fields/choices';
import { SelectField } from '../../fields/fields';
import { useDrawSettings } from '../../tools/settings/useDrawSettings';
import { toolOf } from '../../tools/table';
import { ChoiceMenu } from './ChoiceMenu';
import { cellAt, InfoButton, InfoCell, InfoGroup } from './kit';

interface MethodCell {
  readonly icon: EditorIcon;
  /**
   * Drawing methods of the button. Several are offered in a menu. If empty, the method is only available in
   * Archicad.
   */
  readonly methods: readonly string[];
  readonly name?: string;
}

const WAND: MethodCell = { icon: MagicWandIcon, methods: ['wand'] };

/** Buttons for the drawing methods of each tool. Tools that aren't listed here show a menu instead. */
const CELLS: Readonly<Record<string, readonly MethodCell[]>> = {
  wall: [
    { icon: StraightWallIcon, methods: ['chain', 'single'] },
    { icon: ArcWallIcon, methods: ['arcCentre', 'arc3'] },
    { icon: RectangleWallIcon, methods: ['rectangle'] },
    { icon: RotatedWallIcon, methods: ['rotatedRect'] },
  ],
  slab: [
    { icon: PolygonSlabIcon, methods: ['polygon'] },
    { icon: RectangleSlabIcon, methods: ['rectangle'] },
    { icon: RotatedSlabIcon, methods: ['rotatedRect'] },
    WAND,
  ],
  fill: [
    { icon: PolygonFillIcon, methods: ['polygon'] },
    { icon: RectangleFillIcon, methods: ['rectangle'] },
    { icon: RotatedFillIcon, methods: ['rotatedRect'] },
    WAND,
  ],
  line: [
    { icon: SingleLineIcon, methods: ['single'] },
    { icon: ChainedLineIcon, methods: ['chain'] },
    { icon: RectangleLineIcon, methods: ['rectangle'] },
    { icon: RotatedLineIcon, methods: ['rotatedRect'] },
  ],
  polyline: [
    { icon: ChainedLineIcon, methods: ['polygon'] },
    { icon: RectangleLineIcon, methods: ['rectangle'] },
    { icon: RotatedLineIcon, methods: ['rotatedRect'] },
  ],
  arc: [
    { icon: ArcToolIcon, methods: ['arcCentre', 'arc3', 'circle'] },
    { icon: EllipseIcon, methods: ['ellipse'] },
  ],
  worksheet: [
    { icon: CaptureAreaIcon, methods: [], name: 'Capture Screen' },
    { icon: ChainedLineIcon, methods: ['polygon'] },
    { icon: RectangleLineIcon, methods: ['rectangle'] },
    { icon: RotatedLineIcon, methods: ['rotatedRect'] },
  ],
  dimension: [
    { icon: HorizontalDimensionIcon, methods: ['skew', 'horizontal', 'vertical'] },
    { icon: ArcDimensionIcon, methods: [] },
    { icon: PointDimensionIcon, methods: [] },
  ],
  label: [
    { icon: AssociativeLabelIcon, methods: ['associative'] },
    { icon: IndependentLabelIcon, methods: ['independent'] },
  ],
};

const TITLE = 'Geometry Method';

/** Row for the drawing method of a tool. It is also shown while elements of the tool's type are selected. */
export function GeometryMethodRow({ tool }: { readonly tool: string }) {
  const spec = toolOf(tool);
  return spec ? <Methods tool={spec} /> : null;
}

function Methods({ tool }: { readonly tool: ArchicadToolSpec }) {
  const { settings, change } = useDrawSettings(tool);
  const methods = tool.draws?.methods ?? [];
  if (methods.length < 2) return null;
  const cells = CELLS[tool.tool];
  const pick = (method: string) => change({ ...settings, method });
  return (
    <InfoGroup title={TITLE}>
      {cells ? (
        cells.map((cell, at) => (
          <InfoCell key={cell.methods.join() || at} row="cells" {...cellAt(at)}>
            {cell.methods.length > 0 ? (
              <Method {...{ cell, tool, pick }} chosen={settings.method} />
            ) : (
              <InfoButton
                icon={cell.icon}
                label={cell.name ?? TITLE}
                disabled={noPluginCommandText(cell.name ?? TITLE)}
              />
            )}
          </InfoCell>
        ))
      ) : (
        <InfoCell row="cells">
          <SelectField
            variant="info"
            aria-label={TITLE}
            value={settings.method}
            options={methods.map(({ id, label }) => ({ value: id, label }))}
            onCommit={(method) => {
              pick(method);
              return true;
            }}
          />
        </InfoCell>
      )}
    </InfoGroup>
  );
}

interface MethodProps {
  readonly cell: MethodCell;
  readonly tool: ArchicadToolSpec;
  readonly chosen: string;
  pick(method: string): void;
}

function Method({ cell: { icon, methods }, tool, chosen, pick }: MethodProps) {
  const labelOf = (method: string) => tool.draws?.methods.find(({ id }) => id === method)?.label ?? method;
  const [first = ''] = methods;
  const shown = methods.includes(chosen) ? chosen : first;
  return (
    <>
      <InfoButton
        icon={icon}
        label={labelOf(shown)}
        pressed={methods.includes(chosen)}
        className={methods.length > 1 ? 'pr-2.5' : ''}
        onClick={() => pick(shown)}
      />
      {methods.length > 1 && (
        <DropdownMenu.Root modal={false}>
          <DropdownMenu.Trigger
            aria-label={`More than ${labelOf(shown)}`}
            className="focus-inset absolute inset-y-0 right-0 grid w-3 place-items-center rounded-r-[5px] hover:bg-(--ac-hover)"
          >
            <MoreIcon />
          </DropdownMenu.Trigger>
          <ChoiceMenu
            choices={methods.map((value) => ({ value, label: labelOf(value) }))}
            chosen={chosen}
            onPick={pick}
          />
        </DropdownMenu.Root>
      )}
    </>
  );
}
