import { useState } from 'react';
import { ViewerStatePanel } from '../../app/tabs/ViewerStatePanel';
import type { ViewerProps } from '../../app/tabs/viewer';
import { ViewerFrame, ViewerToolbar } from '../../kit/toolbar';
import { PictureStage } from './PictureStage';
import { useImageSource } from './useImageSource';

export function ImageViewer({ tab }: ViewerProps) {
  const { url, error } = useImageSource(tab.src);
  const [isBroken, setBroken] = useState(false);
  if (url && !isBroken) return <PictureStage url={url} tab={tab} onBroken={() => setBroken(true)} />;
  const failure = isBroken ? 'Failed to read image' : error;
  return (
    <ViewerFrame>
      <ViewerToolbar>
        <span className="truncate px-1.5">{tab.title}</span>
      </ViewerToolbar>
      <ViewerStatePanel loading={!failure} error={failure} />
    </ViewerFrame>
  );
}
