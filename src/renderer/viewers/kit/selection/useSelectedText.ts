import { type RefObject, useCallback, useEffect, useEffectEvent, useRef, useState } from 'react';
import { Owner } from '../../../../shared/lifecycle';
import { shortcutKey } from '../../../../shared/shortcutKey';
import { hasMod } from '../../../kit/commands/command';

export interface ReadSelection {
  /** Reads the selected text where the browser's own plain text would lose line breaks or pages. */
  readonly readText?: (range: Range) => string | Promise<string>;
  /** Describes where the selection is in the document. */
  readonly locate?: (range: Range, text: string) => string | null;
}

export interface SelectedText {
  readonly text: string;
  readonly locator: string | null;
  /** Position of the end of the selection in the window. */
  readonly x: number;
  readonly y: number;
}

interface Point {
  readonly x: number;
  readonly y: number;
}

/**
 * Returns the text selected inside an element once the user has released the mouse button, or null if there
 * is none.
 */
export function useSelectedText(
  containerRef: RefObject<HTMLElement | null>,
  enabled: boolean,
  { readText, locate }: ReadSelection,
) {
  const [selected, setSelected] = useState<SelectedText | null>(null);
  /** Changes when a text that is still being read must not be shown any more. */
  const reading = useRef(0);
  const hide = useCallback(() => {
    reading.current += 1;
    setSelected(null);
  }, []);

  const evaluate = useEffectEvent((anchor: Point | null) => {
    const selection = document.getSelection();
    const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
    const container = containerRef.current;
    if (!selection || !range || range.collapsed || !container?.contains(range.commonAncestorContainer)) {
      hide();
      return;
    }
    const { x, y } = anchor ?? endInView(range, container);
    const show = (read: string) => {
      const text = cleaned(read);
      if (text === '') hide();
      else setSelected({ text, locator: locate?.(range, text) ?? null, x, y });
    };
    const read = readText ? readText(range) : selection.toString();
    if (typeof read === 'string') {
      show(read);
      return;
    }
    hide();
    const current = reading.current;
    // Reading fails when the document is closed, which is harmless.
    read.then((text) => reading.current === current && show(text)).catch(() => {});
  });

  useEffect(() => {
    const container = containerRef.current;
    if (!enabled || !container) return;
    const listeners = new Owner('selection to chat');
    const listen = <Type extends keyof GlobalEventHandlersEventMap>(
      target: Document | Window | HTMLElement,
      type: Type,
      listener: (event: GlobalEventHandlersEventMap[Type]) => void,
      options: AddEventListenerOptions = {},
    ) => {
      target.addEventListener(type, listener as EventListener, options);
      listeners.own(() => target.removeEventListener(type, listener as EventListener, options));
    };

    let selecting = false;
    listen(container, 'mousedown', ({ button }) => {
      if (button !== 0) return;
      selecting = true;
      hide();
    });
    listen(window, 'mouseup', ({ clientX, clientY }) => {
      if (!selecting) return;
      selecting = false;
      // The browser updates the selection after this event.
      setTimeout(() => evaluate({ x: clientX, y: clientY }));
    });
    listen(document, 'keyup', (event) => {
      const isSelectAll = hasMod(event) && shortcutKey(event).toLowerCase() === 'a';
      if (event.shiftKey || isSelectAll) evaluate(null);
    });
    listen(document, 'keydown', ({ key }) => {
      if (key === 'Escape') hide();
    });
    listen(document, 'selectionchange', () => {
      if (document.getSelection()?.isCollapsed !== false) hide();
    });
    const onMove = ({ target }: Event) => {
      if (target === document || (target instanceof Node && container.contains(target))) hide();
    };
    listen(document, 'scroll', onMove, { capture: true, passive: true });
    listen(document, 'wheel', onMove, { capture: true, passive: true });
    listen(window, 'resize', () => hide());
    return listeners.end;
  }, [containerRef, enabled, hide]);

  return { selected, hide };
}

function cleaned(text: string): string {
  return text
    .replaceAll('\u00a0', ' ')
    .replace(/[ \t]+(?=\n)/g, '')
    .trim();
}

/** Returns the end of the range, moved to the edge of the container if it is out of view. */
function endInView(range: Range, container: HTMLElement): Point {
  const end = range.cloneRange();
  end.collapse(false);
  const { right, bottom } = end.getClientRects()[0] ?? range.getBoundingClientRect();
  const view = container.getBoundingClientRect();
  return {
    x: Math.min(view.right, Math.max(view.left, right)),
    y: Math.min(view.bottom, Math.max(view.top, bottom)),
  };
}
