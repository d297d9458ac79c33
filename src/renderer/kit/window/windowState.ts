import { useEffect, useState } from 'react';

type Ask = () => Promise<boolean>;
type Follow = (listener: (value: boolean) => void) => () => void;

function useWindowFlag(ask: Ask | undefined, follow: Follow | undefined): boolean {
  const [value, setValue] = useState(false);
  useEffect(() => {
    if (!ask || !follow) return;
    let isOutdated = false;
    const stop = follow((now) => {
      isOutdated = true;
      setValue(now === true);
    });
    // A change that arrived during the request is newer than its response.
    ask().then(
      (now) => !isOutdated && setValue(now === true),
      () => undefined,
    );
    return () => {
      isOutdated = true;
      stop();
    };
  }, [ask, follow]);
  return value;
}

export function useFullScreen(): boolean {
  return useWindowFlag(dolva.window?.isFullScreen, dolva.window?.onFullScreenChanged);
}

export function useMaximized(): boolean {
  return useWindowFlag(dolva.window?.isMaximized, dolva.window?.onMaximizedChanged);
}

export function useWindowFilled(): boolean {
  const fullScreen = useFullScreen();
  const maximized = useMaximized();
  return fullScreen || maximized;
}
