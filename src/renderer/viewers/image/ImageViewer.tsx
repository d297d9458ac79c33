import { useState } from 'react';
import { ViewerStatePanel } from '../../app/tabs/ViewerStatePanel';
import type { ViewerProps } from '../../app/tabs/viewer';
import { ViewerFrame, ViewerToolbar } from '../../kit/controls/toolbar';
import { PictureStage } from './PictureStage';
import { useImageSource } from './useImageSource';

export function ImageViewer({ tab }: ViewerProps) {
  const [isReduced, setReduced] = useState(false);
  const [isBroken, setBroken] = useState(false);
  const { url, error } = useImageSource(tab.src, isReduced);
  if (url && !isBroken) {
    const onBroken = () => (isReduced ? setBroken(true) : setReduced(true));
    return <PictureStage url={url} tab={tab} isReduced={isReduced} onBroken={onBroken} />;
  }
  const failure = isBroken || (isReduced && error) ? 'Failed to read image' : error;
  return (
    <ViewerFrame>
      <ViewerToolbar>
        <span className="truncate px-1.5">{tab.title}</span>
      </ViewerToolbar>
      <ViewerStatePanel loading={!failure} error={failure} />
    </ViewerFrame>
  );
}
