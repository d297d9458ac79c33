import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useSonner } from 'sonner';
import { useStore } from 'zustand';
import { FeedbackStore } from '../app/feedback/FeedbackStore';
import { FolderStore } from '../app/folders/FolderStore';
import { LayoutStore } from '../app/layout/LayoutStore';
import { usePaneWidth } from '../app/layout/usePaneWidth';
import { UiSettingsStore } from '../app/settings/UiSettingsStore';
import { EditorTabsStore } from '../app/tabs/EditorTabsStore';
import { AppToaster, type AppToasterProps } from '../kit/Toaster';

const MARGIN = 16;

/**
 * Toasts stand in a free corner of the drawing that is shown, else at the bottom right beside an open chat: they
 * must lie neither on bars and palettes nor on what the person writes or approves.
 */
export function PageToasts() {
  const theme = useStore(UiSettingsStore, (state) => state.theme);
  const inWorkbench = useStore(FolderStore, (state) => state.phase === 'workbench');
  const isChatOpen = useStore(LayoutStore, ({ rightOpen }) => rightOpen);
  const chatWidth = usePaneWidth('right');
  const corner = useDrawingCorner();
  useNotedFailures();
  const offset = { bottom: MARGIN, right: MARGIN + (inWorkbench && isChatOpen ? chatWidth : 0) };
  return <AppToaster theme={theme} offset={offset} {...corner} />;
}

type Corner = Pick<AppToasterProps, 'position' | 'offset' | 'width'>;

const USUAL_WIDTH = 356;
const DRAWING = '[data-pane=document] [role=tabpanel]:not([inert]) [data-drawing]';
/** Bars and notes lie along both edges of a drawing. */
const [EDGE, SIDE] = [48, 12];

/** Measured while there is something to show. */
function useDrawingCorner(): Corner {
  const { toasts } = useSonner();
  const isShowing = toasts.length > 0;
  const tabs = useStore(EditorTabsStore);
  const [corner, setCorner] = useState<Corner>({});
  // biome-ignore lint/correctness/useExhaustiveDependencies: another document has another drawing, or none.
  useLayoutEffect(() => {
    if (!isShowing) return;
    const drawing = document.querySelector(DRAWING);
    const measure = () => setCorner(drawing ? freeCorner(drawing) : {});
    measure();
    if (!drawing) return;
    const sizes = new ResizeObserver(measure);
    // Its size changes with that of all around it.
    for (const element of [drawing, document.body]) sizes.observe(element);
    return () => sizes.disconnect();
  }, [isShowing, toasts.length, tabs]);
  return corner;
}

/** At the bottom right, unless somebody may want to write there. */
function freeCorner(drawing: Element): Corner {
  const { top, right, bottom, width, height } = drawing.getBoundingClientRect();
  const note = drawing.querySelector('[data-note-field]')?.getBoundingClientRect();
  const isTaken = note !== undefined && note.bottom > top + height / 2;
  const aside = window.innerWidth - right + SIDE;
  return {
    width: Math.min(USUAL_WIDTH, width - 2 * SIDE),
    ...(isTaken
      ? { position: 'top-right', offset: { top: top + EDGE, right: aside } }
      : { position: 'bottom-right', offset: { bottom: window.innerHeight - bottom + EDGE, right: aside } }),
  };
}

function useNotedFailures(): void {
  const { toasts } = useSonner();
  const last = useRef<string | number | undefined>(undefined);
  const failure = toasts.find(({ type }) => type === 'error')?.id;
  useEffect(() => {
    if (failure !== undefined && failure !== last.current) FeedbackStore.getState().noteFailure();
    last.current = failure;
  }, [failure]);
}
