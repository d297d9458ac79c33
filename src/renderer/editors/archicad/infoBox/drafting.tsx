import {
  ArrowheadAttributesIcon,
  ArrowheadTypeIcon,
  ContourPenIcon,
  FillCategoryIcon,
  FillPensIcon,
  LinePenIcon,
  OutlineTypeIcon,
} from '../chrome/icons/infoBox';
import { penColour } from '../fields/colours';
import { GeometryMethodRow } from './GeometryMethodRow';
import { InfoCell, InfoGroup, InfoPictogram, Unit } from './kit';
import {
  ArchicadOnlyRow,
  ChoiceRow,
  effectiveValue,
  LayerRow,
  type RowProps,
  SettingRow,
  SizesRow,
  Slot,
} from './rows';

// Fills

export function FillBody({ subject }: RowProps) {
  return (
    <>
      <LayerRow subject={subject} />
      <GeometryMethodRow tool="fill" />
      {subject.kind === 'selection' ? (
        <ChoiceRow subject={subject} title="Fill Category" of="fillCategory" icon={FillCategoryIcon} />
      ) : (
        <ArchicadOnlyRow title="Fill Category" />
      )}
      <FillTypeRow subject={subject} />
      <InfoGroup title="Fill Pen">
        <FillPen {...{ subject, row: 'upper', pen: 'fillPenIndex', colour: 'foregroundColor' }} />
        <FillPen {...{ subject, row: 'lower', pen: 'fillBackgroundPenIndex', colour: 'backgroundColor' }} />
      </InfoGroup>
      <ArchicadOnlyRow title="Outline Type" icons={[OutlineTypeIcon]} />
      <SizesRow
        subject={subject}
        title="Contour Pen"
        upper={{ of: 'contourPenIndex', icon: ContourPenIcon }}
      />
    </>
  );
}

function FillTypeRow({ subject }: RowProps) {
  const type = subject.settings.get('fillId');
  const chosen = type && String(effectiveValue(type)).toUpperCase();
  const fill = subject.plan.fills.find(({ guid }) => guid.toUpperCase() === chosen);
  return (
    <InfoGroup title="Fill Type">
      <InfoCell row="cells" w={26}>
        {fill && <FillPattern bits={fill.bitPattern} />}
      </InfoCell>
      <InfoCell row="cells" x={34} w={146}>
        <Slot subject={subject} of="fillId" title="Fill Type" />
      </InfoCell>
    </InfoGroup>
  );
}

const ROWS_OF_PATTERN = 8;

/** Eight rows of eight dots, over and over. */
function FillPattern({ bits }: { readonly bits: string }) {
  let dots = '';
  for (let y = 0; y < ROWS_OF_PATTERN; y++) {
    const row = Number.parseInt(bits.slice(2 * y, 2 * y + 2), 16);
    for (let x = 0; x < ROWS_OF_PATTERN; x++) if (row & (0x80 >> x)) dots += `M${x} ${y}h1v1h-1z`;
  }
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"><path d="${dots}"/></svg>`;
  return (
    <span
      aria-hidden="true"
      className="h-[21px] w-[25px] rounded-[3px] border border-(--ac-edge) bg-white"
      style={{ backgroundImage: `url("data:image/svg+xml,${encodeURIComponent(svg)}")` }}
    />
  );
}

interface FillPenProps extends RowProps {
  readonly row: 'upper' | 'lower';
  readonly pen: string;
  readonly colour: string;
}

/** A colour of its own goes before that of its pen. */
function FillPen({ subject, row, pen, colour }: FillPenProps) {
  const { plan, settings } = subject;
  const chosen = settings.get(pen);
  const penHex = chosen && penColour(plan.pens, effectiveValue(chosen));
  return (
    <>
      <InfoPictogram
        icon={row === 'upper' ? FillPensIcon : ContourPenIcon}
        size={19}
        row={row}
        x={12}
        w={28}
      />
      <InfoCell row={row} x={48} w={84}>
        <Slot subject={subject} of={pen} title="Fill Pen" />
      </InfoCell>
      <InfoCell row={row} x={138} w={38}>
        <Slot subject={subject} of={colour} title="Fill Pen" {...(penHex && { colour: penHex })} />
      </InfoCell>
    </>
  );
}

// Lines

const LINE_TOOLS: Readonly<Record<string, string>> = {
  PolyLine: 'polyline',
  Arc: 'arc',
  Circle: 'arc',
  Spline: 'spline',
};

const toolFor = (subject: RowProps['subject']): string =>
  subject.kind === 'tool' ? subject.tool : (LINE_TOOLS[subject.type ?? ''] ?? 'line');

const SAMPLE_PX = 26;

function LineTypeRow({ subject }: RowProps) {
  const type = subject.settings.get('lineTypeId');
  const chosen = type && String(effectiveValue(type)).toUpperCase();
  const dash = subject.plan.lineTypes.find(({ guid }) => guid.toUpperCase() === chosen)?.dash;
  // Two repeats fit, however long they are on paper.
  const unit = SAMPLE_PX / 2 / (dash?.reduce((sum, part) => sum + part, 0) || 1);
  return (
    <InfoGroup title="Line Type">
      <InfoCell row="cells" w={SAMPLE_PX}>
        {dash && (
          <svg aria-hidden="true" width={SAMPLE_PX} height="2" className="text-(--ac-icon)">
            <line
              x2={SAMPLE_PX}
              y1="1"
              y2="1"
              stroke="currentColor"
              strokeWidth="1.5"
              strokeDasharray={dash.map((part) => Math.max(1, part * unit)).join(' ')}
            />
          </svg>
        )}
      </InfoCell>
      <InfoCell row="cells" x={34} w={146}>
        <Slot subject={subject} of="lineTypeId" title="Line Type" />
      </InfoCell>
    </InfoGroup>
  );
}

function LineTypeAndPen({ subject }: RowProps) {
  return (
    <>
      <LineTypeRow subject={subject} />
      <SizesRow subject={subject} title="Pen" upper={{ of: 'linePenIndex', icon: LinePenIcon }} />
    </>
  );
}

/** For lines of several kinds together. */
export function LineMixBody({ subject }: RowProps) {
  return (
    <>
      <LayerRow subject={subject} />
      <LineTypeAndPen subject={subject} />
    </>
  );
}

export function LineFamilyBody({ subject }: RowProps) {
  return (
    <>
      <LayerRow subject={subject} />
      <GeometryMethodRow tool={toolFor(subject)} />
      <LineTypeAndPen subject={subject} />
      {subject.kind === 'selection' ? (
        <ChoiceRow subject={subject} title="Line Category" of="lineCategory" />
      ) : (
        <ArchicadOnlyRow title="Line Category" />
      )}
    </>
  );
}

export function LineBody({ subject }: RowProps) {
  return (
    <>
      <LineFamilyBody subject={subject} />
      <ArchicadOnlyRow title="Arrowhead Types" icons={[ArrowheadTypeIcon]} />
      <ArchicadOnlyRow title="Arrowhead Attributes" icons={[ArrowheadAttributesIcon]} />
    </>
  );
}

export function ArcBody({ subject }: RowProps) {
  const radius = subject.settings.get('radius');
  return (
    <>
      <LineFamilyBody subject={subject} />
      {radius && <SettingRow setting={radius} />}
      {subject.settings.has('begAngle') && (
        <InfoGroup title="Arc Angles">
          {(
            [
              ['upper', 'Start', 'begAngle'],
              ['lower', 'End', 'endAngle'],
            ] as const
          ).map(([row, label, key]) => (
            <div key={key}>
              <InfoCell row={row} x={8} w={36}>
                {label}
              </InfoCell>
              <InfoCell row={row} x={48} w={104}>
                <Slot subject={subject} of={key} title="Arc Angles" />
              </InfoCell>
              <Unit row={row} x={157} of="angle" />
            </div>
          ))}
        </InfoGroup>
      )}
    </>
  );
}
