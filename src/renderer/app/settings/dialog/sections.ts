import type { SettingsSection } from './section';
import { accountSection } from './sections/account';
import { appearanceSection } from './sections/appearance';
import { commandsSection } from './sections/commands';
import { computerUseSection } from './sections/computerUse';
import { pluginsSection } from './sections/plugins';

/** All sections of the settings dialog, in display order. */
export const SETTINGS_SECTIONS: readonly SettingsSection[] = [
  accountSection,
  appearanceSection,
  commandsSection,
  computerUseSection,
  pluginsSection,
];
