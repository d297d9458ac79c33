import { Box } from 'lucide-react';
import { projectProgram } from '../../../shared/cad/programs';
import type { Viewer } from '../../app/tabs/viewer';

export const archicadViewer: Viewer = {
  opens: ({ kind, src }) => kind === 'bim' && projectProgram(src) === 'archicad',
  load: async () => (await import('./root/ArchicadEditor')).ArchicadEditor,
  icon: Box,
  followsFile: true,
  asksForFeedback: true,
};
