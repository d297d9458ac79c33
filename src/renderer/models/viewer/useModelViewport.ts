import { type RefObject, useLayoutEffect, useState } from 'react';
import { createModelViewport, type ModelViewport } from '../scene/ModelViewport';

/** A viewport that fills an element, on the colour of the page's canvas. It fails where there is no WebGL. */
export function useModelViewport(surfaceRef: RefObject<HTMLElement | null>, zoomSpeed?: number) {
  const [viewport, setViewport] = useState<ModelViewport | null>(null);
  /** The colour of the canvas, as CSS writes it. */
  const [paper, setPaper] = useState('');
  const [failed, setFailed] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a viewport keeps the speed that it began with.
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
    // Can be walked through by keyboard alone.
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
