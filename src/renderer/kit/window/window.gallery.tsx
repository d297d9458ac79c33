import { Maximize, Minus, Plus, RotateCw } from 'lucide-react';
import { toast } from 'sonner';
import { GlassButton } from '../controls/GlassButton';
import {
  ToolbarIconButton,
  ToolbarSeparator,
  ToolbarSpacer,
  ViewerFrame,
  ViewerToolbar,
} from '../controls/toolbar';
import { Row } from '../gallery/Row';
import { WindowControls } from './WindowControls';

export default {
  'Viewer toolbar': () => (
    <ViewerFrame className="h-40 w-[640px] rounded-lg bg-surface">
      <ViewerToolbar>
        <ToolbarIconButton title="Zoom out">
          <Minus />
        </ToolbarIconButton>
        <span className="w-12 text-center tabular-nums">100 %</span>
        <ToolbarIconButton title="Zoom in">
          <Plus />
        </ToolbarIconButton>
        <ToolbarSeparator />
        <ToolbarIconButton title="Fit to view" active>
          <Maximize />
        </ToolbarIconButton>
        <ToolbarIconButton title="Reload" disabled>
          <RotateCw />
        </ToolbarIconButton>
        <ToolbarSpacer />
        <span className="pr-2 tabular-nums">12 of 48</span>
      </ViewerToolbar>
    </ViewerFrame>
  ),
  'Window controls': () => (
    <div className="flex h-titlebar w-[640px] justify-end border-line border-b">
      <WindowControls />
    </div>
  ),
  Toasts: () => (
    <Row>
      <GlassButton size="sm" onClick={() => toast.success('Saved to the project folder.')}>
        Success
      </GlassButton>
      <GlassButton size="sm" onClick={() => toast.error('Could not open “Ground floor.pln”.')}>
        Error
      </GlassButton>
      <GlassButton size="sm" onClick={() => toast.warning('Shapely is missing.')}>
        Warning
      </GlassButton>
      <GlassButton size="sm" onClick={() => toast('That text is already in the next message.')}>
        Message
      </GlassButton>
      <GlassButton size="sm" onClick={() => toast.loading('Preparing the model …')}>
        Loading
      </GlassButton>
    </Row>
  ),
};
