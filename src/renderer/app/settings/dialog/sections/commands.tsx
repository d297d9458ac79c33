import { SquareSlash } from 'lucide-react';
import { CommandsSection } from '../../../commands/CommandsSection';
import type { SettingsSection } from '../section';

export const commandsSection: SettingsSection = {
  id: 'commands',
  label: 'Commands',
  group: 1,
  keywords:
    'slash commands my own new create custom instructions prompt files attachments archicad revit rhino',
  icon: SquareSlash,
  Content: CommandsSection,
};
