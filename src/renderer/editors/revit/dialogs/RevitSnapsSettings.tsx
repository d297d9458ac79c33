import { SnapSettingsDialog } from '../../../plans/snap/SnapSettingsDialog';
import type { RevitDialogProps } from '../editorTypes';
import { RevitLayoutStore, useRevitLayout } from '../uiPrefs';

const TIPS =
  'While drawing: Tab steps through what the cursor could snap to; SE, SM, SN, SI, SP, SC force one snap for the next pick; SS turns the override off; Shift keeps the line orthogonal.';

/** Snap settings, shared by all Revit tabs. */
export function RevitSnapsSettings({ isOpen, onClose }: RevitDialogProps) {
  const snaps = useRevitLayout((layout) => layout.snaps);
  if (!isOpen) return null;
  return (
    <SnapSettingsDialog
      snaps={snaps}
      setSnaps={RevitLayoutStore.getState().setSnaps}
      onClose={onClose}
      notYet={['Tangents', 'Quadrants', 'Points', 'Work Plane Grid', 'Remote Objects']}
      byZoomLabel="By zoom (Revit)"
      tips={TIPS}
    />
  );
}
