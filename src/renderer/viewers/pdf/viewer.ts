import { FileText } from 'lucide-react';
import type { Viewer } from '../../app/tabs/viewer';

export const pdfViewer: Viewer = {
  opens: ({ kind }) => kind === 'pdf',
  load: async () => (await import('./PdfViewer')).PdfViewer,
  icon: FileText,
};
