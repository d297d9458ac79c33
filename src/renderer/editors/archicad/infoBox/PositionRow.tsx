import type { PlanElement, PlanPoint } from '../../../../shared/cad/plan';
import { useArchicadSelector } from '../editorContext';
import { NumberField } from '../fields/fields';
import { elementOutline } from '../geometry/outlines';
import { roundCoord } from '../geometry/points';
import { liveWriteBlock } from '../store/readers';
import { InfoCell, InfoGroup } from './kit';
import type { SelectionSubject } from './settings';

/** By which an element is placed; none for what hangs on others. */
function referencePoint(element: PlanElement): PlanPoint | undefined {
  const { wall, column, object, arc, opening, label, dimension } = element;
  if (opening || label || dimension) return undefined;
  return wall?.a ?? column?.origin ?? object?.origin ?? arc?.origin ?? elementOutline(element)[0];
}

export function PositionRow({ selection }: { readonly selection: SelectionSubject }) {
  const writeBlock = useArchicadSelector(({ live }) => liveWriteBlock(live));
  const [element, another] = selection.elements;
  const point = element && !another ? referencePoint(element) : undefined;
  if (!point) return null;
  const moveTo = ({ x, y }: PlanPoint) =>
    selection.run({ type: 'move', by: [roundCoord(x - point.x), roundCoord(y - point.y), 0] });
  const title = writeBlock ?? "Project coordinates: Archicad's own values follow the User Origin";
  return (
    <InfoGroup title="Position">
      {(
        [
          ['upper', 'x'],
          ['lower', 'y'],
        ] as const
      ).map(([row, axis]) => (
        <div key={axis}>
          <InfoCell row={row} x={8} w={14}>
            {axis.toUpperCase()}
          </InfoCell>
          <InfoCell row={row} x={26} w={126}>
            <NumberField
              variant="info"
              aria-label={axis.toUpperCase()}
              {...{ title, disabled: writeBlock !== null }}
              value={point[axis]}
              onCommit={(value) => moveTo({ ...point, [axis]: value })}
            />
          </InfoCell>
          <InfoCell row={row} x={157} w={24} className="text-(--ac-text-3)">
            mm
          </InfoCell>
        </div>
      ))}
    </InfoGroup>
  );
}
