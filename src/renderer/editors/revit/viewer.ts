import { Box } from 'lucide-react';
import { projectProgram } from '../../../shared/cad/programs';
import type { Viewer } from '../../app/tabs/viewer';

export const revitViewer: Viewer = {
  opens: ({ kind, src }) => kind === 'bim' && projectProgram(src) === 'revit',
  load: async () => (await import('./root/RevitViewer')).RevitViewer,
  icon: Box,
  followsFile: true,
  asksForFeedback: true,
};
