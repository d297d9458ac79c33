import type { RhinoPanels } from '../../../../shared/cad/rhino/panels';
import { RhinoCheckRow, RhinoColorSwatch, RhinoNumberInput } from '../sidebar/kit/fields';
import { RhinoPanelBody, RhinoPanelHint, RhinoPanelRow, RhinoPanelSection } from '../sidebar/kit/frame';
import { useRhinoPanelData } from '../sidebar/useRhinoPanelData';
import { LivePanel } from './LivePanel';

interface NumberRowProps {
  readonly label: string;
  readonly value: number;
  readonly digits: number;
  readonly step?: number;
  readonly disabled?: boolean;
  onCommit(value: number): void;
}

const NumberRow = (props: NumberRowProps) => (
  <RhinoPanelRow label={props.label}>
    <RhinoNumberInput {...props} />
  </RhinoPanelRow>
);

export function RhinoLightsPanel() {
  const { data, change } = useRhinoPanelData('lights');
  type Changes = Partial<Pick<RhinoPanels['lights'][number], 'enabled' | 'intensity' | 'color'>>;
  const set = (id: string, changes: Changes) =>
    void change('Light', [{ op: 'rh.light.update', id, ...changes }]);
  return (
    <LivePanel title="Lights" data={data}>
      {data?.length === 0 && <RhinoPanelHint>This model has no lights.</RhinoPanelHint>}
      <RhinoPanelBody>
        {data?.map(({ id, name, style, enabled, intensity, color }) => (
          <RhinoPanelSection key={id} title={name || style}>
            <RhinoCheckRow label="On" checked={enabled} onChange={(isOn) => set(id, { enabled: isOn })} />
            <NumberRow
              label="Intensity"
              {...{ value: intensity, step: 0.1, digits: 2 }}
              onCommit={(value) => set(id, { intensity: value })}
            />
            <RhinoPanelRow label="Color">
              <RhinoColorSwatch color={color} onChange={(picked) => set(id, { color: picked })} />
            </RhinoPanelRow>
          </RhinoPanelSection>
        ))}
      </RhinoPanelBody>
    </LivePanel>
  );
}

const POSITION = [
  { key: 'azimuth', label: 'Azimuth', digits: 1 },
  { key: 'altitude', label: 'Altitude', digits: 1 },
] as const;
const LOCATION = [
  { key: 'latitude', label: 'Latitude', digits: 4 },
  { key: 'longitude', label: 'Longitude', digits: 4 },
  { key: 'north', label: 'North', digits: 1 },
] as const;

export function RhinoSunPanel() {
  const { data, change } = useRhinoPanelData('sun');
  const set = (changes: Partial<RhinoPanels['sun']>) => void change('Sun', [{ op: 'rh.sun', ...changes }]);
  return (
    <LivePanel title="Sun" data={data}>
      {data && (
        <RhinoPanelBody>
          <RhinoPanelSection>
            <RhinoCheckRow label="On" checked={data.enabled} onChange={(isOn) => set({ enabled: isOn })} />
            <RhinoCheckRow
              label="Manual control"
              checked={data.manual}
              disabled={!data.enabled}
              onChange={(isOn) => set({ manual: isOn })}
            />
            <NumberRow
              label="Intensity"
              {...{ value: data.intensity, step: 0.1, digits: 2, disabled: !data.enabled }}
              onCommit={(value) => set({ intensity: value })}
            />
          </RhinoPanelSection>
          <RhinoPanelSection title={data.manual ? 'Position' : 'Location'}>
            {(data.manual ? POSITION : LOCATION).map(({ key, label, digits }) => (
              <NumberRow
                key={key}
                {...{ label, digits, value: data[key], disabled: !data.enabled }}
                onCommit={(value) => set({ [key]: value })}
              />
            ))}
          </RhinoPanelSection>
        </RhinoPanelBody>
      )}
    </LivePanel>
  );
}

export function RhinoGroundPlanePanel() {
  const { data, change } = useRhinoPanelData('ground_plane');
  const set = (changes: Partial<RhinoPanels['ground_plane']>) =>
    void change('Ground plane', [{ op: 'rh.groundplane', ...changes }]);
  return (
    <LivePanel title="Ground Plane" data={data}>
      {data && (
        <RhinoPanelBody>
          <RhinoPanelSection>
            <RhinoCheckRow label="On" checked={data.enabled} onChange={(isOn) => set({ enabled: isOn })} />
            <RhinoCheckRow
              label="Auto altitude"
              checked={data.auto_altitude}
              disabled={!data.enabled}
              onChange={(isOn) => set({ auto_altitude: isOn })}
            />
            <NumberRow
              label="Altitude"
              {...{ value: data.altitude, digits: 3, disabled: !data.enabled || data.auto_altitude }}
              onCommit={(value) => set({ altitude: value })}
            />
            <RhinoCheckRow
              label="Shadows only"
              checked={data.shadow_only}
              disabled={!data.enabled}
              onChange={(isOn) => set({ shadow_only: isOn })}
            />
            <RhinoCheckRow
              label="Show underside"
              checked={data.show_underside}
              disabled={!data.enabled}
              onChange={(isOn) => set({ show_underside: isOn })}
            />
          </RhinoPanelSection>
        </RhinoPanelBody>
      )}
    </LivePanel>
  );
}
