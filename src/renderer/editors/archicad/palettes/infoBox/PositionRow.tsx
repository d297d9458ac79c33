import { useRef } from 'react';
import { toast } from 'sonner';
import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { useArchicad, useArchicadSelector } from '../../editorContext';
import type { ArchicadEditorState } from '../../editorTypes';
import { plannedChanges } from '../../edits/optimisticEdits';
import { NumberField } from '../../fields/fields';
import { elementOutline } from '../../geometry/outlines';
import { roundCoord } from '../../geometry/points';
import { databaseOfElement, liveWriteBlock, planOfDatabase } from '../../store/readers';
import { InfoCell, InfoGroup } from './kit';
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
  if (!element || !point) return null;
  return <Position key={element.guid} guid={element.guid} selection={selection} point={point} />;
}

/** Returns the position that an element will have once Archicad has received all edits. */
function plannedPoint(
  state: ArchicadEditorState,
  databaseId: string | null,
  guid: string,
): PlanPoint | undefined {
  const plan = planOfDatabase(state, databaseId);
  const element = plan?.elements.find((each) => each.guid === guid);
  const point = element && referencePoint(element);
  if (!plan || !point) return undefined;
  const movement = plannedChanges(state, plan, databaseId).moved.find(({ ids }) => ids.has(guid));
  return movement ? movement.map(point) : point;
}

interface PositionProps {
  readonly guid: string;
  readonly selection: SelectionSubject;
  readonly point: PlanPoint;
}

function Position({ guid, selection, point }: PositionProps) {
  const { store, edits } = useArchicad();
  const writeBlock = useArchicadSelector(({ live }) => liveWriteBlock(live));
  const lastMove = useRef<Promise<unknown>>(Promise.resolve());

  async function move(change: Partial<PlanPoint>): Promise<boolean> {
    const databaseId = databaseOfElement(store.getState(), guid);
    // The distance is measured from where the element is, so the drawing must show all previous moves.
    const isShown = await edits.areShown(databaseId);
    const from = isShown ? plannedPoint(store.getState(), databaseId, guid) : undefined;
    if (!from) {
      toast.message('Archicad’s last changes haven’t arrived yet: type the position again in a moment.');
      return false;
    }
    const to = { ...from, ...change };
    return selection.run({ op: 'ac.move', by: [roundCoord(to.x - from.x), roundCoord(to.y - from.y), 0] });
  }

  function moveTo(change: Partial<PlanPoint>): Promise<boolean> {
    const moved = lastMove.current.then(() => move(change));
    lastMove.current = moved.catch(() => {});
    return moved;
  }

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
