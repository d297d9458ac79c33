import { useState } from 'react';
import { PlanCanvas } from '../canvas/PlanCanvas';
import { largeScene } from './largeScene';

function LargePlan() {
  const [scene] = useState(() => largeScene(20_000));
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
