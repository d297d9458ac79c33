import { useEffect, useLayoutEffect, useState } from 'react';
import { useViewerContext } from '../../app/tabs/viewer';
import type { ModelViewport } from '../scene/ModelViewport';
import { KeptModels } from '../viewer/KeptModels';
import { HostModel } from './HostModel';

/** Models of hidden tabs. They receive no patches, which their editors notice when the tab is shown again. */
const kept = new KeptModels<HostModel>();

export interface HostModelOptions {
  readonly src: string;
  readonly app: string;
  readonly enabled: boolean;
  readonly refreshToken: number;
}

/** Returns the model of a document, or null until loading is enabled and the viewport exists. */
export function useHostModel(
  viewport: ModelViewport | null,
  { src, app, enabled, refreshToken }: HostModelOptions,
): HostModel | null {
  const tab = useViewerContext()?.id;
  const [model, setModel] = useState<HostModel | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new `refreshToken` is handled below.
  useLayoutEffect(() => {
    if (!viewport) return;
    let current = tab === undefined ? null : kept.take(tab);
    if (current && (!enabled || current.src !== src || current.app !== app)) {
      current.dispose();
      current = null;
    }
    if (!enabled) return;
    const used = current ?? new HostModel(src, app, refreshToken);
    setModel(used);
    return () => {
      setModel(null);
      if (tab !== undefined && (used.shown || used.isLoading)) kept.keep(tab, used);
      else used.dispose();
    };
  }, [viewport, tab, src, app, enabled]);

  useEffect(() => {
    if (!model || refreshToken === 0 || refreshToken === model.refreshToken) return;
    model.refreshToken = refreshToken;
    void model.refresh();
  }, [model, refreshToken]);
  return model;
}
