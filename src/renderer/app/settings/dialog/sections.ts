import type { SettingsSection } from './section';
import { accountSection } from './sections/account';
import { appearanceSection } from './sections/appearance';

/** Every section of the settings dialog, in the order shown. */
export const SETTINGS_SECTIONS: readonly SettingsSection[] = [accountSection, appearanceSection];
