import { useState } from 'react';
import { PlanCanvas } from '../canvas/PlanCanvas';
import { largeScene } from './largeScene';

function LargePlan() {
  const [scene] = useState(() => largeScene(20_000));
  return (
    <div className="h-160 overflow-hidden rounded-lg border">
      <PlanCanvas scene={scene} />
    </div>
  );
}

export default { 'A plan of 20,000 elements': LargePlan };
