import { DolvaLogo } from '../kit/logo/logo';
import { WindowControls } from '../kit/window/WindowControls';

export function TitleBar() {
  return (
    <div
      data-launch-mark="titlebar"
      className="flex h-9 shrink-0 items-center justify-between pl-3 [app-region:drag]"
    >
      <DolvaLogo markSize={16} wordClassName="text-base" />
      <div className="h-full [app-region:no-drag]">
        <WindowControls />
      </div>
    </div>
  );
}
