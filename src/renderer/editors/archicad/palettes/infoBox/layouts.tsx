import type { ReactNode } from 'react';
import { SlabStructureIcon } from '../../chrome/icons/infoBox';
import { toolOf } from '../../tools/table';
import {
  AngleDimensionBody,
  DimensionBody,
  LabelBody,
  LevelDimensionBody,
  RadialDimensionBody,
  TextBody,
} from './annotations';
import { SlabBody, WallBody } from './building';
import { ArcBody, FillBody, LineBody, LineFamilyBody, LineMixBody } from './drafting';
import { GeometryMethodRow } from './GeometryMethodRow';
import { OpeningBody } from './OpeningBody';
import { ChoiceRow, LayerRow, type RowProps } from './rows';
import { StructureRow } from './StructureRow';
import type { InfoSubject } from './settings';
import { WorksheetBody } from './WorksheetBody';

/** Arrangement of an element type's settings in the Info Box, for selected elements and for the tool. */
export interface InfoLayout {
  readonly Body: (props: RowProps) => ReactNode;
  /** Keys of the settings that `Body` contains. All other settings are shown after it. */
  readonly shows: readonly string[];
}

const STRUCTURE = ['structureType', 'structureId'];
const LINE = ['layerIndex', 'lineTypeId', 'linePenIndex', 'lineCategory'];
const TEXT = [
  'layerIndex',
  'textHeight',
  'fontName',
  'penIndex',
  'justification',
  'boldOn',
  'italicOn',
  'underlineOn',
  'strikeoutOn',
  'bold',
  'italic',
  'underline',
  'strikeout',
];

/** For element types without a special arrangement. */
const PLAIN: InfoLayout = {
  Body: ({ subject }) => (
    <>
      <LayerRow subject={subject} />
      {subject.kind === 'tool' ? (
        <GeometryMethodRow tool={subject.tool} />
      ) : (
        subject.settings.has('floorIndex') && (
          <ChoiceRow subject={subject} title="Home Story" of="floorIndex" />
        )
      )}
      <StructureRow subject={subject} icon={SlabStructureIcon} />
    </>
  ),
  shows: ['layerIndex', 'floorIndex', ...STRUCTURE],
};

const opening: InfoLayout = {
  Body: OpeningBody,
  shows: ['libraryPartName', 'width', 'height', 'sillHeight', 'reveal', 'revealDepthOffset'],
};
const line: InfoLayout = { Body: LineBody, shows: LINE };
const arc: InfoLayout = { Body: ArcBody, shows: [...LINE, 'radius', 'begAngle', 'endAngle'] };

const LAYOUTS: Readonly<Record<string, InfoLayout>> = {
  Wall: {
    Body: WallBody,
    shows: [
      'layerIndex',
      'referenceLineLocation',
      'flipped',
      ...STRUCTURE,
      'topLink',
      'floorIndex',
      'height',
      'bottomOffset',
    ],
  },
  Slab: {
    Body: SlabBody,
    shows: ['layerIndex', 'referencePlaneLocation', ...STRUCTURE, 'floorIndex', 'thickness', 'level'],
  },
  Door: opening,
  Window: opening,
  Hatch: {
    Body: FillBody,
    shows: [
      'layerIndex',
      'fillCategory',
      'fillId',
      'foregroundColor',
      'backgroundColor',
      'fillPenIndex',
      'fillBackgroundPenIndex',
      'contourPenIndex',
    ],
  },
  Line: line,
  PolyLine: line,
  Arc: arc,
  Circle: arc,
  Spline: { Body: LineFamilyBody, shows: LINE },
  LineFamily: { Body: LineMixBody, shows: LINE },
  Worksheet: { Body: WorksheetBody, shows: ['layerIndex', 'referenceId', 'worksheetName', 'markerType'] },

  Text: {
    Body: TextBody,
    shows: [...TEXT, 'angle', 'contourOn', 'usedContour', 'contourPenIndex'],
  },
  Label: {
    Body: LabelBody,
    // Listed to hide the home story, since a label is always on the story of its element.
    shows: [...TEXT, 'floorIndex', 'leaderInput', 'leaderShape'],
  },
  Dimension: {
    Body: DimensionBody,
    shows: [
      'layerIndex',
      'appearance',
      'markerType',
      'markerSize',
      'markerPen',
      'linePen',
      'witnessForm',
      'witnessVal',
      'textPosition',
      'textHeight',
      'textPen',
      'textFont',
      'textFrameOn',
      'textFrame',
    ],
  },
  LevelDimension: {
    Body: LevelDimensionBody,
    shows: ['layerIndex', 'dimForm', 'textHeight', 'markerSize', 'angle', 'textPen', 'pen'],
  },
  RadialDimension: {
    Body: RadialDimensionBody,
    shows: ['layerIndex', 'textHeight', 'linePen', 'textPen'],
  },
  AngleDimension: {
    Body: AngleDimensionBody,
    shows: ['layerIndex', 'smallArc', 'textHeight', 'linePen', 'textPen'],
  },
};

export function layoutOf(subject: InfoSubject): InfoLayout {
  const type = subject.kind === 'tool' ? toolOf(subject.tool)?.draws?.kind : subject.type;
  return LAYOUTS[type ?? ''] ?? PLAIN;
}
