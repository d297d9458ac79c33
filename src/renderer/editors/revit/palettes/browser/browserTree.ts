import type { PlanDocument, PlanStory } from '../../../../../shared/cad/plan';
import type { RevitCategory, RevitDocState, RevitOpenView, RevitViewRecord } from '../../editorTypes';
import { REVIT_3D_VIEW, sheetTitle, storyPlanView } from '../../store/readers';
import { groupedBy } from '../groupedBy';
import { byName } from '../params/typeChoices';

/** The view that a row opens. */
export type RevitBrowserLeaf =
  | { readonly kind: 'view'; readonly view: RevitOpenView }
  | { readonly kind: 'image'; readonly view: RevitViewRecord }
  /** A view that can't be opened yet. */
  | { readonly kind: 'other'; readonly what: string };

export interface RevitBrowserNode {
  /** Path of the node in the tree. */
  readonly id: string;
  readonly label: string;
  /** Absent for leaves, and for nodes whose children have not been loaded. */
  readonly children?: readonly RevitBrowserNode[];
  readonly lazy?: boolean;
  /** Number of children, shown while the node is collapsed. */
  readonly count?: number;
  readonly leaf?: RevitBrowserLeaf;
  /** Whether the row belongs to the active view. */
  readonly bold?: boolean;
  /** Number of the sheet on which the view is placed. */
  readonly sheet?: string;
}

/** Labels of view types, in the same order as in Revit. */
const TYPE_LABELS: Readonly<Record<string, string>> = {
  FloorPlan: 'Floor Plans',
  CeilingPlan: 'Ceiling Plans',
  AreaPlan: 'Area Plans',
  EngineeringPlan: 'Structural Plans',
  ThreeD: '3D Views',
  Elevation: 'Elevations (Building Elevation)',
  Section: 'Sections (Building Section)',
  Detail: 'Detail Views',
  DraftingView: 'Drafting Views',
  Rendering: 'Renderings',
  Walkthrough: 'Walkthroughs',
  Legend: 'Legends',
  Schedule: 'Schedules/Quantities',
  PanelSchedule: 'Panel Schedules',
  DrawingSheet: 'Sheets (all)',
  Report: 'Reports',
};
const TYPES = Object.keys(TYPE_LABELS);

const PICTURES: ReadonlySet<string> = new Set([
  'Section',
  'Elevation',
  'DrawingSheet',
  'Legend',
  'CeilingPlan',
  'AreaPlan',
  'EngineeringPlan',
  'Detail',
  'DraftingView',
  'Rendering',
  'Walkthrough',
]);

/** View types that have a branch of their own, or none at all. */
const NOT_AMONG_VIEWS: ReadonlySet<string> = new Set([
  'Legend',
  'Schedule',
  'PanelSchedule',
  'DrawingSheet',
  'Report',
]);

const VIEW_PLANS_PHASE = { CeilingPlan: 4, FloorPlan: 5 } as const;

type Known = Pick<RevitDocState, 'plan' | 'views' | 'categories' | 'activeViewId' | 'status'>;

/** Returns the level of a story. Stories without a level in Revit get a negative id. */
const levelIdOf = ({ revitId, index }: PlanStory): number => revitId ?? -1 - index;

/** Returns what opening a view shows. `phase` is the phase of the Revit bridge. */
function classifyRevitView(
  view: RevitViewRecord,
  storyOfLevel: (levelId: number | null) => PlanStory | undefined,
  isDefaultPlan: (view: RevitViewRecord, story: PlanStory) => boolean,
  phase: number,
): RevitBrowserLeaf {
  const { id, type, name } = view;
  const story = storyOfLevel(view.level_id);
  const ownPlan = (kind: 'plan' | 'ceiling', { index }: PlanStory): RevitBrowserLeaf => ({
    kind: 'view',
    view: { id: `planview:${id}`, kind, story: index, title: name, viewId: id, viewType: type },
  });
  if (type === 'CeilingPlan' && phase >= VIEW_PLANS_PHASE.CeilingPlan && id > 0 && story)
    return ownPlan('ceiling', story);
  if (type === 'FloorPlan') {
    if (!story) return { kind: 'other', what: 'Plans without a level' };
    if (phase >= VIEW_PLANS_PHASE.FloorPlan && id > 0 && !isDefaultPlan(view, story))
      return ownPlan('plan', story);
    const { index, name: title } = story;
    return { kind: 'view', view: { ...storyPlanView(index, null), title: title || name } };
  }
  if (type === 'ThreeD') return { kind: 'view', view: REVIT_3D_VIEW };
  if (PICTURES.has(type) && id > 0) return { kind: 'image', view };
  return { kind: 'other', what: TYPE_LABELS[type] ?? (type || 'This view') };
}

const openIdOf = (leaf: RevitBrowserLeaf): string | null =>
  leaf.kind === 'other' ? null : leaf.kind === 'image' ? `view:${leaf.view.id}` : leaf.view.id;

/** Returns views for the stories of the plan, used until Revit has returned its own views. */
function viewsOfPlan({ stories }: PlanDocument): readonly RevitViewRecord[] {
  const plans = stories.map((story) => ({
    // Negative, because these views don't exist in Revit and can't be read from it.
    id: -1 - story.index,
    name: story.name,
    type: 'FloorPlan',
    level_id: levelIdOf(story),
    is_template: false,
  }));
  return [...plans, { id: -1000, name: '{3D}', type: 'ThreeD', level_id: null, is_template: false }];
}

/** Returns the tree of the Project Browser. `families` is null until they have been loaded. */
export function revitBrowserTree(
  { plan, views, categories, activeViewId, status }: Known,
  families: readonly RevitBrowserNode[] | null,
): readonly RevitBrowserNode[] {
  const own = views.filter(({ is_template }) => !is_template);
  const listed = own.filter(({ type }) => !NOT_AMONG_VIEWS.has(type));
  const shown = listed.length > 0 ? listed : plan ? viewsOfPlan(plan) : [];
  const phase = status?.bridge?.implemented_phase ?? 0;
  const storyOfLevel = (levelId: number | null) =>
    plan?.stories.find((story) => levelId !== null && levelIdOf(story) === levelId);
  const isDefaultPlan = (view: RevitViewRecord, { revitId, revitViewId }: PlanStory) =>
    view.id ===
    (revitViewId ?? own.find(({ type, level_id }) => type === 'FloorPlan' && level_id === revitId)?.id);

  const viewNode = (prefix: string, view: RevitViewRecord): RevitBrowserNode => {
    const leaf = classifyRevitView(view, storyOfLevel, isDefaultPlan, phase);
    return {
      id: `${prefix}/${view.type}/${view.id}`,
      label: view.name,
      leaf,
      bold: openIdOf(leaf) === activeViewId,
      ...(view.placed_on && { sheet: view.placed_on.sheet_number }),
    };
  };
  const rankOf = (type: string) => (TYPES.includes(type) ? TYPES.indexOf(type) : TYPES.length);
  const byType = (prefix: string, members: readonly RevitViewRecord[]) =>
    [...groupedBy(members, ({ type }) => type || 'Other')]
      .sort(([a], [b]) => rankOf(a) - rankOf(b))
      .map(([type, ofType]): RevitBrowserNode => {
        const label = TYPE_LABELS[type] ?? type;
        const children = ofType.toSorted(byName).map((view) => viewNode(prefix, view));
        return { id: `${prefix}/${label}`, label, children };
      });

  const list = (id: string, label: string, type: string): RevitBrowserNode => {
    const children = own
      .filter((view) => view.type === type)
      .sort(byName)
      .map((view): RevitBrowserNode => {
        const leaf: RevitBrowserLeaf =
          PICTURES.has(type) && view.id > 0 ? { kind: 'image', view } : { kind: 'other', what: label };
        return {
          id: `${id}/${view.id}`,
          label: view.sheet ? sheetTitle(view.sheet) : view.name,
          leaf,
          bold: activeViewId === `view:${view.id}`,
        };
      });
    return { id, label, children, count: children.length };
  };

  const disciplines = groupedBy(shown, ({ discipline }) => discipline || 'Architectural');
  return [
    disciplines.size > 1
      ? {
          id: 'views',
          label: 'Views (Discipline)',
          children: [...disciplines]
            .sort(([a], [b]) => a.localeCompare(b))
            .map(([label, members]) => {
              const id = `views/${label}`;
              return { id, label, children: byType(id, members) };
            }),
        }
      : { id: 'views', label: 'Views (all)', children: byType('views', shown) },
    list('legends', 'Legends', 'Legend'),
    list('schedules', 'Schedules/Quantities (all)', 'Schedule'),
    list('sheets', 'Sheets (all)', 'DrawingSheet'),
    {
      id: 'families',
      label: 'Families',
      lazy: true,
      ...(families ? { children: families } : { count: modelCategories(categories).length }),
    },
    { id: 'groups', label: 'Groups', children: [] },
    { id: 'links', label: 'Revit Links', children: [] },
  ];
}

/** Returns the model categories that contain elements. */
export const modelCategories = (categories: readonly RevitCategory[]): readonly RevitCategory[] =>
  categories.filter(({ type, count = 0 }) => type === 'Model' && count > 0);
