import { type PointerEvent, useRef } from 'react';
import { cn } from '../../../../kit/cn';
import { Hint } from '../../../../kit/controls/Tooltip';
import type { EditorIcon } from '../../chrome/icons/drawIcon';
import * as icons from '../../chrome/icons/editing';
import { useArchicad, useArchicadSelector } from '../../editorContext';
import { ArchicadUiPrefs, useArchicadUiPrefs } from '../../uiPrefs';
import { choosePetRow } from './petPaletteRows';

const ROWS: Readonly<Record<string, readonly [label: string, icon: EditorIcon]>> = {
  'pet.moveNode': ['Move Node', icons.MoveNodeIcon],
  'pet.filletNode': ['Fillet/Chamfer Node', icons.FilletNodeIcon],
  'pet.filletAll': ['Fillet/Chamfer All Nodes', icons.FilletAllIcon],
  'pet.insertNode': ['Insert New Node', icons.InsertNodeIcon],
  'pet.curveEdge': ['Curve Edge', icons.CurveEdgeIcon],
  'pet.tangentEdge': ['Set Tangent', icons.TangentEdgeIcon],
  'pet.offsetEdge': ['Offset Edge', icons.OffsetEdgeIcon],
  'pet.offsetAll': ['Offset All Edges', icons.OffsetAllIcon],
  'pet.deleteEdge': ['Delete Edge', icons.DeleteEdgeIcon],
  'pet.addPolygon': ['Add to Polygon', icons.AddPolygonIcon],
  'pet.subtractPolygon': ['Subtract from Polygon', icons.SubtractPolygonIcon],
  'pet.moveEnd': ['Stretch', icons.StretchIcon],
  'pet.dimInsert': ['Insert/Merge Dimension Point', icons.DimensionPointIcon],
  'pet.dimAlign': ['Align Dimension Line', icons.AlignDimensionIcon],
  'pet.dimWitness': ['Edit Length of Witness Line', icons.WitnessLineIcon],
  'edit.drag': ['Drag', icons.DragIcon],
  'edit.rotate': ['Rotate', icons.RotateIcon],
  'edit.mirror': ['Mirror', icons.MirrorIcon],
  'edit.elevate': ['Elevate', icons.ElevateIcon],
  'edit.multiply': ['Multiply', icons.MultiplyIcon],
};

const BUTTON = 28;
/** Width in px of the palette's drag handle and edges. */
const FRAME_W = 21;

/** Palette that floats over the drawing, at the position where the user last left it. */
export function PetPalette() {
  const editor = useArchicad();
  const palette = useArchicadSelector((state) => state.petPalette);
  const { x, y } = useArchicadUiPrefs((prefs) => prefs.petPaletteAt);
  const box = useRef<HTMLDivElement>(null);
  /** Position in the palette at which the user grabbed it. */
  const grabbed = useRef<{ readonly x: number; readonly y: number } | null>(null);
  // From the first corner of a polygon to its last, a click on the palette would discard the corners.
  const isDrawing = useArchicadSelector(({ toolUi }) => toolUi?.phase === 'corner');
  if (!palette || isDrawing) return null;
  const longest = Math.max(...palette.spec.rows.map((row) => row.length));

  function grab({ clientX, clientY, currentTarget, pointerId }: PointerEvent<HTMLDivElement>): void {
    const place = box.current?.getBoundingClientRect();
    if (!place) return;
    currentTarget.setPointerCapture(pointerId);
    grabbed.current = { x: clientX - place.left, y: clientY - place.top };
  }
  function drag({ clientX, clientY }: PointerEvent): void {
    const area = box.current?.offsetParent?.getBoundingClientRect();
    const from = grabbed.current;
    if (!from || !area?.width || !area.height) return;
    ArchicadUiPrefs.getState().setPetPaletteAt({
      x: (clientX - from.x - area.left) / area.width,
      y: (clientY - from.y - area.top) / area.height,
    });
  }
  function drop(): void {
    if (!grabbed.current) return;
    grabbed.current = null;
    ArchicadUiPrefs.getState().persist();
  }

  return (
    <div
      ref={box}
      role="toolbar"
      aria-label="Pet palette"
      className="absolute z-20 flex overflow-hidden rounded-[7px] border border-(--ac-edge) bg-(--ac-raised) shadow-md"
      // Keeps the palette inside the drawing near its right and lower edges.
      style={{
        left: `max(0px, min(${x * 100}%, 100% - ${longest * BUTTON + FRAME_W}px))`,
        top: `min(${y * 100}%, 100% - 64px)`,
      }}
    >
      <div
        className="flex w-[15px] cursor-grab touch-none items-center justify-center border-(--ac-separator) border-r bg-(--ac-title) active:cursor-grabbing"
        onPointerDown={grab}
        onPointerMove={drag}
        onPointerUp={drop}
        onPointerCancel={drop}
      >
        <span className="h-4 w-[3px] rounded-full bg-(--ac-edge)" />
      </div>
      <div className="p-0.5">
        {palette.spec.rows.map((row) => (
          <div key={row.join()} className="flex">
            {row.map((id) => {
              const [label, Icon] = ROWS[id] ?? [];
              if (!label || !Icon) return null;
              return (
                <Hint key={id} content={label} side="bottom">
                  <button
                    type="button"
                    aria-label={label}
                    aria-pressed={id === palette.active}
                    className={cn(
                      'focus-inset grid size-7 place-items-center rounded-[5px] text-(--ac-icon)',
                      id === palette.active ? 'bg-(--ac-selected)' : 'hover:bg-(--ac-hover)',
                    )}
                    onClick={(event) => {
                      // Removes the focus, so that lengths typed next go to the tool.
                      event.currentTarget.blur();
                      choosePetRow(editor, id);
                    }}
                  >
                    <Icon size={24} />
                  </button>
                </Hint>
              );
            })}
          </div>
        ))}
      </div>
    </div>
  );
}
