import { useRef, useState } from 'react';
import type { PlanDocument } from '../../shared/cad/plan';
import { PlanCanvas } from './canvas/PlanCanvas';
import type { PlanCanvasHandle } from './canvas/planCanvasTypes';
import { buildPlanScene } from './scene/buildPlanScene';
import { planStyleMaps } from './scene/planStyleMaps';
import { archicadHouse } from './testing/archicadHouse';
import { revitHouse } from './testing/revitHouse';

function Plan({ document }: { readonly document: PlanDocument }) {
  const [scene] = useState(() => buildPlanScene(document, 0, planStyleMaps(document)));
  const canvas = useRef<PlanCanvasHandle>(null);
  return (
    <div className="h-140 overflow-hidden rounded-lg border">
      <PlanCanvas ref={canvas} scene={scene} />
    </div>
  );
}

export default {
  'A plan from Archicad': () => <Plan document={archicadHouse} />,
  'A plan from Revit': () => <Plan document={revitHouse} />,
};
