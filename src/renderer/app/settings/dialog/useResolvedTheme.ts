import { useStore } from 'zustand';
import { usePrefersDark } from '../../../kit/useMediaQuery';
import { UiSettingsStore } from '../UiSettingsStore';

/** Returns the visible colour scheme. For `system`, it follows the operating system. */
export function useResolvedTheme(): 'light' | 'dark' {
  const theme = useStore(UiSettingsStore, (state) => state.theme);
  const systemDark = usePrefersDark();
  if (theme !== 'system') return theme;
  return systemDark ? 'dark' : 'light';
}
