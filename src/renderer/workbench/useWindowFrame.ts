import { useFullScreen, useWindowFilled } from '../kit/windowState';

export interface WindowFrame {
  /** A row of the page's own above everything else. */
  readonly titleBar: boolean;
  /** The workbench header carries the logo and the window's buttons itself. */
  readonly headerControls: boolean;
  /** Where the header's content begins, in pixels from the left. */
  readonly headerInset: number;
}

const EDGE = 8;
/** Room for the three window buttons that macOS draws into the page. */
const MAC_BUTTONS = 84;

/** How much of the window's frame the page draws. */
export function useWindowFrame(inWorkbench: boolean): WindowFrame {
  const fullScreen = useFullScreen();
  const filled = useWindowFilled();
  if (dolvaShell.frame === 'system') return { titleBar: false, headerControls: false, headerInset: EDGE };
  if (dolva.platform === 'darwin') {
    return { titleBar: false, headerControls: false, headerInset: fullScreen ? EDGE : MAC_BUTTONS };
  }
  return { titleBar: !(filled && inWorkbench), headerControls: filled, headerInset: EDGE };
}
