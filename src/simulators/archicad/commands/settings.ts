import { type Archicad, REFUSED, Refusal } from '../Archicad';
import { applySettings, settledHeader } from '../details';
import type { Element } from '../Project';
import { type Fields, guidFor, numberOf, recordOf, recordsOf, textOf } from '../values';
import { type Command, type Commands, carryOut, changeable, each, elementOf, requiredText } from './command';

const types = [
  'Wall',
  'Column',
  'Beam',
  'Slab',
  'Object',
  'Lamp',
  'Door',
  'Window',
  'Zone',
  'Text',
  'Line',
  'Arc',
  'Circle',
  'Spline',
  'Morph',
  'Opening',
  'CurtainWall',
  'Railing',
  'Stair',
  'Roof',
  'Shell',
  'Skylight',
  'Dimension',
  'Label',
];

/** Changes settings of an element. Throws if the command is for another element type. */
function modify(archicad: Archicad, entry: Fields, fields: Fields, type?: string): void {
  const element = changeable(archicad, entry);
  if (type !== undefined && element.type !== type) {
    throw new Refusal(REFUSED, `The element is a ${element.type}, not a ${type}`);
  }
  // The real add-on can't change texts with several lines.
  if (element.type === 'Text' && ['text', 'runs', 'style'].some((name) => fields[name] !== undefined)) {
    const written = [element.details.text, fields.text, ...recordsOf(fields.runs).map(({ text }) => text)];
    if (written.some((text) => /[\r\n]/.test(textOf(text)))) {
      throw new Refusal(REFUSED, 'Failed to modify the Text.');
    }
  }
  const placed = settledHeader(archicad.project, element, fields);
  archicad.project.put({ ...placed, details: applySettings(archicad.project, placed, fields) });
  const { guid, floorIndex } = placed;
  if (floorIndex === element.floorIndex) return;
  for (const opening of archicad.project.openingsOf(guid)) archicad.project.put({ ...opening, floorIndex });
}

const modifier =
  (type: string, list: string): Command =>
  (archicad, parameters) =>
    carryOut(parameters[list], ({ elementId, ...fields }) => modify(archicad, { elementId }, fields, type));

const lowerFirst = (type: string): string => `${type[0]?.toLowerCase()}${type.slice(1)}`;

/** Commands that change the settings of existing elements. */
export const settings: Commands = {
  ...Object.fromEntries(
    types.map((type) => [`Modify${type}s`, modifier(type, `${lowerFirst(type)}sWithDetails`)]),
  ),
  ModifyPolylines: modifier('PolyLine', 'polylinesWithDetails'),
  ModifyMeshes: (archicad, { meshesData }) =>
    carryOut(meshesData, ({ elementId, meshData }) =>
      modify(archicad, { elementId }, recordOf(meshData), 'Mesh'),
    ),
  SetDetailsOfElements: (archicad, { elementsWithDetails }) =>
    carryOut(elementsWithDetails, ({ elementId, details }) => {
      const { typeSpecificDetails, ...header } = recordOf(details);
      modify(archicad, { elementId }, { ...recordOf(typeSpecificDetails), ...header });
    }),

  GetGDLParametersOfElements: (archicad, { elements }) => ({
    gdlParametersOfElements: each(elements, (entry) => ({
      parameters: parametersOf(elementOf(archicad, entry)),
    })),
  }),
  SetGDLParametersOfElements: (archicad, { elementsWithGDLParameters }) =>
    carryOut(elementsWithGDLParameters, (entry) => {
      for (const { name, value } of recordsOf(entry.gdlParameters)) {
        setParameter(archicad, changeable(archicad, entry), textOf(name), value);
      }
    }),
  GetMarkerParametersOfElements: (archicad, { elements }) => ({
    markerParametersOfElements: each(elements, (entry) => {
      const element = elementOf(archicad, entry);
      return { libPart: { name: markerOf(element) }, parameters: listed(element.kept?.marker ?? {}) };
    }),
  }),
  SetMarkerParametersOfElements: (archicad, { elementsWithMarkerParameters }) =>
    carryOut(elementsWithMarkerParameters, (entry) => {
      const element = changeable(archicad, entry);
      markerOf(element);
      keep(archicad, element, 'marker', named(entry.markerParameters));
    }),
  ChangeLibraryPartOfElements: (archicad, { elementsWithLibraryPart }) =>
    carryOut(elementsWithLibraryPart, (entry) => {
      const element = changeable(archicad, entry);
      const name = requiredText(recordOf(entry.libraryPart).name, 'libraryPart');
      if (!element.details.libPart) throw new Refusal(REFUSED, 'The element has no library part');
      const libPart = { name, ownUnID: { guid: guidFor(`library part ${name}`) } };
      archicad.project.put({ ...element, details: { ...element.details, libPart } });
    }),
};

/** Adds fields to the data that a subject stores with an element. */
export function keep({ project }: Archicad, element: Element, subject: string, fields: Fields): void {
  const kept = { ...element.kept, [subject]: { ...element.kept?.[subject], ...fields } };
  project.put({ ...element, kept });
}

const named = (list: unknown): Fields =>
  Object.fromEntries(recordsOf(list).map(({ name, value }) => [textOf(name), value]));

const listed = (values: Fields): readonly Fields[] =>
  Object.entries(values).map(([name, value]) => ({ name, value }));

const markers: Readonly<Record<string, string>> = {
  Label: 'Text Label',
  CutPlane: 'Section Marker',
  Worksheet: 'Worksheet Marker',
  GridElement: 'Grid Marker',
};

function markerOf({ type }: Element): string {
  const marker = markers[type];
  if (!marker) throw new Refusal(REFUSED, `A ${type} has no marker`);
  return marker;
}

/**
 * Returns the parameters of a library part: the three sizes that every part has, followed by its own
 * parameters.
 */
function parametersOf({ type, details, kept }: Element): readonly Fields[] {
  if (!details.libPart) throw new Refusal(REFUSED, `A ${type} has no parameters`);
  const size = recordOf(details.dimensions);
  const sizes = [
    { name: 'A', displayName: 'Dimension 1', type: 'Length', value: size.x ?? details.width },
    { name: 'B', displayName: 'Dimension 2', type: 'Length', value: size.y ?? 0.1 },
    { name: 'ZZYZX', displayName: 'Height', type: 'Length', value: size.z ?? details.height },
  ];
  const own: Fields = { gs_finish: 'Oak', gs_detail_level: 2, ...kept?.gdl };
  return [
    ...sizes,
    ...Object.entries(own).map(([name, value]) => ({
      name,
      displayName: name.replace(/^gs_/, '').replaceAll('_', ' '),
      type: typeof value === 'number' ? 'RealNum' : typeof value === 'boolean' ? 'Boolean' : 'String',
      value,
    })),
  ];
}

const sizeOf: Readonly<Record<string, 'x' | 'y' | 'z'>> = { A: 'x', B: 'y', ZZYZX: 'z' };

function setParameter(archicad: Archicad, element: Element, name: string, value: unknown): void {
  if (!element.details.libPart) throw new Refusal(REFUSED, `A ${element.type} has no parameters`);
  const axis = sizeOf[name];
  if (!axis) {
    keep(archicad, element, 'gdl', { [name]: value });
    return;
  }
  const size = numberOf(value);
  if (size <= 0) throw new Refusal(REFUSED, `“${name}” must be above zero`);
  const { dimensions } = element.details;
  const opening = axis === 'z' ? { height: size } : axis === 'x' ? { width: size } : {};
  const changed = dimensions ? { dimensions: { ...recordOf(dimensions), [axis]: size } } : opening;
  archicad.project.put({ ...element, details: { ...element.details, ...changed } });
}
