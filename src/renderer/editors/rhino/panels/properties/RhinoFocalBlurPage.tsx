import { useEffect, useEffectEvent } from 'react';
import type { RhinoPanels } from '../../../../../shared/cad/rhino/panels';
import { useRhino, useRhinoState } from '../../editorContext';
import { rhinoToViewer } from '../../scene/frame';
import { RhinoCheckRow, RhinoNumberInput, type RhinoNumberInputProps } from '../../sidebar/kit/fields';
import { RhinoPanelHint, RhinoPanelRow, RhinoPanelSection } from '../../sidebar/kit/frame';
import { useRhinoPanelData } from '../../sidebar/useRhinoPanelData';
import { PlacingButton } from './PlacingButton';

export function RhinoFocalBlurPage() {
  const { data, live, change } = useRhinoPanelData('focal_blur');
  const set = (changes: Partial<Omit<RhinoPanels['focal_blur'], 'view'>>) =>
    void change('Focal blur', [{ op: 'rh.focalblur', ...changes }]);
  usePickedFocus((distance) => set({ distance }));
  if (!live) return <RhinoPanelHint>Open this model in Rhino to change its focal blur.</RhinoPanelHint>;
  if (!data) return <RhinoPanelHint>Reading from Rhino…</RhinoPanelHint>;

  const number = (
    label: string,
    value: number,
    rest: Pick<RhinoNumberInputProps, 'digits' | 'step' | 'onCommit'>,
  ) => (
    <RhinoPanelRow label={label}>
      <RhinoNumberInput label={label} value={value} disabled={!data.on} {...rest} />
    </RhinoPanelRow>
  );
  return (
    <RhinoPanelSection title="Focal Blur">
      <RhinoPanelRow label="View">{data.view}</RhinoPanelRow>
      <RhinoCheckRow label="On" checked={data.on} onChange={(on) => set({ on })} />
      {number('Focal distance', data.distance, { digits: 1, onCommit: (distance) => set({ distance }) })}
      <RhinoPanelRow label="Pick">
        <PlacingButton placing="focus" label="Pick" waiting="Click a viewport…" disabled={!data.on} />
      </RhinoPanelRow>
      {number('Aperture (F-stop)', data.aperture, { digits: 1, onCommit: (aperture) => set({ aperture }) })}
      {number('Sample count', data.samples, {
        digits: 0,
        onCommit: (count) => set({ samples: Math.max(1, Math.round(count)) }),
      })}
      {number('Jitter', data.jitter, { digits: 2, step: 0.01, onCommit: (jitter) => set({ jitter }) })}
    </RhinoPanelSection>
  );
}

/**
 * Calls `onPick` with the distance between the camera of the active view and the picked focus point, in model
 * units.
 */
function usePickedFocus(onPick: (distance: number) => void): void {
  const { engine, scene, store } = useRhino();
  const point = useRhinoState(({ focusPoint }) => focusPoint);
  const take = useEffectEvent(onPick);
  useEffect(() => {
    if (!point) return;
    const { activeView, setFocusPoint } = store.getState();
    setFocusPoint(null);
    const camera = engine()?.cameraOf(activeView);
    const { frame } = scene();
    if (camera) take(camera.position.distanceTo(rhinoToViewer(frame, point)) / frame.scale);
  }, [point, engine, scene, store]);
}
