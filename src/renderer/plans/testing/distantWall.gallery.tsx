import { useState } from 'react';
import { PlanCanvas } from '../canvas/PlanCanvas';
import { archicadHouse } from './archicadHouse';
import { planOf, planWall, sceneOf } from './planOf';

function DistantWall() {
  const [scene] = useState(() => {
    const wall = planWall('distant', { x: 3000, y: 2000 }, { x: 3004, y: 2000 });
    return sceneOf(planOf([...archicadHouse.elements, wall]));
  });
  return (
    <div className="h-150 overflow-hidden rounded-lg border">
      <PlanCanvas scene={scene} />
    </div>
  );
}

export default { 'A house, and a wall that was left far away': DistantWall };
