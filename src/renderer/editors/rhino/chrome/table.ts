import type { RhinoBar } from '../editorTypes';
import { RhinoCommandLine } from './RhinoCommandLine';

/** What stands around the views, from the outside to the inside. */
export const BARS: readonly RhinoBar[] = [{ id: 'command-line', dock: 'top', Component: RhinoCommandLine }];
