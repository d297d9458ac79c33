import { useEffect } from 'react';
import type { RhinoPanels } from '../../../../../shared/cad/rhino/panels';
import { useRhinoState } from '../../editorContext';
import { RhinoCheckRow, RhinoNumberInput, RhinoTriCheckbox } from '../../sidebar/kit/fields';
import { RhinoPanelHint, RhinoPanelRow, RhinoPanelSection } from '../../sidebar/kit/frame';
import { useRhinoPanelData } from '../../sidebar/useRhinoPanelData';

type SafeFrame = RhinoPanels['safe_frame'];

export function RhinoSafeFramePage() {
  const { data, live, change } = useRhinoPanelData('safe_frame');
  const setSafeFrame = useRhinoState((state) => state.setSafeFrame);
  useEffect(() => {
    if (data) setSafeFrame(data);
  }, [data, setSafeFrame]);
  if (!live) return <RhinoPanelHint>Open this model in Rhino to change its safe frame.</RhinoPanelHint>;
  if (!data) return <RhinoPanelHint>Reading from Rhino…</RhinoPanelHint>;

  function set(changes: Partial<SafeFrame>): void {
    if (data) setSafeFrame({ ...data, ...changes });
    void change('Safe frame', [{ op: 'rh.safeframe', ...changes }]);
  }
  const { enabled } = data;
  return (
    <>
      <RhinoPanelSection title="Safe Frame">
        <RhinoCheckRow
          label="Show in active viewport"
          checked={enabled}
          onChange={(isOn) => set({ enabled: isOn })}
        />
        <RhinoCheckRow
          label="Perspective viewports only"
          checked={data.perspective_only}
          disabled={!enabled}
          onChange={(isOn) => set({ perspective_only: isOn })}
        />
        <RhinoCheckRow
          label="Live area"
          checked={data.live}
          disabled={!enabled}
          onChange={(isOn) => set({ live: isOn })}
        />
        <Area area="action" label="Action area" data={data} onChange={set} />
        <Area area="title" label="Title area" data={data} onChange={set} />
      </RhinoPanelSection>
      <RhinoPanelSection title="Fields">
        <RhinoCheckRow
          label="Show 4x3 field grid"
          checked={data.fields}
          disabled={!enabled}
          onChange={(isOn) => set({ fields: isOn })}
        />
      </RhinoPanelSection>
    </>
  );
}

interface AreaProps {
  readonly area: 'action' | 'title';
  readonly label: string;
  readonly data: SafeFrame;
  onChange(changes: Partial<SafeFrame>): void;
}

function Area({ area, label, data, onChange }: AreaProps) {
  const isOff = !data.enabled || !data[area];
  const isLinked = data[`${area}_linked`];
  const size = (side: 'x' | 'y', name: string) => (
    <RhinoNumberInput
      label={`${label}, ${name} in per cent`}
      digits={0}
      step={5}
      value={data[`${area}_${side}`] * 100}
      disabled={isOff}
      onCommit={(percent) => {
        const part = percent / 100;
        onChange(isLinked ? { [`${area}_x`]: part, [`${area}_y`]: part } : { [`${area}_${side}`]: part });
      }}
    />
  );
  return (
    <>
      <RhinoPanelRow label={label}>
        <RhinoTriCheckbox
          name={label}
          checked={data[area]}
          disabled={!data.enabled}
          onChange={(isOn) => onChange({ [area]: isOn })}
        />
        {size('x', 'width')}
        <RhinoTriCheckbox
          name={`${label}: link width and height`}
          title="Link width and height"
          checked={isLinked}
          disabled={isOff}
          onChange={(isOn) => onChange({ [`${area}_linked`]: isOn })}
        />
      </RhinoPanelRow>
      <RhinoPanelRow label="">{size('y', 'height')}</RhinoPanelRow>
    </>
  );
}
