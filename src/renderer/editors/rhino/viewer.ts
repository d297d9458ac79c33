import { Box } from 'lucide-react';
import { projectProgram } from '../../../shared/cad/programs';
import type { Viewer } from '../../app/tabs/viewer';

export const rhinoViewer: Viewer = {
  opens: ({ kind, src }) => (kind === 'ifc' || kind === 'model') && projectProgram(src) === 'rhino',
  load: async () => (await import('./root/RhinoViewer')).RhinoViewer,
  icon: Box,
  followsFile: true,
  asksForFeedback: true,
};
