import { useRef, useState } from 'react';
import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { useArchicadSelector } from '../../editorContext';
import { NumberField } from '../../fields/fields';
import { elementOutline } from '../../geometry/outlines';
import { roundCoord } from '../../geometry/points';
import { liveWriteBlock } from '../../store/readers';
import { InfoCell, InfoGroup } from './kit';
import { RequestedPosition } from './RequestedPosition';
import type { SelectionSubject } from './settings';

/** Returns the point that defines an element's position. Elements that are attached to others have none. */
function referencePoint(element: PlanElement): PlanPoint | undefined {
  const { wall, column, object, arc, opening, label, dimension } = element;
  if (opening || label || dimension) return undefined;
  return wall?.a ?? column?.origin ?? object?.origin ?? arc?.origin ?? elementOutline(element)[0];
}

export function PositionRow({ selection }: { readonly selection: SelectionSubject }) {
  const [element, another] = selection.elements;
  const point = element && !another ? referencePoint(element) : undefined;
  return point && <Position key={element?.guid} selection={selection} point={point} />;
}

interface PositionProps {
  readonly selection: SelectionSubject;
  readonly point: PlanPoint;
}

function Position({ selection, point }: PositionProps) {
  const writeBlock = useArchicadSelector(({ live }) => liveWriteBlock(live));
  const [place] = useState(() => new RequestedPosition());
  const shown = useRef(point);
  shown.current = point;
  const moveTo = (change: Partial<PlanPoint>) =>
    place.moveTo(
      () => shown.current,
      change,
      ({ x, y }) => selection.run({ op: 'ac.move', by: [roundCoord(x), roundCoord(y), 0] }),
    );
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
              onCommit={(value) => moveTo({ [axis]: value })}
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
