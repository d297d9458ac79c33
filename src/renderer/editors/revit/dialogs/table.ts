import type { RevitOverlay } from '../editorTypes';
import { RevitTextEditor } from '../pane/RevitTextEditor';
import { RevitLevelDialog } from './RevitLevelDialog';
import { RevitProjectUnitsDialog } from './RevitProjectUnitsDialog';
import { RevitPromptDialog } from './RevitPromptDialog';
import { RevitSheetConfirm } from './RevitSheetConfirm';
import { RevitSnapsSettings } from './RevitSnapsSettings';
import { RevitTagAllDialog } from './RevitTagAllDialog';

/** All that can open over the view. */
export const OVERLAYS: readonly RevitOverlay[] = [
  { id: 'text', Component: RevitTextEditor },
  { id: 'level', Component: RevitLevelDialog },
  { id: 'prompt', Component: RevitPromptDialog },
  { id: 'projectUnits', Component: RevitProjectUnitsDialog },
  { id: 'sheetConfirm', Component: RevitSheetConfirm },
  { id: 'snaps', Component: RevitSnapsSettings },
  { id: 'tagAll', Component: RevitTagAllDialog },
];
