import type { PlanDocument, PlanStory } from '../../../shared/cad/plan';
import { fieldsOf, numberOr, numbersOf, recordsOf, textOr } from '../../../shared/read';
import type { RevitHolder } from '../bridge';
import { rounded } from './values';

const LOWEST_STORY = 0.5;
const TOP_STORY = 3;

/** A level as reported by Revit: in the list of levels, in the header of its elements, or in a short form. */
export interface RevitLevel {
  readonly id: number;
  readonly name: string;
  readonly elevation: number;
  /** Elevation above the project's zero point, like `cutZ`. */
  readonly projectElevation: number | null;
  readonly cutZ: number | null;
  /** View through which the level was read. Undefined if the response doesn't say, null if there is none. */
  readonly viewId: number | null | undefined;
  readonly viewName: string | null;
  readonly viewKind: string | null;
  readonly scale: number | undefined;
  /** Undefined if the response doesn't say, null if the view isn't on a sheet. */
  readonly sheet: PlanStory['viewSheet'];
  readonly planViews: readonly number[];
}

export interface RevitView {
  readonly id: number;
  readonly levelId: number | null;
  readonly scale: number | undefined;
  readonly isActive: boolean;
  readonly sheet: PlanStory['viewSheet'];
}

const scaleOf = (value: unknown): number | undefined => (numberOr(value, 0) > 0 ? Number(value) : undefined);

const sheetOf = (number: unknown, name: unknown): PlanStory['viewSheet'] =>
  typeof number === 'string' ? { number, name: textOr(name, null) } : null;

export const levelsOf = (list: unknown): readonly RevitLevel[] =>
  recordsOf(list).flatMap((level): readonly RevitLevel[] => {
    const id = numberOr(level.id, null);
    const elevation = numberOr(level.elevation_m, null);
    if (id === null || elevation === null) return [];
    const sheet = fieldsOf(level.sheet);
    return [
      {
        id,
        name: textOr(level.name, ''),
        elevation,
        projectElevation: numberOr(level.project_elevation_m, null),
        cutZ: numberOr(level.cut_z_m, null),
        viewId: level.view_id === undefined ? undefined : numberOr(level.view_id, null),
        viewName: textOr(level.view_name, null),
        viewKind: textOr(level.view_kind, null),
        scale: scaleOf(level.scale),
        sheet: level.sheet === undefined ? undefined : sheetOf(sheet.number, sheet.name),
        planViews: numbersOf(level.plan_view_ids),
      },
    ];
  });

export const viewsOf = (list: unknown): readonly RevitView[] =>
  recordsOf(list).flatMap((view): readonly RevitView[] => {
    const id = numberOr(view.id, null);
    if (id === null) return [];
    const { sheet_number, sheet_name } = fieldsOf(view.placed_on);
    return [
      {
        id,
        levelId: numberOr(view.level_id, null),
        scale: scaleOf(view.scale),
        isActive: view.is_active === true,
        sheet: sheetOf(sheet_number, sheet_name),
      },
    ];
  });

/** Returns the stories for a plan that is read for the first time. */
export function storiesFromLevels(
  levels: readonly RevitLevel[],
  headers: readonly RevitLevel[] = [],
  views: readonly RevitView[] = [],
): readonly PlanStory[] {
  const sorted = levels.toSorted((a, b) => a.elevation - b.elevation || a.id - b.id);
  const stories = sorted.map(({ id, name, elevation, projectElevation }, index): PlanStory => {
    const story = { index, name, level: rounded(elevation), height: TOP_STORY, revitId: id };
    const header = headers.find((known) => known.id === id);
    if (!header) return story;
    const base = header.projectElevation ?? projectElevation;
    return applyLevelHeader(story, { ...header, projectElevation: base }, views);
  });
  return withHeights(stories);
}

/** Returns the story with the data of its view, which is known once the level has been read. */
export function applyLevelHeader(
  story: PlanStory,
  header: RevitLevel,
  views: readonly RevitView[] = [],
): PlanStory {
  const { cutZ, projectElevation, viewId = null } = header;
  return {
    ...story,
    ...(cutZ !== null && { cutHeight: rounded(cutZ - (projectElevation ?? story.level)) }),
    revitViewId: viewId,
    ...viewScaleAndSheet(header, views),
  };
}

export function viewScaleAndSheet(
  { viewId, scale, sheet }: Pick<RevitLevel, 'viewId' | 'scale' | 'sheet'>,
  views: readonly RevitView[] = [],
): Pick<PlanStory, 'viewScale' | 'viewSheet'> {
  const view = views.find(({ id }) => id === viewId);
  const viewScale = scale ?? view?.scale;
  const viewSheet = sheet === undefined ? view?.sheet : sheet;
  return {
    ...(viewScale !== undefined && { viewScale }),
    ...(viewSheet !== undefined && { viewSheet }),
  };
}

/** Sorts stories by level and sets the height of each to the distance to the next one. */
function withHeights(stories: readonly PlanStory[]): readonly PlanStory[] {
  const sorted = stories.toSorted((a, b) => a.level - b.level || a.index - b.index);
  return sorted.map((story, place) => {
    const next = sorted[place + 1];
    const height = next ? rounded(Math.max(LOWEST_STORY, next.level - story.level)) : TOP_STORY;
    return height === story.height ? story : { ...story, height };
  });
}

/** Returns the level that the user has open in Revit, or else the lowest one. */
export function activeRevitLevel(
  { instance }: RevitHolder,
  levels: readonly RevitLevel[],
  views: readonly RevitView[],
): RevitLevel | undefined {
  const withId = (wanted: unknown) => levels.find(({ id }) => id === wanted);
  const shown = views.find(({ isActive, levelId }) => isActive && withId(levelId));
  return (
    withId(fieldsOf(instance.status.active_view).level_id) ??
    withId(shown?.levelId) ??
    levels.toSorted((a, b) => a.elevation - b.elevation)[0]
  );
}

/** Maps the levels and views of Revit to the stories of the plan. */
export interface PlanContext {
  readonly storyByLevel: ReadonlyMap<number, number>;
  readonly storyByView: ReadonlyMap<number, number>;
}

export function contextOf(stories: readonly PlanStory[]): PlanContext {
  return {
    storyByLevel: new Map(
      stories.flatMap(({ revitId, index }) => (revitId === undefined ? [] : [[revitId, index]])),
    ),
    storyByView: new Map(
      stories.flatMap(({ revitViewId, index }) =>
        typeof revitViewId === 'number' ? [[revitViewId, index]] : [],
      ),
    ),
  };
}

export interface MergedLevels {
  /** The same object as before if nothing has changed. */
  readonly plan: PlanDocument;
  /** Ids of the levels that have become stories. */
  readonly added: readonly number[];
  /** Ids of the levels with another elevation, whose plans now cut other elements. */
  readonly moved: readonly number[];
}

/**
 * Updates the stories from Revit's current levels. A story never changes its index, because its elements
 * refer to it.
 */
export function mergeLevels(plan: PlanDocument, levels: readonly RevitLevel[]): MergedLevels {
  const byId = new Map(levels.map((level) => [level.id, level]));
  const known = new Set(plan.stories.map(({ revitId }) => revitId));
  const added = [...byId.values()].filter(({ id }) => !known.has(id));
  const free = Math.max(-1, ...plan.stories.map(({ index }) => index)) + 1;
  const stories = [
    ...plan.stories.map((story) => {
      const level = byId.get(story.revitId ?? Number.NaN);
      return level ? refreshed(story, level) : story;
    }),
    ...added.map((level, place) =>
      refreshed({ index: free + place, name: '', level: 0, height: TOP_STORY, revitId: level.id }, level),
    ),
  ];
  const moved = plan.stories.flatMap(({ revitId, level }, place) =>
    revitId === undefined || stories[place]?.level === level ? [] : revitId,
  );
  return { plan: withStories(plan, stories), added: added.map(({ id }) => id), moved };
}

/** Removes the stories of deleted levels, with their elements. */
export const withoutLevels = (plan: PlanDocument, isGone: (level: number) => boolean): PlanDocument =>
  withStories(
    plan,
    plan.stories.filter(({ revitId }) => revitId === undefined || !isGone(revitId)),
  );

function withStories(plan: PlanDocument, given: readonly PlanStory[]): PlanDocument {
  const stories = withHeights(given);
  const isSame =
    stories.length === plan.stories.length && stories.every((story, place) => story === plan.stories[place]);
  if (isSame) return plan;
  const indexes = new Set(stories.map(({ index }) => index));
  return {
    ...plan,
    stories,
    activeStory: indexes.has(plan.activeStory) ? plan.activeStory : (stories[0]?.index ?? plan.activeStory),
    elements: plan.elements.filter(({ story }) => indexes.has(story)),
  };
}

/**
 * Returns the story with the data of its level. Fields that the level lacks stay unchanged, and without any
 * change the same object is returned.
 */
function refreshed(story: PlanStory, level: RevitLevel): PlanStory {
  const { name, elevation, projectElevation, cutZ, viewId, scale, sheet } = level;
  const fresh: PlanStory = {
    ...story,
    name,
    level: rounded(elevation),
    ...(cutZ !== null && { cutHeight: rounded(cutZ - (projectElevation ?? elevation)) }),
    ...(viewId !== undefined && { revitViewId: viewId }),
    ...(scale !== undefined && { viewScale: scale }),
    ...(sheet !== undefined && { viewSheet: sheet }),
  };
  return isSameStory(story, fresh) ? story : fresh;
}

const isSameStory = (one: PlanStory, other: PlanStory): boolean =>
  (['name', 'level', 'cutHeight', 'revitViewId', 'viewScale'] as const).every(
    (field) => one[field] === other[field],
  ) && one.viewSheet?.number === other.viewSheet?.number;
