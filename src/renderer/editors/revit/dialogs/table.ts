import type { RevitOverlay } from '../editorTypes';
import { RevitProjectUnitsDialog } from './RevitProjectUnitsDialog';
import { RevitPromptDialog } from './RevitPromptDialog';
import { RevitSnapsSettings } from './RevitSnapsSettings';

/** All that can open over the view. */
export const OVERLAYS: readonly RevitOverlay[] = [
  { id: 'prompt', Component: RevitPromptDialog },
  { id: 'projectUnits', Component: RevitProjectUnitsDialog },
  { id: 'snaps', Component: RevitSnapsSettings },
];
