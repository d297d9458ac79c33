import { isRecord } from '../../../../shared/isRecord';
import { number } from '../../../../shared/read';
import type { InfoField } from '../editorTypes';
import { PITCH } from './choices';
import { setsParameter } from './edits';
import { measure, onOff, textField } from './makers';

/** Fields of building elements that mostly correspond directly to Archicad's details. */

const INFO = { info: true } as const;

export const columnFields: readonly InfoField[] = [
  measure('length', 'width', 'Width', { ...INFO, planned: ({ column }) => column?.width }),
  measure('length', 'depth', 'Depth', { ...INFO, planned: ({ column }) => column?.depth }),
  measure('length', 'height', 'Height', { ...INFO, planned: ({ column }) => column?.height }),
  measure('length', 'bottomOffset', 'Bottom Offset'),
  measure('angle', 'axisRotationAngle', 'Rotation', { planned: ({ column }) => column?.angle }),
];

export const beamFields: readonly InfoField[] = [
  measure('length', 'width', 'Width', { ...INFO, planned: ({ beam }) => beam?.width }),
  measure('length', 'height', 'Height', { ...INFO, planned: ({ beam }) => beam?.height }),
  measure('length', 'level', 'Reference Line Offset to Story'),
];

/**
 * Field for the size of a library part. It is set as a parameter, but Archicad returns the sizes together.
 */
const size = (axis: 'x' | 'y', name: string, label: string): InfoField => ({
  key: name,
  label,
  kind: 'length',
  info: true,
  edit: setsParameter(name),
  read: (details, { object }) =>
    (isRecord(details?.dimensions) ? number(details.dimensions[axis]) : undefined) ??
    object?.dimensions[axis],
});

export const objectFields: readonly InfoField[] = [
  size('x', 'A', 'Width (A)'),
  size('y', 'B', 'Depth (B)'),
  measure('angle', 'angle', 'Rotation', { planned: ({ object }) => object?.angle }),
];

export const lampFields: readonly InfoField[] = [...objectFields, onOff('On', 'lightIsOn', 'Light', INFO)];

export const zoneFields: readonly InfoField[] = [
  textField('name', 'Name', { ...INFO, planned: ({ zone }) => zone?.name }),
  textField('numberStr', 'No.', { ...INFO, planned: ({ zone }) => zone?.number }),
  measure('length', 'height', 'Height', INFO),
  measure('length', 'bottomOffset', 'Bottom Offset'),
  measure('length', 'floorThickness', 'Floor Thickness'),
];

export const roofFields: readonly InfoField[] = [
  measure('length', 'thickness', 'Thickness', { ...INFO, planned: ({ roof }) => roof?.thickness }),
  measure('length', 'level', 'Pivot Line Height'),
  measure('angle', 'angle', 'Pitch', { ...INFO, ...PITCH, feature: 'zoneRoofGeometry' }),
];

export const curtainWallFields: readonly InfoField[] = [measure('length', 'height', 'Height', INFO)];

export const railingFields: readonly InfoField[] = [
  measure('length', 'height', 'Height', INFO),
  measure('length', 'bottomOffset', 'Bottom Offset'),
];

export const stairFields: readonly InfoField[] = [
  measure('length', 'totalHeight', 'Total Height', INFO),
  measure('length', 'flightWidth', 'Flight Width', { ...INFO, planned: ({ stair }) => stair?.flightWidth }),
];

export const meshFields: readonly InfoField[] = [
  measure('length', 'level', 'Offset to Home Story', {
    info: true,
    inject: false,
    planned: ({ mesh }) => mesh?.level,
  }),
];

const NEWER = { info: true, feature: 'shellSkylightModify' } as const;

export const shellFields: readonly InfoField[] = [measure('length', 'thickness', 'Thickness', NEWER)];

export const skylightFields: readonly InfoField[] = [
  measure('length', 'width', 'Width', { ...NEWER, planned: ({ opening }) => opening?.width }),
  measure('length', 'height', 'Height', { ...NEWER, planned: ({ opening }) => opening?.height }),
];
