import type { PointerEvent as ReactPointerEvent, RefObject } from 'react';
import { useCallback, useState } from 'react';
import { ArchicadUiPrefs, NAVIGATOR_W, TOOLBOX_W, useArchicadUiPrefs } from '../uiPrefs';

/** A plan that one can work on. For as long as it has less, the palettes beside it give way. */
const DRAWING_W = 480;
/** With only icons in a single column. */
const TOOLBOX_FOLDED_W = 42;
const NAVIGATOR_FOLDED_W = 34;

export interface PaletteWidths {
  readonly toolbox: number;
  readonly navigator: number;
  /** Only its maps can be seen, each of which opens it over the drawing. */
  readonly isNavigatorFolded: boolean;
}

/** How wide the two palettes are in a row of that width; 0 stands for a hidden palette, or an unknown width. */
export function fitPaletteWidths(rowWidth: number, toolboxW: number, navigatorW: number): PaletteWidths {
  const room = rowWidth - DRAWING_W;
  if (rowWidth === 0 || toolboxW + navigatorW <= room) {
    return { toolbox: toolboxW, navigator: navigatorW, isNavigatorFolded: false };
  }
  const least = toolboxW && TOOLBOX_W.min;
  if (navigatorW > 0 && least + NAVIGATOR_W.min <= room) {
    return { toolbox: least, navigator: Math.min(navigatorW, room - least), isNavigatorFolded: false };
  }
  const navigator = navigatorW && NAVIGATOR_FOLDED_W;
  const toolbox = least + navigator <= room ? least : toolboxW && TOOLBOX_FOLDED_W;
  return { toolbox, navigator, isNavigatorFolded: navigator > 0 };
}

interface ToolboxGrid {
  /** The names of the tools stand beside their icons. */
  readonly named: boolean;
  readonly columns: 1 | 2;
}

export function toolboxGrid(width: number): ToolboxGrid {
  if (width >= 107) return { named: true, columns: width < 210 ? 1 : 2 };
  return { named: false, columns: width < 2 * TOOLBOX_FOLDED_W ? 1 : 2 };
}

type PointerDown = (event: ReactPointerEvent<HTMLElement>) => void;

/** Tells how far the pointer has gone since it was pressed on a handle. */
export function usePaletteDrag(
  onMove: (dx: number, dy: number, event: PointerEvent) => void,
  onEnd: () => void,
): PointerDown {
  return (press) => {
    press.preventDefault();
    const { currentTarget: handle, pointerId, clientX, clientY } = press;
    handle.setPointerCapture(pointerId);
    const move = (event: PointerEvent) => onMove(event.clientX - clientX, event.clientY - clientY, event);
    const end = () => {
      handle.removeEventListener('pointermove', move);
      handle.removeEventListener('pointerup', end);
      handle.removeEventListener('pointercancel', end);
      onEnd();
    };
    handle.addEventListener('pointermove', move);
    handle.addEventListener('pointerup', end);
    handle.addEventListener('pointercancel', end);
  };
}

/** How the Navigator, which fills `box`, shares its height, and the handler for the divider that changes it. */
export function useNavigatorSplit(box: RefObject<HTMLElement | null>): readonly [split: number, PointerDown] {
  const split = useArchicadUiPrefs((prefs) => prefs.navigatorSplit);
  const { setNavigatorSplit, persist } = ArchicadUiPrefs.getState();
  const onPointerDown = usePaletteDrag((_dx, _dy, { clientY }) => {
    const { top, height } = box.current?.getBoundingClientRect() ?? { top: 0, height: 0 };
    if (height > 0) setNavigatorSplit((clientY - top) / height);
  }, persist);
  return [split, onPointerDown];
}

export interface PaletteSplitterProps {
  readonly label: string;
  /** Of its palette. */
  readonly width: number;
  readonly onPointerDown: PointerDown;
  /** By how much an arrow key moves it to the right. */
  onStep(dx: number): void;
}

const KEY_STEP = 16;

export function PaletteSplitter({ label, width, onPointerDown, onStep }: PaletteSplitterProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved, and this one can
    <div
      role="separator"
      tabIndex={0}
      aria-label={label}
      aria-orientation="vertical"
      aria-valuenow={width}
      className="relative z-10 w-px shrink-0 cursor-col-resize touch-none bg-(--ac-edge) before:absolute before:inset-y-0 before:-inset-x-[3px] hover:bg-(--ac-accent)"
      onPointerDown={onPointerDown}
      onKeyDown={(event) => {
        const dx = { ArrowRight: KEY_STEP, ArrowLeft: -KEY_STEP }[event.key];
        if (dx === undefined) return;
        event.preventDefault();
        onStep(dx);
      }}
    />
  );
}

/** The width of an element, told anew whenever it changes; 0 until it is known. */
export function useWidth(): readonly [
  ref: (element: HTMLElement | null) => (() => void) | undefined,
  width: number,
] {
  const [width, setWidth] = useState(0);
  const ref = useCallback((element: HTMLElement | null) => {
    if (!element) return;
    const observer = new ResizeObserver(() => setWidth(element.clientWidth));
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return [ref, width];
}
