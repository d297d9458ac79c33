import { useStore } from 'zustand';
import { usePrefersDark } from '../../../kit/useMediaQuery';
import { UiSettingsStore } from '../UiSettingsStore';

/** What the page shows right now; for `system` it follows the device. */
export function useResolvedTheme(): 'light' | 'dark' {
  const theme = useStore(UiSettingsStore, (state) => state.theme);
  const systemDark = usePrefersDark();
  if (theme !== 'system') return theme;
  return systemDark ? 'dark' : 'light';
}
