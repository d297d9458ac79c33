import { Table } from 'lucide-react';
import type { Viewer } from '../../app/tabs/viewer';

export const sheetViewer: Viewer = {
  opens: ({ kind }) => kind === 'xlsx',
  load: async () => (await import('./SheetViewer')).SheetViewer,
  icon: Table,
};

export const csvViewer: Viewer = {
  opens: ({ kind }) => kind === 'csv',
  load: async () => (await import('./CsvViewer')).CsvViewer,
  icon: Table,
};
