import { useEffect, useRef } from 'react';
import { cn } from '../../../../kit/cn';
import { Hint } from '../../../../kit/controls/Tooltip';
import { useArchicad, useArchicadSelector } from '../../editorContext';
import type { NavigatorMapId } from '../../editorTypes';
import { useArchicadUiPrefs } from '../../uiPrefs';
import { NAVIGATOR_MAPS } from './NavigatorHeader';
import { NavigatorPalette } from './NavigatorPalette';

/**
 * Collapsed Navigator for narrow windows. Its buttons open a map over the drawing until the user chooses a
 * view.
 */
export function FoldedNavigator() {
  const { store } = useArchicad();
  const isOpen = useArchicadSelector((state) => state.navigatorOpen);
  const map = useArchicadSelector((state) => state.navigatorMap);
  const width = useArchicadUiPrefs((prefs) => prefs.navigatorW);
  const box = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const over = new AbortController();
    const close = () => {
      const { activeElement } = document;
      // Fields commit their text when they lose the focus, but not when they are removed.
      if (activeElement instanceof HTMLElement && box.current?.contains(activeElement)) activeElement.blur();
      store.getState().closeNavigator();
    };
    // The Navigator may have been opened while it was shown beside the drawing.
    close();
    const unsubscribe = store.subscribe((now, before) => {
      if (now.navigatorOpen && now.activeViewId !== before.activeViewId) close();
    });
    const onPointerDown = ({ target }: PointerEvent) => {
      const isOutside = target instanceof Element && !box.current?.contains(target);
      // Menus and dialogs of the Navigator are elsewhere in the document, and don't count as outside.
      if (isOutside && target.closest('.ac-chrome')?.contains(box.current)) close();
    };
    const onKeyDown = (event: KeyboardEvent) => {
      const { key, target, defaultPrevented } = event;
      const isHere = target === document.body || (target instanceof Node && box.current?.contains(target));
      if (key !== 'Escape' || defaultPrevented || !isHere || !store.getState().navigatorOpen) return;
      event.preventDefault();
      close();
      if (target !== document.body) box.current?.querySelector<HTMLElement>('[aria-current]')?.focus();
    };
    window.addEventListener('pointerdown', onPointerDown, { capture: true, signal: over.signal });
    // Listens on the document, so that it runs after the Navigator's fields and before the drawing.
    document.addEventListener('keydown', onKeyDown, { signal: over.signal });
    return () => {
      unsubscribe();
      over.abort();
    };
  }, [store]);

  function show(navigatorMap: NavigatorMapId, byKey: boolean): void {
    const { openNavigator, closeNavigator } = store.getState();
    if (isOpen && navigatorMap === map) closeNavigator();
    else openNavigator(navigatorMap);
    if (byKey) requestAnimationFrame(() => box.current?.querySelector<HTMLElement>(ROW)?.focus());
  }

  return (
    <div ref={box} className="relative flex min-h-0 flex-1 border-(--ac-edge) border-l">
      {isOpen && (
        <div
          className="absolute inset-y-0 right-full z-30 flex max-w-[calc(100cqw-90px)] flex-col border-(--ac-edge) border-l shadow-lg"
          style={{ width }}
        >
          <NavigatorPalette onOpened={store.getState().closeNavigator} />
        </div>
      )}
      <div
        role="toolbar"
        aria-label="Navigator"
        aria-orientation="vertical"
        className="flex flex-1 flex-col items-center gap-0.5 bg-(--ac-tool-area) py-1.5"
      >
        {NAVIGATOR_MAPS.map(({ id, label, Icon }) => (
          <Hint key={id} content={label} side="left">
            <button
              type="button"
              aria-label={label}
              aria-expanded={isOpen && id === map}
              {...(id === map && { 'aria-current': true })}
              className={cn(
                'focus-inset flex h-7 w-[28px] items-center justify-center rounded-[6px] text-(--ac-icon) hover:bg-(--ac-hover)',
                isOpen && id === map && 'bg-(--ac-pressed) text-(--ac-text)',
              )}
              onClick={({ detail }) => show(id, detail === 0)}
            >
              <Icon />
            </button>
          </Hint>
        ))}
      </div>
    </div>
  );
}

const ROW = '[role=treeitem][tabindex="0"]';
