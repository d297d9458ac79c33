import { expect, test } from 'vitest';
import type { PlanStory } from '../../../../../shared/cad/plan';
import { planOf } from '../../../../plans/testing/planOf';
import type { RevitDocState, RevitViewRecord } from '../../editorTypes';
import { createRevitDocStore } from '../../store/createRevitDocStore';
import { type RevitBrowserNode, revitBrowserTree } from './browserTree';

const story = (index: number, more: Partial<PlanStory> = {}): PlanStory => ({
  index,
  name: `Level ${index + 1}`,
  level: 3 * index,
  height: 3,
  ...more,
});
const PLAN = planOf([], { stories: [story(0, { revitId: 100 }), story(1)], activeStory: 1 });

const view = (id: number, type: string, more: Partial<RevitViewRecord> = {}): RevitViewRecord => ({
  id,
  type,
  name: `View ${id}`,
  level_id: null,
  is_template: false,
  ...more,
});

function tree(views: readonly RevitViewRecord[], phase = 5, more: Partial<RevitDocState> = {}) {
  const state = createRevitDocStore('/house.rvt').getState();
  const status = { bridge: { implemented_phase: phase } };
  return revitBrowserTree({ ...state, plan: PLAN, views, status, ...more }, null);
}

/** Returns the label of each row and the view that it opens. */
const rows = (nodes: readonly RevitBrowserNode[] = []): readonly string[] =>
  nodes.flatMap(({ label, leaf, children, sheet }) => {
    const opens = leaf?.kind === 'view' ? `${leaf.view.kind} ${leaf.view.id}` : leaf?.kind;
    return [
      [label, sheet && `(${sheet})`, opens && `= ${opens}`].filter(Boolean).join(' '),
      ...rows(children),
    ];
  });

const VIEWS = [
  view(12, 'FloorPlan', { level_id: 100 }),
  view(2, 'FloorPlan', { level_id: 100, placed_on: { sheet_number: 'A101', sheet_name: null } }),
  view(3, 'FloorPlan', { level_id: 999 }),
  view(4, 'CeilingPlan', { level_id: 100 }),
  view(5, 'ThreeD', { is_template: true }),
  view(6, 'Walk'),
  view(7, 'Section'),
  view(8, 'Schedule'),
  view(9, 'DrawingSheet', { sheet: { number: 'A101', name: 'Ground Floor' } }),
  view(10, 'DrawingSheet', { sheet: { number: 'A102', name: null }, name: 'View 1' }),
];

test("views are grouped by type in Revit's order, and open as a plan, as an image or not at all", () => {
  const [all, legends, schedules, sheets] = tree(VIEWS);
  expect(rows(all && [all])).toEqual([
    'Views (all)',
    'Floor Plans',
    'View 2 (A101) = plan planview:2',
    'View 3 = other',
    'View 12 = plan plan:0',
    'Ceiling Plans',
    'View 4 = ceiling planview:4',
    'Sections (Building Section)',
    'View 7 = image',
    'Walk',
    'View 6 = other',
  ]);
  expect(rows(legends?.children)).toEqual([]);
  expect(rows(schedules?.children)).toEqual(['View 8 = other']);
  expect(rows(sheets?.children)).toEqual(['A102 = image', 'A101 - Ground Floor = image']);
});

test('an older bridge shows ceiling plans as images, and only one plan per level', () => {
  const found = rows(tree(VIEWS, 3));
  expect(found).toEqual(expect.arrayContaining(['View 2 (A101) = plan plan:0', 'View 4 = image']));
});

test('views of several disciplines are grouped by discipline', () => {
  const [views] = tree([view(1, 'ThreeD'), view(2, 'ThreeD', { discipline: 'Structural' })]);
  expect(rows(views && [views])).toEqual([
    'Views (Discipline)',
    'Architectural',
    '3D Views',
    'View 1 = 3d 3d',
    'Structural',
    '3D Views',
    'View 2 = 3d 3d',
  ]);
});

test('every story of the plan can be opened before Revit has returned its views', () => {
  const [views] = tree([]);
  expect(rows(views?.children)).toEqual([
    'Floor Plans',
    'Level 1 = plan plan:0',
    'Level 2 = plan plan:1',
    '3D Views',
    '{3D} = 3d 3d',
  ]);
});
