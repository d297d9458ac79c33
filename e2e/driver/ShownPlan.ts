import { readFileSync } from 'node:fs';
import { documentFolder } from '../../src/main/cad/documents';
import { fittedView } from '../../src/renderer/plans/canvas/viewport';
import { buildPlanScene } from '../../src/renderer/plans/scene/buildPlanScene';
import { planStyleMaps } from '../../src/renderer/plans/scene/planStyleMaps';
import type { PlanDocument, PlanPoint } from '../../src/shared/cad/plan';
import type { App } from './App';

/** A floor plan as fitted into the window. Converts points of the building to positions in the window. */
export class ShownPlan {
  private constructor(
    private readonly app: App,
    /** Returns the position of a point in the window. */
    readonly place: (point: PlanPoint) => readonly [x: number, y: number],
  ) {}

  static async of(app: App, project: string, story = 0): Promise<ShownPlan> {
    const canvas = await app.person.page.waitForSelector('canvas[aria-label^="Floor plan of"]');
    const box = await canvas?.boundingBox();
    const { home } = app.machine;
    const file = project.endsWith('.rvt')
      ? `${documentFolder(project, home, '')}/plan.json`
      : `${documentFolder(project, home, 'archicad-')}/plan.v5.json`;
    const plan: PlanDocument = JSON.parse(readFileSync(file, 'utf8'));
    const { mainBounds } = buildPlanScene(plan, story, planStyleMaps(plan));
    const view = box && fittedView(mainBounds, box.width, box.height);
    if (!view) throw new Error('No plan is shown.');
    return new ShownPlan(app, ({ x, y }) => [
      box.x + view.ox + x * view.scale,
      box.y + view.oy - y * view.scale,
    ]);
  }

  async click(point: PlanPoint): Promise<void> {
    await this.app.person.page.mouse.click(...this.place(point));
  }

  async drag(from: PlanPoint, to: PlanPoint): Promise<void> {
    const { mouse } = this.app.person.page;
    await mouse.move(...this.place(from));
    await mouse.down();
    await mouse.move(...this.place(to), { steps: 8 });
    await mouse.up();
  }
}
