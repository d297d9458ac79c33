import { Box } from 'lucide-react';
import { isHostProjectFile } from '../../app/tabs/vendorBim';
import type { Viewer } from '../../app/tabs/viewer';

export const bimMockViewer: Viewer = {
  opens: ({ kind, src }) => kind === 'bim' && !isHostProjectFile(src),
  load: async () => (await import('./BimMockViewer')).BimMockViewer,
  icon: Box,
  asksForFeedback: true,
};
