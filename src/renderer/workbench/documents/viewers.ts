import { type ComponentType, lazy } from 'react';
import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import type { Viewer, ViewerProps } from '../../app/tabs/viewer';
import { subagentViewer } from '../../chat/view/subagent/viewer';
import { archicadViewer } from '../../editors/archicad/viewer';
import { revitViewer } from '../../editors/revit/viewer';
import { rhinoViewer } from '../../editors/rhino/viewer';
import { bimMockViewer } from '../../viewers/bim/viewer';
import { browserViewer } from '../../viewers/browser/viewer';
import { docxViewer } from '../../viewers/docx/viewer';
import { imageViewer } from '../../viewers/image/viewer';
import { modelViewer } from '../../viewers/model/viewer';
import { pdfViewer } from '../../viewers/pdf/viewer';
import { csvViewer, sheetViewer } from '../../viewers/table/viewers';
import { fallbackViewer, markdownViewer, textViewer } from '../../viewers/text/viewers';
import { zipViewer } from '../../viewers/zip/viewer';

/** The first viewer that accepts a tab shows it. */
const VIEWERS: readonly Viewer[] = [
  archicadViewer,
  bimMockViewer,
  browserViewer,
  csvViewer,
  docxViewer,
  imageViewer,
  markdownViewer,
  modelViewer,
  pdfViewer,
  revitViewer,
  rhinoViewer,
  sheetViewer,
  subagentViewer,
  textViewer,
  zipViewer,
];

export interface LoadingViewer extends Viewer {
  /** Suspends until its module has loaded. */
  readonly Component: ComponentType<ViewerProps>;
}

const withComponent = (viewer: Viewer): LoadingViewer => ({
  ...viewer,
  Component: lazy(async () => ({ default: await viewer.load() })),
});

const LOADING_VIEWERS = VIEWERS.map(withComponent);
const FALLBACK = withComponent(fallbackViewer);

export function viewerForTab(tab: DocumentTab): LoadingViewer {
  return LOADING_VIEWERS.find(({ opens }) => opens(tab)) ?? FALLBACK;
}
