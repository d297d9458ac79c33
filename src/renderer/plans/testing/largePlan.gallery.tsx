import { useState } from 'react';
import { PlanCanvas } from '../canvas/PlanCanvas';
import { buildPlanScene } from '../scene/buildPlanScene';
import { planStyleMaps } from '../scene/planStyleMaps';
import { archicadHouse } from './archicadHouse';
import { manyHouses } from './manyHouses';

function LargePlan() {
  const [scene] = useState(() => {
    const plan = manyHouses(archicadHouse, 20_000);
    return buildPlanScene(plan, 0, planStyleMaps(plan));
  });
  return (
    <div className="h-150 overflow-hidden rounded-lg border">
      <PlanCanvas scene={scene} />
    </div>
  );
}

export default {
  'A plan of 20,000 elements': LargePlan,
  'No plan': () => (
    <div className="h-150 overflow-hidden rounded-lg border">
      <PlanCanvas scene={null} />
    </div>
  ),
};
