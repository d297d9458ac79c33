import type { ReactNode } from 'react';
import {
  SlabHeightsIcon,
  SlabStructureIcon,
  WallHeightsIcon,
  WallStructureIcon,
} from '../chrome/icons/infoBox';
import { HeightsRow, LinkedStoriesRow, ReferenceLineRow, type RowProps } from './rows';
import { StructureRow } from './StructureRow';

/** The groups that elements of a type have in a place of their own, for selected ones and for their tool. */
export interface InfoLayout {
  /** The tool that makes them. */
  readonly tool: string;
  readonly Body: (props: RowProps & { readonly floorPlan: ReactNode }) => ReactNode;
  /** The settings that it shows; all others follow it. */
  readonly shows: readonly string[];
}

export const INFO_LAYOUTS: Readonly<Record<string, InfoLayout>> = {
  Wall: {
    tool: 'wall',
    Body: ({ subject, floorPlan }) => (
      <>
        <ReferenceLineRow subject={subject} />
        <StructureRow subject={subject} icon={WallStructureIcon} />
        {floorPlan}
        <LinkedStoriesRow subject={subject} />
        <HeightsRow subject={subject} icon={WallHeightsIcon} upper="height" lower="bottomOffset" />
      </>
    ),
    shows: [
      ...['referenceLineLocation', 'flipped', 'structureType', 'structureId'],
      ...['topLink', 'floorIndex', 'height', 'bottomOffset'],
    ],
  },
  Slab: {
    tool: 'slab',
    Body: ({ subject }) => (
      <>
        <StructureRow subject={subject} icon={SlabStructureIcon} />
        <HeightsRow subject={subject} icon={SlabHeightsIcon} upper="thickness" lower="level" />
      </>
    ),
    shows: ['structureType', 'structureId', 'thickness', 'level'],
  },
  Roof: {
    tool: 'roof',
    Body: ({ subject }) => <StructureRow subject={subject} icon={SlabStructureIcon} />,
    shows: ['structureType', 'structureId'],
  },
};
