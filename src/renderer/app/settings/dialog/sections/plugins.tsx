import { Blocks } from 'lucide-react';
import { PluginsSection } from '../../../plugins/PluginsSection';
import type { SettingsSection } from '../section';

export const pluginsSection: SettingsSection = {
  id: 'plugins',
  label: 'Plugins',
  group: 1,
  keywords: 'archicad revit rhino add-on addon pyrevit',
  icon: Blocks,
  Content: PluginsSection,
};
