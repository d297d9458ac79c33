import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { ScreenPoint } from '../../../plans/planTypes';
import { useArchicad, useArchicadSelector } from '../editorContext';
import { typeTitle } from '../fields/typeTitle';
import { activePlan, activeView, isPlanOrWorksheetView } from '../store/readers';
import { REACH_PX } from './canvasActions';
import { hoveredPart, hoverLines } from './hoverText';
import { shownElements } from './selectionHandles';
import { hasNoteField } from './ViewAnnotations';

const HOVER_DELAY_MS = 450;
const MARGIN_PX = 4;
const OFFSET: ScreenPoint = { x: 14, y: -46 };

/**
 * Describes the element below the resting pointer. Must be a child of the drawing's element, whose pointer
 * events it uses.
 */
export function HoverInfo() {
  const hovered = useArchicadSelector((state) => state.hovered);
  const isBusy = useArchicadSelector((state) => {
    const { tool, modifyTool, drawTool, areaDraft, boxPending } = state;
    const isDrawing = boxPending || (modifyTool ?? drawTool ?? areaDraft) !== null;
    return tool === 'marquee' || isDrawing || hasNoteField(state);
  });
  const [rested, setRested] = useState<string | null>(null);
  const [pointer, setPointer] = useState<ScreenPoint | null>(null);
  const area = useRef<HTMLDivElement>(null);

  useEffect(() => {
    setRested(null);
    if (hovered === null) return;
    const timer = setTimeout(() => setRested(hovered), HOVER_DELAY_MS);
    return () => clearTimeout(timer);
  }, [hovered]);

  useEffect(() => {
    const drawing = area.current?.parentElement;
    if (!drawing) return;
    const over = new AbortController();
    const { signal } = over;
    drawing.addEventListener(
      'pointermove',
      ({ clientX, clientY }) => {
        const { left, top } = drawing.getBoundingClientRect();
        setPointer({ x: clientX - left, y: clientY - top });
      },
      { signal },
    );
    drawing.addEventListener('pointerleave', () => setPointer(null), { signal });
    return () => over.abort();
  }, []);

  return (
    <div ref={area} className="pointer-events-none absolute inset-0 overflow-hidden">
      {rested !== null && rested === hovered && pointer && !isBusy && <Tip id={rested} pointer={pointer} />}
    </div>
  );
}

function Tip({ id, pointer }: { readonly id: string; readonly pointer: ScreenPoint }) {
  const { store, canvas } = useArchicad();
  const tip = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const box = tip.current;
    const area = box?.parentElement;
    if (!box || !area) return;
    const clampToArea = (position: number, size: number, room: number) =>
      Math.max(MARGIN_PX, Math.min(position, room - size - MARGIN_PX));
    box.style.left = `${clampToArea(pointer.x + OFFSET.x, box.offsetWidth, area.clientWidth)}px`;
    box.style.top = `${clampToArea(pointer.y + OFFSET.y, box.offsetHeight, area.clientHeight)}px`;
  });

  const state = store.getState();
  const plan = activePlan(state);
  const elements = shownElements(state);
  const under = elements.get(id);
  const drawing = canvas();
  if (!plan || !under || !drawing) return null;
  const selected = state.selected.flatMap((guid) => elements.get(guid) ?? []);
  const { element, lead } = isPlanOrWorksheetView(activeView(state))
    ? hoveredPart(
        under,
        selected,
        drawing.screenToPlan(pointer.x, pointer.y),
        REACH_PX / drawing.view().scale,
      )
    : { element: under };
  return (
    <div
      ref={tip}
      className="absolute max-w-[300px] rounded-sm bg-raised px-2 py-1 text-ink-2 text-xs leading-4 shadow-md"
    >
      {lead && <p className="truncate italic">{lead}</p>}
      <p className="truncate font-medium text-ink">
        {typeTitle(element.type)}
        {state.selected.includes(element.guid) && ' (Selected)'}
      </p>
      {hoverLines(element, plan).map((line) => (
        <p key={line} className="truncate">
          {line}
        </p>
      ))}
    </div>
  );
}
