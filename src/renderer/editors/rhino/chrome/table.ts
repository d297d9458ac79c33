import type { RhinoBar } from '../editorTypes';
import { RhinoSidebar } from '../sidebar/RhinoSidebar';
import { RhinoCommandLine } from './RhinoCommandLine';
import { RhinoStatusBar } from './RhinoStatusBar';

/** Bars around the views, ordered from the outside to the inside. */
export const BARS: readonly RhinoBar[] = [
  { id: 'command-line', dock: 'top', Component: RhinoCommandLine },
  { id: 'sidebar', dock: 'right', Component: RhinoSidebar },
  { id: 'status', dock: 'bottom', Component: RhinoStatusBar },
];
