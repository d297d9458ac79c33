import { roundTo } from '../../shared/geometry/roundTo';
import type { DrawingsSummary, LookShot, ModelSummary, ShotResult } from '../../shared/records/look';
import type { DrawingSet } from './drawings/loadDrawingSet';
import { modelBounds } from './models/axes';
import type { LookModel } from './models/LookModel';
import { countsByType } from './numbers';

const MAX_TYPES = 40;
const MAX_WARNINGS = 10;
const MAX_DRAWINGS = 200;

const FRAME =
  'metres, Z up, x east, y the model north; an IFC is moved to its own origin, so these are viewer coordinates, not always project ones';

export function modelSummary({ source, model, bounds, elements }: LookModel): ModelSummary {
  const { path, prepared } = source;
  return {
    path,
    source_path: prepared.path,
    source: prepared.source,
    ...(prepared.app && prepared.app !== 'none' && { app: prepared.app }),
    ...(model.approximate && { approximate: true }),
    frame: FRAME,
    bounds: modelBounds(bounds),
    levels: model.storeys.map(({ name, elevation }, index) => ({
      index,
      name,
      elevation: roundTo(elevation, 2),
    })),
    element_count: elements.length,
    types: countsByType(elements, MAX_TYPES),
    warnings: model.warnings.slice(0, MAX_WARNINGS),
  };
}

export function drawingsSummary({ app, drawings, plan, warnings }: DrawingSet): DrawingsSummary {
  const more = drawings.length - MAX_DRAWINGS;
  return {
    app,
    drawings: drawings.slice(0, MAX_DRAWINGS).map(({ source: _source, ...drawing }) => drawing),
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
