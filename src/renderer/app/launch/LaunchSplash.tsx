import { DolvaMark } from '../../kit/logo/logo';

export function LaunchSplash() {
  return (
    <div className="flex h-full items-center justify-center bg-canvas [app-region:drag]">
      <DolvaMark size={44} draw />
    </div>
  );
}
