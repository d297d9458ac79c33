import { Image } from 'lucide-react';
import type { Viewer } from '../../app/tabs/viewer';

export const imageViewer: Viewer = {
  opens: ({ kind }) => kind === 'image',
  load: async () => (await import('./ImageViewer')).ImageViewer,
  icon: Image,
};
