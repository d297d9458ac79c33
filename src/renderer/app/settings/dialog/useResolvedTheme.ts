import { useSyncExternalStore } from 'react';
import { useStore } from 'zustand';
import { onSystemColorSchemeChange, systemPrefersDark } from '../../theme/pageTheme';
import { UiSettingsStore } from '../UiSettingsStore';

/** What the page shows right now; for `system` it follows the device. */
export function useResolvedTheme(): 'light' | 'dark' {
  const theme = useStore(UiSettingsStore, (state) => state.theme);
  const systemDark = useSyncExternalStore(onSystemColorSchemeChange, systemPrefersDark);
  if (theme !== 'system') return theme;
  return systemDark ? 'dark' : 'light';
}
