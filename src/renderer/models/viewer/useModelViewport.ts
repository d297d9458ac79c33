import { type RefObject, useLayoutEffect, useState } from 'react';
import { createModelViewport, type ModelViewport } from '../scene/ModelViewport';

/**
 * Creates a viewport that fills an element and has the background colour of the theme. `failed` is true if
 * WebGL is not available.
 */
export function useModelViewport(surfaceRef: RefObject<HTMLElement | null>, zoomSpeed?: number) {
  const [viewport, setViewport] = useState<ModelViewport | null>(null);
  /** CSS colour of the canvas in the current theme. */
  const [paper, setPaper] = useState('');
  const [failed, setFailed] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `zoomSpeed` only sets the initial speed.
  useLayoutEffect(() => {
    const surface = surfaceRef.current;
    if (!surface) return;
    let made: ModelViewport;
    try {
      made = createModelViewport(surface);
    } catch {
      setFailed(true);
      return;
    }
    // Makes the view accessible by keyboard.
    Object.assign(made.canvas, { tabIndex: 0, role: 'application', ariaLabel: '3D view' });
    if (zoomSpeed !== undefined) made.controls.zoomSpeed = zoomSpeed;
    const followTheme = () => {
      const canvas = getComputedStyle(surface).getPropertyValue('--canvas').trim();
      if (canvas) made.setBackground(canvas);
      setPaper(canvas);
    };
    followTheme();
    const theme = new MutationObserver(followTheme);
    theme.observe(document.documentElement, { attributeFilter: ['class', 'data-theme'] });
    setViewport(made);
    return () => {
      theme.disconnect();
      made.dispose();
      setViewport(null);
    };
  }, [surfaceRef]);

  return { viewport, failed, paper };
}
