import { Moon, Ruler, Sun } from 'lucide-react';
import { useState } from 'react';
import { Row } from '../gallery/Row';
import { GlassButton } from './GlassButton';
import { SegmentedChoice } from './SegmentedChoice';
import { SettingEntry, SettingsSectionHeader, StatusPill } from './settings';
import { ToggleSwitch } from './ToggleSwitch';

const THEMES = [
  { id: 'light', label: 'Light', icon: Sun },
  { id: 'dark', label: 'Dark', icon: Moon },
  { id: 'system', label: 'System' },
] as const;

function Switch({ label, disabled }: { readonly label: string; readonly disabled?: boolean }) {
  const [on, setOn] = useState(true);
  return <ToggleSwitch label={label} checked={on} disabled={disabled} onClick={() => setOn(!on)} />;
}

function Theme() {
  const [theme, setTheme] = useState<string>('light');
  return <SegmentedChoice label="Theme of the example" options={THEMES} value={theme} onChange={setTheme} />;
}

export default {
  Section: () => (
    <div className="w-[640px] rounded-xl bg-surface p-6">
      <SettingsSectionHeader title="Drawing" action={<GlassButton size="xs">Reset</GlassButton>} />
      <SettingEntry title="Canvas" description="The light that drawings lie in." control={<Theme />} />
      <SettingEntry
        leading={<Ruler className="size-5 text-ink-3" />}
        title="Snap to grid"
        description="Points land on whole centimetres."
        control={
          <>
            <StatusPill ok>Installed</StatusPill>
            <Switch label="Snap to grid" />
          </>
        }
      />
      <SettingEntry
        title="Shared library"
        control={
          <>
            <StatusPill ok={false}>Not installed</StatusPill>
            <Switch label="Shared library" disabled />
          </>
        }
      />
    </div>
  ),
  Switches: () => (
    <Row>
      <ToggleSwitch label="Off" checked={false} onClick={() => undefined} />
      <ToggleSwitch label="On" checked onClick={() => undefined} />
      <ToggleSwitch label="Off, disabled" disabled checked={false} onClick={() => undefined} />
      <ToggleSwitch label="On, disabled" disabled checked onClick={() => undefined} />
    </Row>
  ),
};
