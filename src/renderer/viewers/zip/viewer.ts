import { FileArchive } from 'lucide-react';
import type { Viewer } from '../../app/tabs/viewer';

export const zipViewer: Viewer = {
  opens: ({ kind }) => kind === 'zip',
  load: async () => (await import('./ZipViewer')).ZipViewer,
  icon: FileArchive,
};
