import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** What would open windows of the browser's own, which nobody could see or close. */
const PREFERENCES = {
  // The inspector stands in a page of its own instead of beside the one that it inspects.
  devtools: { preferences: { currentDockState: '"undocked"' } },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
};

/** Before the first start; later on the browser keeps them itself. */
export function writeFirstPreferences(profileFolder: string): void {
  const folder = join(profileFolder, 'Default');
  const path = join(folder, 'Preferences');
  if (existsSync(path)) return;
  // The cookies of all web sites will lie here.
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeFileSync(path, JSON.stringify(PREFERENCES));
}
