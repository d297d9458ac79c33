import { VIEW_DATABASE_TYPES, viewDatabasesIn } from '../../../shared/cad/archicad/answers/viewDatabases';
import { guidOf, namedGuidOf } from '../../../shared/cad/archicad/guids';
import {
  type PlanElement,
  type ViewDatabase,
  type ViewDrawing,
  WORKSHEET_STORY,
} from '../../../shared/cad/plan';
import { primitiveBounds } from '../../../shared/cad/primitiveBounds';
import { filledOr, numberOr, recordsOf } from '../../../shared/read';
import { tapirCall } from '../bridge';
import { planCommandClient } from './client';
import { addHotspotSymbol } from './drawings';
import { type PlanRecord, readPlanElements } from './elements';
import { convertDrawingPrimitives, rectangleOf } from './primitives';

const LIST_MS = 30_000;
const DRAW_MS = 180_000;
/** Prefix for the ids of drawn parts that belong to no known element. */
const NAMELESS = 'prim-';

/** Returns the project's views other than floor plans, or null if the add-on can't list them. */
export async function listViewDatabases(port: number): Promise<readonly ViewDatabase[] | null> {
  const parameters = { types: VIEW_DATABASE_TYPES };
  const response = await tapirCall(port, 'GetDatabases', parameters, LIST_MS).catch(() => null);
  return response && viewDatabasesIn(response);
}

/**
 * Returns Archicad's drawing of a view. Archicad may have to open the view's window for it. With `rebuild`,
 * the view is redrawn first.
 */
export async function drawViewDatabase(
  port: number,
  listed: Pick<ViewDatabase, 'databaseId'> & Partial<Pick<ViewDatabase, 'kind' | 'name'>>,
  rebuild: boolean,
): Promise<ViewDrawing> {
  const { databaseId } = listed;
  const drawn = await tapirCall(
    port,
    'GetDrawingPrimitivesOfDatabase',
    { databaseId: { guid: databaseId }, openWindowIfNeeded: true, rebuild },
    DRAW_MS,
  );
  const elements: PlanElement[] = [];
  for (const entry of recordsOf(drawn.elements)) {
    if (!Array.isArray(entry.primitives)) continue;
    const primitives = convertDrawingPrimitives(entry.primitives);
    if (primitives.length === 0 && entry.elementType !== 'Hotspot') continue;
    const drawIndex = elements.length;
    elements.push({
      guid: namedGuidOf(entry.ownerElementId) ?? guidOf(entry.elementId) ?? `${NAMELESS}${drawIndex}`,
      type: filledOr(entry.ownerElementType, filledOr(entry.elementType, 'Primitive')),
      id: '',
      story: 0,
      layer: 0,
      drawIndex,
      primitives,
    });
  }
  return {
    databaseId,
    kind: filledOr(drawn.windowType, listed.kind ?? 'View'),
    name: filledOr(drawn.name, filledOr(drawn.title, listed.name ?? 'View')),
    scale: numberOr(drawn.scale, 0) || 100,
    elements,
    bounds: rectangleOf(drawn.extent),
    windowOpened: drawn.windowOpened === true,
    readAt: new Date().toISOString(),
  };
}

/** Adds the details that are needed for editing to the elements of a worksheet. */
export async function makeWorksheetEditable(port: number, view: ViewDrawing): Promise<ViewDrawing> {
  const types = new Map(
    view.elements.filter(({ guid }) => !guid.startsWith(NAMELESS)).map(({ guid, type }) => [guid, type]),
  );
  const { elements: read } = await readPlanElements(planCommandClient(port), [...types.keys()], types, {
    warnings: [],
    allTypes: true,
    detailsForAll: true,
  });
  const elements = view.elements.map((drawn, drawIndex): PlanElement => {
    const record: PlanRecord = {
      ...(read.get(drawn.guid) ?? drawn),
      story: WORKSHEET_STORY,
      drawIndex,
      primitives: drawn.primitives,
      box: primitiveBounds(drawn.primitives ?? []),
    };
    addHotspotSymbol(record, view.scale);
    return record;
  });
  return { ...view, elements, editable: true };
}
