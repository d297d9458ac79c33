import { useMemo, useState } from 'react';
import { GlassButton } from '../../kit/controls/GlassButton';
import { PlanCanvas } from '../canvas/PlanCanvas';
import { buildPlanScene } from '../scene/buildPlanScene';
import { planStyleMaps } from '../scene/planStyleMaps';
import { archicadHouse } from './archicadHouse';

const { elements } = archicadHouse;

/** A house that loses every second element, one at a time. */
function ChangingPlan() {
  const [seen, setSeen] = useState(0);
  const scene = useMemo(() => {
    const left = elements.filter((_, index) => index >= seen || index % 2 === 0);
    return buildPlanScene({ ...archicadHouse, elements: left }, 0, planStyleMaps(archicadHouse));
  }, [seen]);
  return (
    <>
      <GlassButton disabled={seen >= elements.length} onClick={() => setSeen((count) => count + 2)}>
        Remove an element
      </GlassButton>
      <div className="h-150 overflow-hidden rounded-lg border">
        <PlanCanvas scene={scene} />
      </div>
    </>
  );
}

export default { 'A plan that loses its elements': ChangingPlan };
