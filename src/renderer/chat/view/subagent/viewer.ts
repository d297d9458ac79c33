import { Bot } from 'lucide-react';
import type { Viewer } from '../../../app/tabs/viewer';

export const subagentViewer: Viewer = {
  opens: ({ kind }) => kind === 'subagent',
  load: async () => (await import('./SubagentPanel')).SubagentTab,
  icon: Bot,
};
