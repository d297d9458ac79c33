import { boundsOf, type Point } from '../../geometry/points';
import { views as houseViews } from '../../house/views';
import { REFUSED, Refusal } from '../Archicad';
import { type Database, FLOOR_PLAN, type Project } from '../Project';
import { partGuid } from '../partDetails';
import { drawingOf } from '../shape/drawing';
import { layoutDrawing, SHEET } from '../shape/layout';
import { type DrawnElement, sectionDrawing } from '../shape/section';
import { type Fields, guidOf, newGuid, numberOf, pointOf, recordsOf, ringOf, textOf } from '../values';
import { type Commands, each, requiredText } from './command';
import { itemOf } from './navigator';

function databaseOf(project: Project, id: unknown): Database {
  const guid = guidOf(id);
  const found = [FLOOR_PLAN, ...project.databases].find((database) => database.guid === guid);
  if (!found) throw new Refusal(REFUSED, 'There is no such database');
  return found;
}

/** Returns the current drawing of a view. */
function drawn(project: Project, { guid, type, name, referenceId }: Database): readonly DrawnElement[] {
  if (type === 'Layout') return layoutDrawing(project, name);
  if (type === 'Worksheet') {
    return project
      .elementsIn(guid)
      .toSorted((a, b) => a.drawIndex - b.drawIndex)
      .map((element) => ({ owner: element, primitives: drawingOf(project, element) }));
  }
  const marker = [...project.elements.values()].find(
    ({ type: kind, details }) => kind === 'CutPlane' && details.idStr === referenceId,
  );
  const a = pointOf(marker?.details.begCoordinate);
  const b = pointOf(marker?.details.endCoordinate);
  if (a && b) return sectionDrawing(project, { a, b, cuts: true });
  const line = houseViews.find(({ id }) => id === referenceId)?.line;
  return line ? sectionDrawing(project, { ...line, cuts: false }) : [];
}

/** Returns the approximate end of a text, which must be inside the bounds of the view. */
function textEnd({ loc, text, heightMM, anchor }: Fields, scale: number): readonly Point[] {
  const at = pointOf(loc);
  const length = (textOf(text).length * numberOf(heightMM) * 0.6 * scale) / 1000;
  return at ? [{ x: at.x + (textOf(anchor).endsWith('Right') ? -length : length), y: at.y }] : [];
}

const pointsIn = (primitives: readonly Fields[], scale: number): readonly Point[] =>
  primitives.flatMap((primitive) => [
    ...textEnd(primitive, scale),
    ...[primitive.c1, primitive.c2, primitive.orig, primitive.loc].flatMap((value) => pointOf(value) ?? []),
    ...ringOf(primitive.coordinates),
    ...recordsOf(primitive.polygons).flatMap((polygon) => ringOf(polygon.coordinates)),
  ]);

/** Commands for views other than the floor plan, and for their drawings. */
export const viewCommands: Commands = {
  GetDatabases: ({ project }, { types }) => ({
    databases: project.databases
      .filter(({ type }) => !Array.isArray(types) || types.includes(type))
      .map((database) => ({
        databaseId: { guid: database.guid },
        type: database.type,
        name: database.name,
        title: database.name,
        referenceId: database.referenceId,
        navigatorItemId: { guid: itemOf(database) },
      })),
  }),
  GetDrawingPrimitivesOfDatabase: ({ project }, { databaseId }) => {
    const database = databaseOf(project, databaseId);
    const elements = drawn(project, database).map(({ owner, primitives }, index) => ({
      elementId: { guid: partGuid(database.guid, String(index)) },
      elementType: owner ? (database.type === 'Worksheet' ? owner.type : 'SectElem') : 'Drawing',
      ...(owner && { ownerElementId: { guid: owner.guid }, ownerElementType: owner.type }),
      primitives,
    }));
    const isLayout = database.type === 'Layout';
    const scale = isLayout ? 1 : 100;
    return {
      windowType: database.type,
      name: database.name,
      title: `${database.referenceId} ${database.name}`,
      scale,
      extent: isLayout
        ? { xMin: 0, yMin: 0, xMax: SHEET.width, yMax: SHEET.height }
        : boundsOf(elements.flatMap(({ primitives }) => pointsIn(primitives, scale))),
      windowOpened: project.window.database !== database.guid,
      elements,
    };
  },
  CreateWorksheets: ({ project }, { worksheetsData }) => ({
    databases: each(worksheetsData, ({ name, referenceId }) => {
      const id = requiredText(referenceId, 'referenceId');
      const isTaken = project.databases.some(
        (database) =>
          database.type === 'Worksheet' && database.referenceId.toLowerCase() === id.toLowerCase(),
      );
      if (isTaken) throw new Refusal(REFUSED, `There is a worksheet “${id}” already`);
      const made = { guid: newGuid(), type: 'Worksheet', name: textOf(name, 'Worksheet'), referenceId: id };
      project.databases = [...project.databases, made];
      return { databaseId: { guid: made.guid }, navigatorItemId: { guid: itemOf(made) } };
    }),
  }),
  GetLayoutSettings: ({ project }, { layoutDatabaseIds }) => ({
    layoutSettings: each(layoutDatabaseIds, ({ navigatorItemId }) => {
      const itemGuid = guidOf(navigatorItemId);
      const layout = project.databases.find(
        (database) => itemOf(database) === itemGuid && database.type === 'Layout',
      );
      if (!layout) throw new Refusal(REFUSED, 'There is no such layout');
      return {
        masterLayoutName: 'A3 Landscape',
        horizontalSize: SHEET.width * 1000,
        verticalSize: SHEET.height * 1000,
      };
    }),
  }),
};
