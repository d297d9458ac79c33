import { type RefObject, useEffect, useState } from 'react';
import { useResolvedTheme } from '../../../app/settings/dialog/useResolvedTheme';
import type { WebViewClient } from './WebViewClient';

interface Measures {
  readonly width: number;
  readonly height: number;
  readonly scale: number;
}

/** Sends the web page its size, the scale of the display and the theme. */
export function useSurface(client: WebViewClient, surface: RefObject<HTMLElement | null>): void {
  const isDark = useResolvedTheme() === 'dark';
  const [measures, setMeasures] = useState<Measures | null>(null);

  useEffect(() => {
    const element = surface.current;
    if (!element) return;
    const observer = new ResizeObserver(() => {
      const { clientWidth: width, clientHeight: height } = element;
      if (width > 0 && height > 0) setMeasures({ width, height, scale: devicePixelRatio });
    });
    // This box also changes with the scale of the display.
    observer.observe(element, { box: 'device-pixel-content-box' });
    return () => observer.disconnect();
  }, [surface]);

  useEffect(() => {
    if (measures) client.post('surface', { ...measures, isDark });
  }, [client, measures, isDark]);
}
