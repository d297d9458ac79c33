import { buildPlanScene } from '../../src/renderer/plans/scene/buildPlanScene';
import { planStyleMaps } from '../../src/renderer/plans/scene/planStyleMaps';
import { archicadHouse } from '../../src/renderer/plans/testing/archicadHouse';
import { manyHouses } from '../../src/renderer/plans/testing/manyHouses';
import { alternate, type Figure, timed } from './figure';

export const planScene: Figure = {
  name: 'A plan of 20,000 elements made ready to be drawn',
  baseline: 'reading its JSON',
  atMost: 8,
  measure() {
    const file = JSON.stringify(manyHouses(archicadHouse, 20_000));
    let plan = archicadHouse;
    return alternate(
      9,
      () => timed(async () => buildPlanScene(plan, 0, planStyleMaps(plan))),
      () =>
        timed(async () => {
          plan = JSON.parse(file);
        }),
    );
  },
};
