import {
  AlignCenterIcon,
  AlignLeftIcon,
  AlignRightIcon,
  BaselineDimensionIcon,
  BoldIcon,
  ByNodesIcon,
  ContourIcon,
  CumulativeDimensionIcon,
  DiameterIcon,
  ElevationDimensionIcon,
  FontSizeIcon,
  ItalicIcon,
  JustifiedIcon,
  LargeAngleIcon,
  LinearDimensionIcon,
  MarkerSizeIcon,
  OneClickIcon,
  PointerBentIcon,
  PointerFramedIcon,
  PointerStraightIcon,
  RadiusIcon,
  RotationIcon,
  SmallAngleIcon,
  StrikethroughIcon,
  TextAboveIcon,
  TextAsideIcon,
  TextBelowIcon,
  TextInIcon,
  UnderlineIcon,
  WitnessFormIcon,
} from '../../chrome/icons/annotations';
import { ContourPenIcon, LinePenIcon, MarkerIcon, TextPenIcon } from '../../chrome/icons/infoBox';
import { labelClassOf, placedDimensionText } from '../../fields/annotations';
import { LEVEL_MARKERS, noPluginCommandText } from '../../fields/choices';
import { VARIES_TEXT } from '../../fields/fields';
import { labelTool } from '../../tools/drafting/label';
import { useDrawSettings } from '../../tools/settings/useDrawSettings';
import { GeometryMethodRow } from './GeometryMethodRow';
import { cellAt, InfoButton, InfoCell, InfoGroup, InfoPictogram, InfoValue, Unit } from './kit';
import {
  ArchicadOnlyRow,
  type Cell,
  CellsRow,
  ChoiceRow,
  type Flag,
  FlagButton,
  FlagsRow,
  LayerRow,
  type RowProps,
  SizesRow,
  Slot,
} from './rows';
import { SettingControl } from './SettingControl';
import type { InfoSubject, ShownSetting } from './settings';
import { withValue } from './toolSubject';

const TEXT_STYLES: readonly Flag[] = [
  { of: ['boldOn', 'bold'], icon: BoldIcon, label: 'Bold' },
  { of: ['italicOn', 'italic'], icon: ItalicIcon, label: 'Italic' },
  { of: ['underlineOn', 'underline'], icon: UnderlineIcon, label: 'Underline' },
  { of: ['strikeoutOn', 'strikeout'], icon: StrikethroughIcon, label: 'Strikethrough' },
];

const ALIGNMENTS: readonly Cell[] = [
  { icon: AlignLeftIcon, label: 'Left', value: 'Left' },
  { icon: AlignCenterIcon, label: 'Center', value: 'Center' },
  { icon: AlignRightIcon, label: 'Right', value: 'Right' },
  { icon: JustifiedIcon, label: 'Justified', value: 'Full' },
];

const FONT_SIZE = { of: 'textHeight', icon: FontSizeIcon, isOnPaper: true } as const;

export function TextBody({ subject }: RowProps) {
  return (
    <>
      <LayerRow subject={subject} />
      <ChoiceRow subject={subject} title="Font Type" of="fontName" />
      <SizesRow
        subject={subject}
        title="Font Size and Rotation"
        upper={FONT_SIZE}
        lower={{ of: 'angle', icon: RotationIcon }}
      />
      <FlagsRow subject={subject} title="Text Style" flags={TEXT_STYLES} />
      <CellsRow subject={subject} title="Alignment" of="justification" cells={ALIGNMENTS} />
      <SizesRow subject={subject} title="Text Pen" upper={{ of: 'penIndex', icon: TextPenIcon }} />
      <InfoGroup title="Text Contour Line">
        <InfoCell row="cells" w={44}>
          <FlagButton
            subject={subject}
            of={['contourOn', 'usedContour']}
            icon={ContourIcon}
            label="Text Contour Line"
          />
        </InfoCell>
        <InfoPictogram icon={ContourPenIcon} size={19} row="field" x={52} w={24} />
        <InfoCell row="field" x={80} w={72}>
          <Slot subject={subject} of="contourPenIndex" title="Text Contour Line" />
        </InfoCell>
      </InfoGroup>
    </>
  );
}

// Labels

function labelClass(subject: InfoSubject): string {
  if (subject.kind === 'tool') return 'Text / Autotext';
  const { elements, context } = subject;
  const [found, ...others] = new Set(
    elements.map((element) => labelClassOf(context.details.get(element.guid), element)),
  );
  if (others.length > 0) return VARIES_TEXT;
  return { Symbol: 'Symbol Label', Text: 'Text / Autotext' }[found ?? ''] ?? '—';
}

const LEADER_INPUTS: readonly Cell[] = [
  { icon: OneClickIcon, label: 'One Click', value: 'click' },
  { icon: ByNodesIcon, label: 'By Nodes', value: 'nodes' },
];

/** Row for drawing new labels. It is also shown while labels are selected. */
function LeaderInputRow() {
  const { settings, change } = useDrawSettings(labelTool);
  const chosen = settings.values.leaderInput ?? 'click';
  return (
    <InfoGroup title="Leader Line Input">
      {LEADER_INPUTS.map(({ icon, label, value = null }, at) => (
        <InfoCell key={label} row="cells" {...cellAt(at)}>
          <InfoButton
            {...{ icon, label }}
            pressed={chosen === value}
            onClick={() => change(withValue(settings, 'leaderInput', value))}
          />
        </InfoCell>
      ))}
    </InfoGroup>
  );
}

export function LabelBody({ subject }: RowProps) {
  const isTool = subject.kind === 'tool';
  return (
    <>
      <LayerRow subject={subject} />
      <GeometryMethodRow tool="label" />
      <LeaderInputRow />
      <InfoGroup title="Label Type">
        <InfoCell row="field">
          <InfoValue
            title={
              isTool
                ? 'Dolva places Text / Autotext labels: symbol labels are placed in Archicad'
                : noPluginCommandText('Label Type')
            }
          >
            {labelClass(subject)}
          </InfoValue>
        </InfoCell>
      </InfoGroup>
      <ChoiceRow subject={subject} title="Font Type" of="fontName" />
      <SizesRow
        subject={subject}
        title="Font Size and Pen"
        upper={FONT_SIZE}
        lower={{ of: 'penIndex', icon: TextPenIcon }}
      />
      <FlagsRow subject={subject} title="Text Style" flags={TEXT_STYLES} />
      <CellsRow subject={subject} title="Text Alignment" of="justification" cells={ALIGNMENTS} />
      <ChoiceRow subject={subject} title="Leader Shape" of="leaderShape" />
    </>
  );
}

// Dimensions

const DIMENSION_TYPES: readonly Cell[] = [
  { icon: LinearDimensionIcon, label: 'Linear', value: 'Linear' },
  { icon: CumulativeDimensionIcon, label: 'Cumulative', value: 'Cumulative' },
  { icon: BaselineDimensionIcon, label: 'Baseline', value: 'Baseline' },
  { icon: ElevationDimensionIcon, label: 'Elevation', value: 'Elevation' },
];

const TEXT_POSITIONS: readonly Cell[] = [
  { icon: TextAboveIcon, label: 'Above', value: 'Above' },
  { icon: TextInIcon, label: 'In', value: 'In' },
  { icon: TextBelowIcon, label: 'Below', value: 'Below' },
  { icon: TextAsideIcon, label: 'Text Position' },
];

export function DimensionBody({ subject }: RowProps) {
  return (
    <>
      <LayerRow subject={subject} />
      <CellsRow subject={subject} title="Dimension Type" of="appearance" cells={DIMENSION_TYPES} />
      <GeometryMethodRow tool="dimension" />
      <ChoiceRow subject={subject} title="Marker Type" of="markerType" icon={MarkerIcon} />
      <SizesRow
        subject={subject}
        title="Marker Size and Pen"
        upper={{ of: 'markerSize', icon: MarkerSizeIcon, isOnPaper: true }}
        lower={{ of: 'markerPen', icon: LinePenIcon }}
      />
      <InfoGroup title="Witness Line">
        <InfoCell row="cells" w={96}>
          <Slot subject={subject} of="witnessForm" title="Witness Line" icon={WitnessFormIcon} />
        </InfoCell>
        <InfoCell row="field" x={104} w={50}>
          <Slot subject={subject} of="witnessVal" title="Witness Line" />
        </InfoCell>
        <Unit row="field" x={157} />
      </InfoGroup>
      <CellsRow subject={subject} title="Text Position" of="textPosition" cells={TEXT_POSITIONS} />
      <ChoiceRow subject={subject} title="Font Type" of="textFont" />
      <SizesRow
        subject={subject}
        title="Font Size and Pen"
        upper={FONT_SIZE}
        lower={{ of: 'textPen', icon: TextPenIcon }}
      />
      <SizesRow subject={subject} title="Dimension Line Pen" upper={{ of: 'linePen', icon: LinePenIcon }} />
      <FlagsRow
        subject={subject}
        title="Text Frame"
        flags={[{ of: ['textFrameOn', 'textFrame'], icon: ContourIcon, label: 'Text Frame' }]}
      />
    </>
  );
}

/**
 * Returns the reason why placed dimensions can't be changed. For their tool, only some settings are missing.
 */
function reasonFor(subject: InfoSubject, type: string): { readonly reason?: string } {
  const reason = subject.kind === 'selection' ? placedDimensionText(type) : undefined;
  return reason === undefined ? {} : { reason };
}

/** The tool stores the marker as a number, so it is converted to a choice. */
const asLevelMarker = (form: ShownSetting): ShownSetting =>
  form.kind === 'select'
    ? form
    : {
        ...form,
        kind: 'select',
        options: LEVEL_MARKERS,
        commit: (chosen) => form.commit(chosen === null ? null : Number(chosen)),
      };

export function LevelDimensionBody({ subject }: RowProps) {
  const reasonProps = reasonFor(subject, 'LevelDimension');
  const form = subject.settings.get('dimForm');
  return (
    <>
      <LayerRow subject={subject} />
      {form && (
        <InfoGroup title="Marker Type">
          <InfoCell row="cells">
            <SettingControl setting={asLevelMarker(form)} icon={MarkerIcon} />
          </InfoCell>
        </InfoGroup>
      )}
      <SizesRow subject={subject} title="Font Size" upper={FONT_SIZE} />
      <ArchicadOnlyRow title="Font Type" {...reasonProps} />
      <SizesRow
        subject={subject}
        title="Marker Size and Rotation"
        upper={{ of: 'markerSize', icon: MarkerSizeIcon, isOnPaper: true }}
        lower={{ of: 'angle', icon: RotationIcon }}
      />
      <SizesRow
        subject={subject}
        title="Text and Marker Pens"
        upper={{ of: 'textPen', icon: TextPenIcon }}
        lower={{ of: 'pen', icon: LinePenIcon }}
      />
      <ArchicadOnlyRow title="Text Style" icons={TEXT_STYLES.map(({ icon }) => icon)} {...reasonProps} />
    </>
  );
}

const POINTERS = [PointerStraightIcon, PointerBentIcon, PointerFramedIcon];
const POSITIONS = [TextAboveIcon, TextInIcon, TextBelowIcon];

export function RadialDimensionBody({ subject }: RowProps) {
  const reasonProps = reasonFor(subject, 'RadialDimension');
  return (
    <>
      <LayerRow subject={subject} />
      <ArchicadOnlyRow title="Dimension Type" icons={[RadiusIcon, DiameterIcon]} {...reasonProps} />
      <ArchicadOnlyRow title="Pointer Line and Text" icons={POINTERS} {...reasonProps} />
      <ArchicadOnlyRow title="Marker Type" {...reasonProps} />
      <ArchicadOnlyRow title="Text Position" icons={POSITIONS} {...reasonProps} />
      <PlacedText subject={subject} reason={reasonProps.reason} />
    </>
  );
}

const ANGLES: readonly Cell[] = [
  { icon: SmallAngleIcon, label: 'Smaller Angle', value: true },
  { icon: LargeAngleIcon, label: 'Larger Angle', value: false },
];

export function AngleDimensionBody({ subject }: RowProps) {
  const reasonProps = reasonFor(subject, 'AngleDimension');
  return (
    <>
      <LayerRow subject={subject} />
      {subject.kind === 'tool' ? (
        <CellsRow subject={subject} title="Dimension Type" of="smallArc" cells={ANGLES} />
      ) : (
        <ArchicadOnlyRow title="Dimension Type" icons={ANGLES.map(({ icon }) => icon)} {...reasonProps} />
      )}
      <ArchicadOnlyRow title="Marker Type" {...reasonProps} />
      <ArchicadOnlyRow title="Text Position" icons={POSITIONS} {...reasonProps} />
      <ArchicadOnlyRow title="Pointer Line and Text" icons={POINTERS} {...reasonProps} />
      <PlacedText subject={subject} reason={reasonProps.reason} />
    </>
  );
}

interface PlacedTextProps extends RowProps {
  readonly reason: string | undefined;
}

function PlacedText({ subject, reason }: PlacedTextProps) {
  if (reason !== undefined) {
    return (
      <>
        <ArchicadOnlyRow title="Font Size" reason={reason} />
        <ArchicadOnlyRow title="Font Type" reason={reason} />
      </>
    );
  }
  return (
    <>
      <SizesRow subject={subject} title="Font Size" upper={FONT_SIZE} />
      <ArchicadOnlyRow title="Font Type" />
      <SizesRow
        subject={subject}
        title="Line and Text Pens"
        upper={{ of: 'linePen', icon: LinePenIcon }}
        lower={{ of: 'textPen', icon: TextPenIcon }}
      />
    </>
  );
}
