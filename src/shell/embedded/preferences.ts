import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/**
 * Preferences that prevent the browser from opening windows of its own. Users couldn't see or close these.
 */
const PREFERENCES = {
  // The developer tools open in a separate page instead of next to the inspected one.
  devtools: { preferences: { currentDockState: '"undocked"' } },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
};

/** Writes the preferences before the first start. After that, the browser manages the file itself. */
export function writeFirstPreferences(profileFolder: string): void {
  const folder = join(profileFolder, 'Default');
  const path = join(folder, 'Preferences');
  if (existsSync(path)) return;
  // Only accessible to the user, because the folder will contain the cookies of all websites.
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeFileSync(path, JSON.stringify(PREFERENCES));
}
