import { type Archicad, REFUSED, Refusal } from '../Archicad';
import { shownDetails } from '../details';
import { FLOOR_PLAN } from '../Project';
import { boxOf, planRings } from '../shape/shapes';
import { type Fields, guidOf, recordsOf, reference, textOf } from '../values';
import { type Commands, each, elementOf, required } from './command';

/** Removes the fields that Archicad omits if an element has no holes or curves. */
const withoutNone = (details: Fields): Fields =>
  Object.fromEntries(
    Object.entries(details).filter(([name, value]) => {
      const isNone = Array.isArray(value) ? value.length === 0 : value === 0;
      return !isNone || !['holes', 'arcs', 'polygonArcs', 'arcAngle'].includes(name);
    }),
  );

const fieldsOf: Readonly<Record<string, (archicad: Archicad, entry: Fields) => unknown>> = {
  type: (archicad, entry) => elementOf(archicad, entry).type,
  id: (archicad, entry) => elementOf(archicad, entry).id,
  floorIndex: (archicad, entry) => elementOf(archicad, entry).floorIndex,
  layerIndex: (archicad, entry) => elementOf(archicad, entry).layerIndex,
  drawIndex: (archicad, entry) => elementOf(archicad, entry).drawIndex,
  details: (archicad, entry) => withoutNone(shownDetails(archicad.project, elementOf(archicad, entry))),
  floorPlanPolygons: (archicad, entry) =>
    planRings(archicad.project, elementOf(archicad, entry)).map((coordinates) => ({ coordinates })),
};

/** Commands that list elements and return their details. */
export const elementReads: Commands = {
  GetAllElements: ({ project }, { databases, filters }) => {
    const requested = Array.isArray(databases)
      ? recordsOf(databases).map(({ databaseId }) => guidOf(databaseId) ?? '')
      : [project.window.database];
    const known = new Set([FLOOR_PLAN.guid, ...project.databases.map(({ guid }) => guid)]);
    const onlyHere = Array.isArray(filters) && filters.includes('OnActualFloor');
    const elements = requested
      .flatMap((database) => project.elementsIn(database))
      .filter(({ floorIndex }) => !onlyHere || floorIndex === project.activeStory);
    return {
      elements: elements.map(({ guid }) => reference(guid)),
      ...(Array.isArray(databases) && {
        executionResultForDatabases: requested.map((database) => ({ success: known.has(database) })),
      }),
    };
  },
  GetElementsByType: ({ project }, { elementType }) => ({
    elements: project
      .elementsIn(project.window.database)
      .filter(({ type }) => type === elementType)
      .map(({ guid }) => reference(guid)),
  }),
  GetElementsInDrawOrder: ({ project }, { databases }) => {
    const [database] = recordsOf(databases);
    return {
      elements: project
        .elementsIn(guidOf(database?.databaseId) ?? project.window.database)
        .toSorted((a, b) => a.drawIndex - b.drawIndex)
        .map(({ guid }) => reference(guid)),
    };
  },
  GetDetailsOfElements: (archicad, { elements, fields }) => {
    const names = Array.isArray(fields) ? fields.map((name) => textOf(name)) : Object.keys(fieldsOf);
    return {
      detailsOfElements: each(elements, (entry) => {
        const { database } = elementOf(archicad, entry);
        return {
          ...Object.fromEntries(
            names.map((name) => [name, required(fieldsOf[name], `fields: ${name}`)(archicad, entry)]),
          ),
          ...(database !== archicad.project.window.database && { fromOtherDatabase: true }),
        };
      }),
    };
  },
  GetOpeningDetails: (archicad, { elements }) => ({
    openings: each(elements, (entry) => {
      const { type, details } = elementOf(archicad, entry);
      if (type !== 'Opening') throw new Refusal(REFUSED, 'The element isn’t an opening');
      return { parentElementId: details.ownerElementId, ...details };
    }),
  }),
  GetHierarchicalElementOwners: (archicad, { elements }) => ({
    owners: each(elements, (entry) => ({
      ...reference(elementOf(archicad, entry).guid),
      hierarchicalElementType: 'SingleElement',
    })),
  }),
  GetConnectedElements: (archicad, { elements, connectedElementType }) => ({
    connectedElements: each(elements, (entry) => ({
      elements: archicad.project
        .dependentsOf(elementOf(archicad, entry).guid)
        .filter(({ type }) => type === connectedElementType)
        .map(({ guid }) => reference(guid)),
    })),
  }),
};

/** Commands of Archicad itself for elements. */
export const officialElementReads: Commands = {
  GetAllElements: ({ project }) => ({
    elements: project.elementsIn(FLOOR_PLAN.guid).map(({ guid }) => reference(guid)),
  }),
  GetTypesOfElements: (archicad, { elements }) => ({
    typesOfElements: each(elements, (entry) => {
      const { guid, type } = elementOf(archicad, entry);
      return { typeOfElement: { ...reference(guid), elementType: type } };
    }),
  }),
  Get3DBoundingBoxes: (archicad, { elements }) => ({
    boundingBoxes3D: each(elements, (entry) => {
      const box = boxOf(archicad.project, elementOf(archicad, entry));
      if (!box) throw new Refusal(REFUSED, 'The element has no 3D body');
      return { boundingBox3D: box };
    }),
  }),
};
