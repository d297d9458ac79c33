import { SnapSettingsDialog } from '../../../plans/snap/SnapSettingsDialog';
import { useRevit, useRevitStore } from '../editorContext';
import { RevitLayoutStore, useRevitLayout } from '../layoutStore';

const TIPS =
  'While drawing: Tab steps through what the cursor could snap to; SE, SM, SN, SI, SP, SC force one snap for the next pick; SS turns the override off; Shift keeps the line orthogonal.';

/** What tools snap to, in all Revit tabs. */
export function RevitSnapsSettings() {
  const store = useRevitStore();
  const isOpen = useRevit(({ openDialog }) => openDialog === 'man.snaps');
  const snaps = useRevitLayout((layout) => layout.snaps);
  if (!isOpen) return null;
  return (
    <SnapSettingsDialog
      snaps={snaps}
      setSnaps={RevitLayoutStore.getState().setSnaps}
      onClose={() => store.setState({ openDialog: null })}
      notYet={['Tangents', 'Quadrants', 'Points', 'Work Plane Grid', 'Remote Objects']}
      byZoomLabel="By zoom (Revit)"
      tips={TIPS}
    />
  );
}
