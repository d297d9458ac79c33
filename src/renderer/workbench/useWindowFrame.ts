import { useFullScreen, useWindowFilled } from '../kit/window/windowState';

export interface WindowFrame {
  /** Whether the page draws a title bar above everything else. */
  readonly titleBar: boolean;
  /** Whether the workbench header contains the logo and the window buttons. */
  readonly headerControls: boolean;
  /** Left edge of the header's content in pixels. */
  readonly headerInset: number;
}

const EDGE = 8;
/** Width in pixels of the three window buttons that macOS draws into the page. */
const MAC_BUTTONS = 84;

/** Returns which parts of the window frame the page draws. */
export function useWindowFrame(inWorkbench: boolean): WindowFrame {
  const fullScreen = useFullScreen();
  const filled = useWindowFilled();
  if (dolvaShell.frame === 'system') return { titleBar: false, headerControls: false, headerInset: EDGE };
  if (dolva.platform === 'darwin') {
    return { titleBar: false, headerControls: false, headerInset: fullScreen ? EDGE : MAC_BUTTONS };
  }
  return { titleBar: !(filled && inWorkbench), headerControls: filled, headerInset: EDGE };
}
