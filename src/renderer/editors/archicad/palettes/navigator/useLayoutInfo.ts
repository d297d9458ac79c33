import { useEffect, useState } from 'react';
import { filledOr, recordsInPlace } from '../../../../../shared/read';
import { readArchicad } from '../../archicadReads';
import { useArchicad } from '../../editorContext';
import type { NavigatorItem, NavigatorMapId } from '../../editorTypes';
import { isLocalNode } from './navigatorItems';

export interface LayoutInfo {
  /** Name of the master layout. */
  readonly master: string | null;
  /** A text such as "420 / 297", in mm. */
  readonly size: string | null;
}

const UNKNOWN: LayoutInfo = { master: null, size: null };

export function isLayoutBookEntry({ type }: NavigatorItem, map: NavigatorMapId): boolean {
  return map === 'LayoutBook' && (type === 'LayoutItem' || type === 'MasterLayoutItem');
}

/** Reads the master and the size of the selected layout. */
export function useLayoutInfo(item: NavigatorItem | null, map: NavigatorMapId): LayoutInfo {
  const { src } = useArchicad();
  const layoutId = item && isLayoutBookEntry(item, map) && !isLocalNode(item) ? item.id : null;
  const [found, setFound] = useState<{ readonly of: string; readonly info: LayoutInfo } | null>(null);
  useEffect(() => {
    if (layoutId === null) return;
    let isCurrent = true;
    const layoutDatabaseIds = [{ navigatorItemId: { guid: layoutId } }];
    void readArchicad(src, 'GetLayoutSettings', { layoutDatabaseIds }).then((answer) => {
      const settings = recordsInPlace(answer?.layoutSettings)[0];
      if (!isCurrent || !settings) return;
      const { masterLayoutName, horizontalSize: width, verticalSize: height } = settings;
      const isSized = typeof width === 'number' && typeof height === 'number';
      const info = {
        master: filledOr(masterLayoutName, null),
        size: isSized ? `${Math.round(width)} / ${Math.round(height)}` : null,
      };
      setFound({ of: layoutId, info });
    });
    return () => {
      isCurrent = false;
    };
  }, [src, layoutId]);
  return found?.of === layoutId ? found.info : UNKNOWN;
}
