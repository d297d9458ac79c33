import { roundTo } from '../../shared/geometry/roundTo';
import type { DrawingsSummary, LookShot, ModelSummary, Point3, ShotResult } from '../../shared/records/look';
import { shortened } from '../../shared/shortened';
import { mainElements } from '../models/elements/mainElements';
import type { PreparedModel } from '../models/preparedModel';
import type { DrawingSet } from './drawings/loadDrawingSet';
import { modelBounds } from './models/axes';
import { outlierOf } from './models/framing';
import type { LookModel } from './models/LookModel';
import { northNote } from './models/north';
import { countsByType } from './numbers';
import { outlierNote } from './outlierNote';

const MAX_TYPES = 40;
const MAX_WARNINGS = 10;
const MAX_DRAWINGS = 200;

const FRAME =
  'metres, Z up, x east, y the model north. IFC models, also those from Archicad, and Rhino models far from their origin are moved: frame_origin tells the project coordinates of the zero point here. Subtract it from places that you have from model_query or the file, and add it to places here to get those of the project. Heights in IFC models count from the zero level of the building';

const GUESSED_LEVELS =
  'The heights of these levels are guessed from where many parts of the model begin, so say so when you name them.';

/** Returns what the list of levels leaves out or adds to those of the file. */
function levelsNote({ storeys, emptyStoreys = [] }: PreparedModel): string {
  const isGuessed = storeys.some((storey) => storey.isGuessed);
  const empty = `Nothing is drawn on these storeys of the file, so they aren’t listed: ${emptyStoreys.join(', ')}.`;
  return [...(emptyStoreys.length > 0 ? [empty] : []), ...(isGuessed ? [GUESSED_LEVELS] : [])].join(' ');
}

export function modelSummary({ source, model, merged, elements }: LookModel): ModelSummary {
  const { path, prepared } = source;
  const levels_note = levelsNote(model);
  const { box, distant } = mainElements(merged.elements);
  return {
    path,
    source_path: prepared.path,
    source: prepared.source,
    ...(prepared.app && prepared.app !== 'none' && { app: prepared.app }),
    ...(model.approximate && { approximate: true }),
    frame: FRAME,
    ...(model.frameOrigin && { frame_origin: roundedPoint(model.frameOrigin) }),
    ...(model.north && { north: northNote(model.north) }),
    bounds: modelBounds(box),
    ...(distant.length > 0 && { bounds_note: outlierNote('model', distant.map(outlierOf), 'bounds') }),
    levels: model.storeys.map(({ name, elevation }, index) => ({
      index,
      name,
      elevation: roundTo(elevation, 2),
    })),
    ...(levels_note !== '' && { levels_note }),
    element_count: elements.length,
    types: {
      ...model.undrawn,
      ...countsByType(elements, MAX_TYPES),
    },
    warnings: shortened(model.warnings, MAX_WARNINGS),
  };
}

const roundedPoint = ([x, y, z]: Point3): Point3 => [roundTo(x, 3), roundTo(y, 3), roundTo(z, 3)];

export function drawingsSummary({ app, drawings, plan, warnings }: DrawingSet): DrawingsSummary {
  const more = drawings.length - MAX_DRAWINGS;
  return {
    app,
    drawings: drawings.slice(0, MAX_DRAWINGS).map(({ source: _source, ...drawing }) => drawing),
    ...(app === 'pdf' && { page_count: drawings.length }),
    ...(plan && { types: countsByType(plan.document.elements, MAX_TYPES) }),
    warnings:
      more > 0 ? [...warnings, `${more} more drawings are not listed; name one to look at it`] : warnings,
  };
}

/** Returns the result for a shot that failed. */
export function failedShot(
  { view }: LookShot,
  shot: number,
  width: number,
  height: number,
  message: string,
): ShotResult {
  return {
    shot,
    view,
    title: 'failed',
    width,
    height,
    elements: [],
    visible_elements: 0,
    visible_by_type: {},
    hidden_by_filter: 0,
    notes: [`this shot failed: ${message}`],
    png: '',
  };
}
