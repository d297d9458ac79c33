import type { Stop } from '../../../../shared/lifecycle';
import type { WebViewClient } from './WebViewClient';

/**
 * Gives a web page the full screen or the pointer lock through this page, and takes it back when the web page
 * is done. `frame` also contains the field for the keys and the dialogs, because only elements inside it are
 * usable in full screen.
 */
export function followScreen({ state, post }: WebViewClient, surface: HTMLElement, frame: HTMLElement): Stop {
  const listening = new AbortController();
  const how = { signal: listening.signal };
  const unfollow = state.subscribe((now, before) => {
    // The browser refuses if the user has done something else since. The page then only fills its view, or
    // only has the pointer while it stays there.
    if (now.isFullScreen && !before.isFullScreen) frame.requestFullscreen().catch(() => {});
    if (!now.isFullScreen && document.fullscreenElement === frame) void document.exitFullscreen();
    if (now.hasPointer && !before.hasPointer) surface.requestPointerLock().catch(() => {});
    if (!now.hasPointer && document.pointerLockElement === surface) document.exitPointerLock();
  });
  document.addEventListener(
    'fullscreenchange',
    () => {
      if (!document.fullscreenElement && state.getState().isFullScreen) post('leave', 'full-screen');
    },
    how,
  );
  document.addEventListener(
    'pointerlockchange',
    () => {
      if (!document.pointerLockElement && state.getState().hasPointer) post('leave', 'pointer-lock');
    },
    how,
  );
  return () => {
    listening.abort();
    unfollow();
  };
}
