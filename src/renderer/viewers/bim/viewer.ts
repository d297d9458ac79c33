import { Box } from 'lucide-react';
import { followsProgram } from '../../../shared/cad/programs';
import type { Viewer } from '../../app/tabs/viewer';

export const bimMockViewer: Viewer = {
  opens: ({ kind, src }) => kind === 'bim' && !followsProgram(src),
  load: async () => (await import('./BimMockViewer')).BimMockViewer,
  icon: Box,
  asksForFeedback: true,
};
