import { Globe } from 'lucide-react';
import type { Viewer } from '../../app/tabs/viewer';

export const browserViewer: Viewer = {
  opens: ({ kind }) => kind === 'url',
  load: async () => (await import('./BrowserViewer')).BrowserViewer,
  icon: Globe,
  // A web page would lose its scroll position and the text typed into it.
  keepsMounted: true,
  followsFile: true,
};
