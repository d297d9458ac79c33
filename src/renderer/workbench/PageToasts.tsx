import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { toast, useSonner } from 'sonner';
import { useStore } from 'zustand';
import { FeedbackStore } from '../app/feedback/FeedbackStore';
import { UiSettingsStore } from '../app/settings/UiSettingsStore';
import { EditorTabsStore } from '../app/tabs/EditorTabsStore';
import { AppToaster, type AppToasterProps } from '../kit/notices/Toaster';

/**
 * Shows the toasts in a free corner of the visible drawing, or else of the documents or the page, where they
 * cover neither toolbars and palettes nor anything that the user edits or approves.
 */
export function PageToasts() {
  const theme = useStore(UiSettingsStore, (state) => state.theme);
  const corner = useFreeCorner();
  useNotedFailures();
  useUniqueToasts();
  useReadingTime();
  return <AppToaster theme={theme} {...corner} />;
}

type Corner = Pick<AppToasterProps, 'position' | 'offset' | 'width'>;

/** Usual size of a toast in pixels. Long text makes it higher. */
const USUAL = { width: 356, height: 110 } as const;
const TOASTER = '[data-sonner-toaster]';
const DOCUMENTS = '[data-pane=document]';
const DRAWING = `${DOCUMENTS} [role=tabpanel]:not([inert]) [data-drawing]`;
/** Distance in pixels from the top and bottom edges, where toolbars and notes are, and from the sides. */
const EDGE = 48;
const SIDE = 12;
const MARGIN = 16;

const CORNERS = ['bottom-right', 'top-right', 'bottom-left', 'top-left'] as const;
/** Elements that may be in use and that a toast must not cover. */
const IN_USE =
  'button, input, select, textarea, [role=textbox], [role=dialog], dialog[open], [data-note-field]';

/** Returns the corner for the toasts. It is only measured while a toast is shown. */
function useFreeCorner(): Corner {
  const { toasts } = useSonner();
  const isShowing = toasts.length > 0;
  const tabs = useStore(EditorTabsStore);
  const [corner, setCorner] = useState<Corner>({});
  // biome-ignore lint/correctness/useExhaustiveDependencies: another document has another drawing, or none.
  useLayoutEffect(() => {
    if (!isShowing) return;
    const sizes = new ResizeObserver(measure);
    // The drawing may appear after the toast.
    const pieces = new MutationObserver(() => document.querySelector(DRAWING) && measure());
    const documents = document.querySelector(DOCUMENTS);
    function measure(): void {
      const drawing = document.querySelector(DRAWING);
      if (drawing) {
        pieces.disconnect();
        sizes.observe(drawing);
      }
      const [area, edge] = drawing ? [drawing, EDGE] : [documents ?? document.body, MARGIN];
      setCorner(({ position }) => freeCorner(area, edge, position));
    }
    // A toast that has the focus stays where it is.
    const onFocus = ({ target }: FocusEvent) =>
      target instanceof Element && !target.closest(TOASTER) && measure();
    if (documents) pieces.observe(documents, { childList: true, subtree: true });
    // The drawing resizes with the elements around it.
    for (const element of [documents, document.body]) if (element) sizes.observe(element);
    document.addEventListener('focusin', onFocus);
    measure();
    return () => {
      document.removeEventListener('focusin', onFocus);
      sizes.disconnect();
      pieces.disconnect();
    };
  }, [isShowing, toasts.length, tabs]);
  return corner;
}

/**
 * Returns the corner where a toast covers the least of what may be in use. If several are equally good, the
 * toasts keep theirs, since moving them renders them again.
 */
function freeCorner(area: Element, edge: number, last: Corner['position']): Corner {
  const { top, left, right, bottom, width } = area.getBoundingClientRect();
  const size = { ...USUAL, width: Math.min(USUAL.width, width - 2 * SIDE) };
  const inUse = [...document.querySelectorAll(IN_USE)]
    .filter((element) => !element.closest(TOASTER) && element.checkVisibility())
    .map((element) => element.getBoundingClientRect());
  const covered = CORNERS.map((position) => {
    const x = position.endsWith('right') ? right - SIDE - size.width : left + SIDE;
    const y = position.startsWith('bottom') ? bottom - edge - size.height : top + EDGE;
    return inUse.reduce((sum, other) => {
      const across = Math.min(x + size.width, other.right) - Math.max(x, other.left);
      const down = Math.min(y + size.height, other.bottom) - Math.max(y, other.top);
      return across > 0 && down > 0 ? sum + across * down : sum;
    }, 0);
  });
  const free = CORNERS.filter((_, at) => covered[at] === Math.min(...covered));
  const position = free.find((corner) => corner === last) ?? free[0] ?? 'bottom-right';
  return {
    position,
    width: size.width,
    offset: {
      ...(position.startsWith('bottom')
        ? { bottom: window.innerHeight - bottom + edge }
        : { top: top + EDGE }),
      ...(position.endsWith('right') ? { right: window.innerWidth - right + SIDE } : { left: left + SIDE }),
    },
  };
}

/**
 * Keeps only the latest of several toasts with the same message. Toasts with a button stay, because each
 * button repeats another action.
 */
function useUniqueToasts(): void {
  const { toasts } = useSonner();
  useEffect(() => {
    const shown = new Set<string>();
    for (const { id, type, title, action } of toasts) {
      if (typeof title !== 'string' || action) continue;
      const text = `${type}: ${title}`;
      if (shown.has(text)) toast.dismiss(id);
      shown.add(text);
    }
  }, [toasts]);
}

/** Reading time in ms for each character, and the minimum time for which a toast is shown. */
const CHARACTER_MS = 70;
const SHORTEST_MS = 4000;

/** Shows each toast long enough to read its text, unless its caller has set a duration. */
function useReadingTime(): void {
  const { toasts } = useSonner();
  const given = useRef(new Map<string | number, number>());
  useEffect(() => {
    for (const { id, type = 'default', title, description, duration } of toasts) {
      // An update may bring a longer text, and keeps the duration of the text before.
      if (type === 'loading' || (duration !== undefined && duration !== given.current.get(id))) continue;
      const length = [title, description].filter((text) => typeof text === 'string').join(' ').length;
      const needed = Math.max(SHORTEST_MS, length * CHARACTER_MS);
      if (needed === duration) continue;
      given.current.set(id, needed);
      const update =
        type === 'default' || type === 'normal' || type === 'action' ? toast.message : toast[type];
      update(title, { id, duration: needed });
    }
  }, [toasts]);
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
