import { FileText } from 'lucide-react';
import type { Viewer } from '../../app/tabs/viewer';

export const textViewer: Viewer = {
  opens: ({ kind }) => kind === 'text',
  load: async () => (await import('./TextFileViewer')).TextFileViewer,
  icon: FileText,
  followsFile: true,
};

export const markdownViewer: Viewer = {
  opens: ({ kind }) => kind === 'markdown',
  load: async () => (await import('./MarkdownViewer')).MarkdownViewer,
  icon: FileText,
  followsFile: true,
};

/** Shows what is known about a file that no other viewer opens. */
export const fallbackViewer: Viewer = {
  opens: () => true,
  load: async () => (await import('./TextFileViewer')).FileFallbackViewer,
  icon: FileText,
  followsFile: true,
};
