import {
  ArrowheadAttributesIcon,
  ArrowheadTypeIcon,
  ContourPenIcon,
  FillCategoryIcon,
  FillPensIcon,
  LinePenIcon,
  OutlineTypeIcon,
} from '../../chrome/icons/infoBox';
import { penColour } from '../../fields/colours';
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
import { Sample } from './Sample';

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
      <SampleRow subject={subject} title="Fill Type" of="fillId" />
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

function SampleRow({ subject, title, of }: RowProps & { readonly title: string; readonly of: string }) {
  const setting = subject.settings.get(of);
  return (
    <InfoGroup title={title}>
      <InfoCell row="cells" w={26}>
        {setting && <Sample plan={subject.plan} setting={setting} />}
      </InfoCell>
      <InfoCell row="cells" x={34} w={146}>
        <Slot subject={subject} of={of} title={title} />
      </InfoCell>
    </InfoGroup>
  );
}

interface FillPenProps extends RowProps {
  readonly row: 'upper' | 'lower';
  readonly pen: string;
  readonly colour: string;
}

/** Row for a pen of a fill and for its own colour, which takes precedence over the pen's. */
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

function LineTypeAndPen({ subject }: RowProps) {
  return (
    <>
      <SampleRow subject={subject} title="Line Type" of="lineTypeId" />
      <SizesRow subject={subject} title="Pen" upper={{ of: 'linePenIndex', icon: LinePenIcon }} />
    </>
  );
}

/** Info Box for a selection of several kinds of lines. */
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
