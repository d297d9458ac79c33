import { type ComponentType, lazy, type ReactNode } from 'react';
import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import type { TabKind } from '../../app/tabs/tabKinds';
import { isHostProjectFile, isRhinoFile } from '../../app/tabs/vendorBim';
import { SubagentPanel } from '../../chat/view/subagent/SubagentPanel';
import { UnsupportedFileCard } from './UnsupportedFileCard';

export interface ViewerProps {
  readonly tab: DocumentTab;
}

type Viewer = ComponentType<ViewerProps>;

const ModelViewer = lazy(async () => ({
  default: (await import('../../models/viewer/ModelViewer')).ModelViewer,
}));

/**
 * A viewer's module, and the library behind it, load with the first tab that needs them. Kinds that are not
 * listed show a card with what is known of the file.
 */
const VIEWERS: Partial<Record<TabKind, Viewer>> = {
  bim: lazy(async () => ({ default: (await import('../../models/bim/BimMockViewer')).BimMockViewer })),
  csv: lazy(async () => ({ default: (await import('../table/CsvViewer')).CsvViewer })),
  docx: lazy(async () => ({ default: (await import('../docx/DocxViewer')).DocxViewer })),
  file: lazy(async () => ({ default: (await import('../text/TextFileViewer')).FileFallbackViewer })),
  ifc: ModelViewer,
  image: lazy(async () => ({ default: (await import('../image/ImageViewer')).ImageViewer })),
  markdown: lazy(async () => ({ default: (await import('../text/MarkdownViewer')).MarkdownViewer })),
  model: ModelViewer,
  pdf: lazy(async () => ({ default: (await import('../pdf/PdfViewer')).PdfViewer })),
  text: lazy(async () => ({ default: (await import('../text/TextFileViewer')).TextFileViewer })),
  url: lazy(async () => ({ default: (await import('../browser/BrowserViewer')).BrowserViewer })),
  xlsx: lazy(async () => ({ default: (await import('../table/SheetViewer')).SheetViewer })),
  zip: lazy(async () => ({ default: (await import('../zip/ZipViewer')).ZipViewer })),
};

export function viewerForTab(tab: DocumentTab): ReactNode {
  if (tab.kind === 'subagent') return <SubagentTab {...tab.data} />;
  const hasOwnEditor = isHostProjectFile(tab.src) || isRhinoFile(tab.src);
  const Viewer = (!hasOwnEditor && VIEWERS[tab.kind]) || UnsupportedFileCard;
  return <Viewer tab={tab} />;
}

function SubagentTab({ chatId, runId, subagentId }: Readonly<Record<string, unknown>>) {
  if (typeof chatId !== 'string' || typeof runId !== 'string' || typeof subagentId !== 'string') {
    return <p className="flex h-full items-center justify-center text-ink-3">Agent not found</p>;
  }
  return <SubagentPanel chatId={chatId} runId={runId} subagentId={subagentId} />;
}
