import type { RefObject } from 'react';
import { type PointerDown, usePaletteDrag } from '../../kit/palettes';
import { ArchicadUiPrefs, NAVIGATOR_W, TOOLBOX_W, useArchicadUiPrefs } from '../uiPrefs';

/** Minimum width of the drawing in px. If less space is left, the palettes beside it shrink. */
const DRAWING_W = 480;
/** Width in px of a single column of icons. */
const TOOLBOX_FOLDED_W = 42;
const NAVIGATOR_FOLDED_W = 34;

export interface PaletteWidths {
  readonly toolbox: number;
  readonly navigator: number;
  /** Whether the Navigator only shows the buttons of its maps, which open it over the drawing. */
  readonly isNavigatorFolded: boolean;
}

/**
 * Returns the widths of both palettes, in px. A width of 0 stands for a hidden palette, or for a row whose
 * width isn't known yet.
 */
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
  /** Whether the names of the tools are shown beside their icons. */
  readonly named: boolean;
  readonly columns: 1 | 2;
}

export function toolboxGrid(width: number): ToolboxGrid {
  if (width >= 107) return { named: true, columns: width < 210 ? 1 : 2 };
  return { named: false, columns: width < 2 * TOOLBOX_FOLDED_W ? 1 : 2 };
}

/**
 * Returns the share of the Navigator's height above its divider, and the handler for dragging the divider.
 * `box` is the element of the Navigator.
 */
export function useNavigatorSplit(box: RefObject<HTMLElement | null>): readonly [split: number, PointerDown] {
  const split = useArchicadUiPrefs((prefs) => prefs.navigatorSplit);
  const { setNavigatorSplit, persist } = ArchicadUiPrefs.getState();
  const onPointerDown = usePaletteDrag((_dx, _dy, { clientY }) => {
    const { top, height } = box.current?.getBoundingClientRect() ?? { top: 0, height: 0 };
    if (height > 0) setNavigatorSplit((clientY - top) / height);
  }, persist);
  return [split, onPointerDown];
}
