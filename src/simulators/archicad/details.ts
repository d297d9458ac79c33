import { distance, type Ring } from '../geometry/points';
import { REFUSED, Refusal } from './Archicad';
import { type Element, levelOf, type Project } from './Project';
import {
  type Fields,
  guidFor,
  guidOf,
  numberOf,
  pointOf,
  recordOf,
  recordsOf,
  ringOf,
  textOf,
} from './values';

/*
 * Heights in an element's details are stored relative to its story, so that they stay correct when it moves
 * to another story. Clients read and write some of these heights above project zero, and use other names when
 * they create elements.
 */

const heightFields: Readonly<Record<string, 'level' | 'bottomOffset'>> = {
  Slab: 'level',
  Roof: 'level',
  Mesh: 'level',
  Beam: 'level',
  Stair: 'level',
  Wall: 'bottomOffset',
  Column: 'bottomOffset',
  CurtainWall: 'bottomOffset',
  Railing: 'bottomOffset',
  Zone: 'bottomOffset',
  Shell: 'bottomOffset',
};

/** Returns the height at which an element starts, measured from its story. */
export const offsetOf = ({ type, details }: Pick<Element, 'type' | 'details'>): number =>
  numberOf(details[heightFields[type] ?? 'bottomOffset']);

const isPlaced = (type: string): boolean => type === 'Object' || type === 'Lamp';

/** Returns the details in the form that clients read. */
export function shownDetails(project: Project, element: Element): Fields {
  const { type, details, floorIndex } = element;
  const level = levelOf(project, floorIndex);
  if (isPlaced(type)) {
    const origin = recordOf(details.origin);
    return { ...details, origin: { ...origin, z: numberOf(origin.z) + level } };
  }
  if (!heightFields[type]) return details;
  // Walls are the only type whose height is reported relative to the story.
  const zCoordinate = offsetOf(element) + (type === 'Wall' ? 0 : level);
  return { ...details, zCoordinate, ...(type === 'Roof' && { angle: details.slantAngle }) };
}

const otherNames: Readonly<Record<string, string>> = {
  polygonCoordinates: 'polygonOutline',
  ownerWallId: 'ownerElementId',
  parentElementId: 'ownerElementId',
  coordinate: 'position',
  anchorPosition: 'position',
  referencePoint: 'dimensionLinePosition',
};

/** Fields of the element itself, as opposed to those of its type. */
const headerFields = new Set([
  'floorIndex',
  'floorInd',
  'layerIndex',
  'id',
  'drawIndex',
  'favoriteName',
  'elementId',
]);

const dimensionSettings = new Set([
  'appearance',
  'linePen',
  'markerType',
  'markerPen',
  'markerSize',
  'witnessForm',
  'witnessVal',
  'textPosition',
  'textHeight',
  'textPen',
  'textFont',
  'textFrame',
]);

const openRing = (ring: Ring): Ring => {
  const first = ring[0];
  const last = ring.at(-1);
  return ring.length > 1 && first && last && distance(first, last) < 1e-9 ? ring.slice(0, -1) : ring;
};

/**
 * Returns the details after a client has written some fields. Clients may use several names for the same
 * field.
 */
export function applySettings(
  project: Project,
  element: Pick<Element, 'type' | 'details' | 'floorIndex'>,
  fields: Fields,
): Fields {
  const { type, floorIndex } = element;
  const level = levelOf(project, floorIndex);
  const details: Record<string, unknown> = { ...element.details };
  for (const [given, value] of Object.entries(fields)) {
    if (headerFields.has(given) || value === undefined) continue;
    const name = otherNames[given] ?? given;
    if (name === 'zCoordinate' && heightFields[type]) {
      details[heightFields[type]] = numberOf(value) - (type === 'Wall' ? 0 : level);
    } else if (name === 'coordinates' && pointOf(value)) {
      setPosition(type, details, recordOf(value), level);
    } else if (name === 'thickness' && type === 'Wall') {
      details.begThickness = value;
      details.endThickness = value;
    } else if (name === 'angle' && type === 'Roof') {
      details.slantAngle = value;
    } else if (name === 'polygonOutline' && type !== 'Mesh') {
      details.polygonOutline = openRing(ringOf(value));
    } else if (name === 'libraryPartName' || name === 'libPart') {
      const part = textOf(name === 'libPart' ? recordOf(value).name : value);
      if (part) details.libPart = { name: part, ownUnID: { guid: guidFor(`library part ${part}`) } };
    } else if (type === 'Dimension' && dimensionSettings.has(name)) {
      details.settings = { ...recordOf(details.settings), [name]: value };
    } else if (name === 'style' || name === 'leaderLine' || name === 'floorFill' || name === 'visibility') {
      details[name] = { ...recordOf(details[name]), ...recordOf(value) };
      // Archicad reports the angle and the height of a text in two places.
      if (type === 'Text') {
        const { angle, height } = recordOf(details.style);
        Object.assign(details, { angle, height });
      }
    } else if (name === 'runs' && recordsOf(value).length > 0) {
      details.runs = value;
      details.text = recordsOf(value)
        .map((run) => textOf(run.text))
        .join('');
    } else if (name === 'height' && (type === 'Text' || type === 'Label')) {
      details.height = value;
      details.style = { ...recordOf(details.style), height: value };
    } else if (name === 'text' && (type === 'Text' || type === 'Label')) {
      details.runs = [];
      details.text = value;
    } else if (type === 'Hatch' && name === 'polygonOutline') {
      details.coordinates = value;
    } else {
      details[name] = value;
    }
  }
  return withStructure(project, type, details, fields);
}

function setPosition(
  type: string,
  details: Record<string, unknown>,
  { x, y, z }: Fields,
  level: number,
): void {
  if (isPlaced(type)) {
    details.origin = { x, y, z: z === undefined ? recordOf(details.origin).z : numberOf(z) - level };
    return;
  }
  details.origin = { x, y };
  if (z !== undefined) details.bottomOffset = numberOf(z) - level;
}

/** Removes the fields of the previous structure. A composite also sets the thickness. */
function withStructure(project: Project, type: string, details: Fields, fields: Fields): Fields {
  if (fields.structureType === undefined) return details;
  const { compositeId, buildingMaterialId, profileId, ...rest } = details;
  if (details.structureType === 'Profile') return { ...rest, profileId };
  if (details.structureType !== 'Composite')
    return { ...rest, buildingMaterialId: buildingMaterialId ?? firstMaterial(project) };
  const composite = project.attributes.get('Composite')?.find(({ guid }) => guid === guidOf(compositeId));
  if (!composite) throw new Refusal(REFUSED, 'The composite does not exist');
  const thickness = numberOf(composite.fields.totalThickness);
  const measures = type === 'Wall' ? { begThickness: thickness, endThickness: thickness } : { thickness };
  return { ...rest, compositeId, ...measures };
}

const firstMaterial = (project: Project): Fields => ({
  guid: project.attributes.get('BuildingMaterial')?.[0]?.guid,
});

/**
 * Applies the general fields that a client may write, such as story and layer. Throws if one of them doesn't
 * exist in the project.
 */
export function settledHeader(
  project: Project,
  element: Omit<Element, 'stamp'>,
  fields: Fields,
): Omit<Element, 'stamp'> {
  const floorIndex = fields.floorIndex ?? fields.floorInd ?? element.floorIndex;
  const { layerIndex = element.layerIndex, drawIndex = element.drawIndex, id = element.id } = fields;
  const isWorksheet = project.databases.some(({ guid }) => guid === element.database);
  if (!isWorksheet && !project.stories.some(({ index }) => index === floorIndex)) {
    throw new Refusal(REFUSED, `There is no story ${String(floorIndex)}`);
  }
  if (!project.attributes.get('Layer')?.some(({ index }) => index === layerIndex)) {
    throw new Refusal(REFUSED, `There is no layer ${String(layerIndex)}`);
  }
  return {
    ...element,
    floorIndex: numberOf(floorIndex),
    layerIndex: numberOf(layerIndex),
    drawIndex: numberOf(drawIndex, element.drawIndex),
    id: textOf(id),
  };
}
