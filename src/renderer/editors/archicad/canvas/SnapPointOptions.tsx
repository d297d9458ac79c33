import { useId } from 'react';
import { lengthText } from '../../../kit/text/typedNumber';
import { SnapSettingsDialog } from '../../../plans/snap/SnapSettingsDialog';
import { useArchicad, useArchicadSelector } from '../editorContext';

const GRID_STEPS = [0.05, 0.1, 0.25, 0.5, 1, 2.5, 5];

const TIPS =
  'While drawing: Tab steps through what the cursor could snap to; Shift keeps the line orthogonal or on 15°; Space-click uses the magic wand. Guides (standard toolbar) add lines to snap to.';

/** Dialog for the points that the cursor snaps to. */
export function SnapPointOptions() {
  const { store } = useArchicad();
  const snaps = useArchicadSelector((state) => state.snapPrefs);
  const snapGrid = useArchicadSelector((state) => state.snapGrid);
  const step = useArchicadSelector((state) => state.snapGridStep);
  const stepId = useId();
  return (
    <SnapSettingsDialog
      title="Snap Point Options"
      snaps={snaps}
      setSnaps={store.getState().changeSnaps}
      onClose={store.getState().closeDialog}
      hideKinds={['connector']}
      hideKeys
      notYet={['Tangents', 'Special Snap Points']}
      tips={TIPS}
    >
      <fieldset className="mt-3">
        <legend className="mb-1 text-ink-3 text-sm">Snap Grid</legend>
        <label className="flex min-h-7 items-center gap-2">
          <input
            type="checkbox"
            checked={snapGrid}
            onChange={(event) => store.getState().setSnapGrid(event.target.checked)}
            className="size-4 accent-accent"
          />
          Snap to the grid where nothing else snaps
        </label>
        <div className="mt-1 flex h-7 items-center justify-between">
          <label htmlFor={stepId}>Grid step</label>
          <select
            id={stepId}
            value={step}
            onChange={(event) => store.getState().setSnapGridStep(Number(event.target.value))}
            className="field h-7 px-1.5 text-sm"
          >
            {GRID_STEPS.map((metres) => (
              <option key={metres} value={metres}>
                {lengthText(metres)}
              </option>
            ))}
          </select>
        </div>
      </fieldset>
    </SnapSettingsDialog>
  );
}
