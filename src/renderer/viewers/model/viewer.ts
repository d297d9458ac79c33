import { Box } from 'lucide-react';
import { isRhinoFile } from '../../app/tabs/vendorBim';
import type { Viewer } from '../../app/tabs/viewer';

export const modelViewer: Viewer = {
  opens: ({ kind, src }) => (kind === 'ifc' || kind === 'model') && !isRhinoFile(src),
  load: async () => (await import('./ModelViewer')).ModelViewer,
  icon: Box,
  asksForFeedback: true,
};
