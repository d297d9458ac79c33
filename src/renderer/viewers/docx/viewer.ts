import { FileText } from 'lucide-react';
import type { Viewer } from '../../app/tabs/viewer';

export const docxViewer: Viewer = {
  opens: ({ kind }) => kind === 'docx',
  load: async () => (await import('./DocxViewer')).DocxViewer,
  icon: FileText,
};
