import type { PlanDocument } from '../../../shared/cad/plan';
import type { RevitCallRequest } from '../../../shared/cad/revit/link';
import { isRecord } from '../../../shared/isRecord';
import { type FakeDolva, fakeDolva } from '../../dev/fakeDolva';
import { revitHouse } from '../../plans/testing/revitHouse';

const VIEWS = [
  { id: 1, name: 'Ground', type: 'FloorPlan', level_id: 311, sheet: { number: 'A101', name: 'Plans' } },
  { id: 2, name: 'Furniture', type: 'FloorPlan', level_id: 311, sheet: null },
  { id: 3, name: 'Lights', type: 'CeilingPlan', level_id: 312, sheet: null },
  { id: 4, name: 'Lost', type: 'FloorPlan', level_id: 99, sheet: null },
  { id: 5, name: 'Template', type: 'Section', is_template: true },
  { id: 6, name: 'Long', type: 'Section', placed_on: { sheet_number: 'A102', sheet_name: 'Sections' } },
  { id: 7, name: 'Plans', type: 'DrawingSheet', sheet: { number: 'A101', name: 'Plans' } },
  { id: 8, name: '{3D}', type: 'ThreeD' },
];

export interface RevitScript {
  readonly plan?: PlanDocument;
  /** Contents of the progress file. Without it, there is no such file. */
  readonly progress?: () => object;
  readonly picture?: (width: number) => Promise<Uint8Array>;
}

/** Simulates a core whose Revit has a house open, with its plan, views of several types and a sheet. */
export function fakeRevit({ plan = revitHouse, progress, picture }: RevitScript = {}): FakeDolva {
  const stories = plan.stories.map((story) => ({ ...story, revitViewId: story.index === 0 ? 1 : null }));
  const json = (content: object) => new TextEncoder().encode(JSON.stringify(content));
  let width = 0;
  const call = async ({ route, body }: RevitCallRequest) => {
    if (route === 'views') return { ok: true, port: 1, data: { views: VIEWS } } as const;
    width = isRecord(body?.size) ? Number(body.size.width) : 0;
    return { ok: true, port: 1, data: { output: '/cache/view.png' } } as const;
  };
  return fakeDolva({
    models: {
      preparePlan: async () => ({ status: 'ready', app: 'revit', path: '/cache/plan.json' }),
      readRevitViewPlan: async (_path, { story, viewId, kind }) => ({
        status: 'ready',
        source: 'read',
        story,
        levelId: 312,
        viewId,
        viewName: 'Lights',
        kind,
        cutHeight: 2,
        scale: 50,
        sheet: null,
        revision: null,
        elements: plan.elements.filter(({ type }) => type === 'Wall').map((wall) => ({ ...wall, story })),
      }),
    },
    revit: { call },
    fs: {
      stat: async () => ({ exists: true, kind: 'file', size: 1, ext: '', name: '', mime: null, mtimeMs: 0 }),
      readFileBuffer: async (path) => {
        if (path === '/cache/plan.json') return json({ ...plan, stories });
        if (path === '/cache/plan.meta.json' && progress) return json(progress());
        if (path === '/cache/view.png' && picture) return picture(width);
        throw new Error(`There is no ${path}`);
      },
    },
  });
}
