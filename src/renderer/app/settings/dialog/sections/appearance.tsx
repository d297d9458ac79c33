import { Monitor, Moon, Palette, Sun } from 'lucide-react';
import { useStore } from 'zustand';
import type { Theme } from '../../../../../shared/records/app';
import { SegmentedChoice, type SegmentedOption } from '../../../../kit/controls/SegmentedChoice';
import { SettingEntry, SettingsSectionHeader } from '../../../../kit/controls/settings';
import { UiSettingsStore } from '../../UiSettingsStore';
import type { SettingsSection } from '../section';
import { useResolvedTheme } from '../useResolvedTheme';

const THEME_OPTIONS: readonly SegmentedOption<Theme>[] = [
  { id: 'light', label: 'Light', icon: Sun },
  { id: 'dark', label: 'Dark', icon: Moon },
  { id: 'system', label: 'System', icon: Monitor },
];

export const appearanceSection: SettingsSection = {
  id: 'appearance',
  label: 'Appearance',
  group: 0,
  keywords: 'theme light dark system mode canvas color',
  icon: Palette,
  Content: AppearanceSection,
};

function AppearanceSection() {
  const theme = useStore(UiSettingsStore, (state) => state.theme);
  const setTheme = useStore(UiSettingsStore, (state) => state.setTheme);
  const resolved = useResolvedTheme();
  return (
    <>
      <SettingsSectionHeader title="Appearance" />
      <SettingEntry
        title="Theme"
        description={
          theme === 'system'
            ? `Follows this device. Dolva is using the ${resolved} canvas right now.`
            : `Dolva stays on the ${theme} canvas.`
        }
        control={<SegmentedChoice label="Theme" options={THEME_OPTIONS} value={theme} onChange={setTheme} />}
      />
    </>
  );
}
