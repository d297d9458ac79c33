import type { RefObject } from 'react';
import { type PointerDown, usePaletteDrag } from '../../kit/palettes';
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
