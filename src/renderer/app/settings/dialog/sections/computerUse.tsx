import { MousePointerClick } from 'lucide-react';
import { ComputerUseSettings } from '../../../computerUse/ComputerUseSettings';
import type { SettingsSection } from '../section';

export const computerUseSection: SettingsSection = {
  id: 'computer-use',
  label: 'Computer Use',
  group: 1,
  keywords: 'accessibility screen recording permissions mouse keyboard',
  icon: MousePointerClick,
  Content: ({ open }) => <ComputerUseSettings active={open} />,
};
