import type { PlanDocument, PlanStory } from '../../../shared/cad/plan';
import { isRecord } from '../../../shared/isRecord';
import type { DrawingEntry } from './loadDrawingSet';

const ARCHICAD_KINDS: Readonly<Record<string, string>> = {
  Section: 'section',
  Elevation: 'elevation',
  InteriorElevation: 'interior_elevation',
  Detail: 'detail',
  Worksheet: 'worksheet',
  DocumentFrom3D: 'document_from_3d',
  Layout: 'layout',
  MasterLayout: 'master_layout',
};

/** Views of other types are not drawings. */
const REVIT_KINDS: Readonly<Record<string, string>> = {
  FloorPlan: 'floor_plan',
  CeilingPlan: 'ceiling_plan',
  EngineeringPlan: 'structural_plan',
  AreaPlan: 'area_plan',
  Section: 'section',
  Elevation: 'elevation',
  Detail: 'detail',
  DraftingView: 'drafting',
  DrawingSheet: 'sheet',
  Legend: 'legend',
  Walkthrough: 'walkthrough',
  Rendering: 'rendering',
};

const LABELS: Readonly<Record<string, string>> = {
  floor_plan: 'Floor plan',
  ceiling_plan: 'Ceiling plan',
  structural_plan: 'Structural plan',
  area_plan: 'Area plan',
  section: 'Section',
  elevation: 'Elevation',
  interior_elevation: 'Interior elevation',
  detail: 'Detail',
  worksheet: 'Worksheet',
  document_from_3d: '3D document',
  layout: 'Layout',
  master_layout: 'Master layout',
  sheet: 'Sheet',
  legend: 'Legend',
  drafting: 'Drafting view',
  page: 'Page',
};

export const kindLabel = (kind: string): string => LABELS[kind] ?? kind;

const byIndex = ({ stories }: PlanDocument): readonly PlanStory[] =>
  [...stories].sort((one, other) => one.index - other.index);

function floorPlan({ index, name: level }: PlanStory, name: string, ref?: string): DrawingEntry {
  return {
    id: `floor-plan:${index}`,
    kind: 'floor_plan',
    name,
    level,
    drawn: 'vector',
    ...(ref && { ref }),
    source: { kind: 'story', story: index },
  };
}

export function listArchicadDrawings(plan: PlanDocument): readonly DrawingEntry[] {
  const views = (plan.databases ?? []).map(
    ({ databaseId, kind, name, referenceId }): DrawingEntry => ({
      id: databaseId,
      kind: ARCHICAD_KINDS[kind] ?? kind.toLowerCase(),
      name,
      drawn: 'vector',
      ...(referenceId && { ref: referenceId }),
      source: { kind: 'database', databaseId, databaseKind: kind },
    }),
  );
  return [...byIndex(plan).map((story) => floorPlan(story, story.name)), ...views];
}

/**
 * Lists the drawings of a Revit project. Floor plans come from the plan file, and all other drawings from the
 * views that Revit reports.
 */
export function listRevitDrawings(views: readonly RevitView[], plan: PlanDocument): readonly DrawingEntry[] {
  const stories = byIndex(plan);
  const plans = stories.map((story) => {
    const view = views.find(({ id }) => id === story.revitViewId);
    return floorPlan(story, view?.name ?? story.name, view?.sheet?.number);
  });
  const shown = new Set(stories.map(({ revitViewId }) => revitViewId));
  const others = views.filter(({ id, isTemplate }) => !isTemplate && !shown.has(id));
  return [...plans, ...others.flatMap((view) => revitDrawing(view, stories) ?? [])];
}

interface RevitView {
  readonly id: number;
  readonly name: string;
  readonly type: string;
  readonly isTemplate: boolean;
  readonly levelId: unknown;
  /** The sheet itself, or the sheet on which the view is placed. */
  readonly sheet: { readonly number: string; readonly name: string } | null;
}

function revitDrawing(view: RevitView, stories: readonly PlanStory[]): DrawingEntry | null {
  const { id, type, sheet, levelId } = view;
  const kind = REVIT_KINDS[type];
  if (!kind) return null;
  const entry = {
    id: `view:${id}`,
    kind,
    name: kind === 'sheet' && sheet ? `${sheet.number} ${sheet.name}` : view.name,
    ...(sheet && { ref: sheet.number }),
  };
  if (kind !== 'floor_plan' && kind !== 'ceiling_plan') {
    return { ...entry, drawn: 'picture', source: { kind: 'revit_picture', viewId: id } };
  }
  const story = stories.find(({ revitId }) => revitId !== undefined && revitId === levelId);
  if (!story) return null;
  const plan = kind === 'ceiling_plan' ? 'ceiling' : 'floor';
  return {
    ...entry,
    level: story.name,
    drawn: 'vector',
    source: { kind: 'revit_plan', story: story.index, viewId: id, plan },
  };
}

/** Returns the views of a Revit project, or null if Revit doesn't respond. */
export async function readRevitViews(path: string): Promise<readonly RevitView[] | null> {
  const answer = await dolva.revit.call({ path, route: 'views' }).catch(() => null);
  const data = answer?.ok && isRecord(answer.data) ? answer.data : {};
  return Array.isArray(data.views) ? data.views.flatMap((view: unknown) => revitView(view) ?? []) : null;
}

function revitView(view: unknown): RevitView | null {
  if (!isRecord(view) || typeof view.id !== 'number' || typeof view.type !== 'string') return null;
  const { id, type, sheet, placed_on: placed, level_id: levelId } = view;
  const [number, name] = isRecord(sheet)
    ? [sheet.number, sheet.name]
    : isRecord(placed)
      ? [placed.sheet_number, placed.sheet_name]
      : [];
  return {
    id,
    type,
    levelId,
    name: String(view.name ?? ''),
    isTemplate: view.is_template === true,
    sheet: number ? { number: String(number), name: String(name ?? '') } : null,
  };
}
