import { type Ref, useCallback, useEffect, useImperativeHandle, useRef } from 'react';
import { useStore } from 'zustand';
import { cn } from '../../../kit/cn';
import { drawPictures } from './drawPictures';
import { followKeyboard } from './followKeyboard';
import { followPointer } from './followPointer';
import { followScreen } from './followScreen';
import { PageDialogCard } from './PageDialogCard';
import { PickedField } from './PickedField';
import { useSurface } from './useSurface';
import { ViewMenu } from './ViewMenu';
import type { WebViewClient } from './WebViewClient';

export interface WebViewProps {
  readonly client: WebViewClient;
  readonly isShown: boolean;
  readonly label: string;
  /** Read out by screen readers after the label. */
  readonly description?: string;
  readonly className?: string;
  /** Receives the field that passes the keys on to the web page. */
  readonly keysRef?: Ref<HTMLTextAreaElement>;
}

/** Shows the image of a web page that runs in the second browser, and sends it the user's input. */
export function WebView({ client, isShown, label, description, className, keysRef }: WebViewProps) {
  const frame = useRef<HTMLDivElement>(null);
  const surface = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLCanvasElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const cursor = useStore(client.state, (state) => state.cursor);
  const tooltip = useStore(client.state, (state) => state.tooltip);
  const caret = useStore(client.state, (state) => state.caret);
  const focus = useCallback(() => field.current?.focus({ preventScroll: true }), []);
  useImperativeHandle(keysRef, () => field.current as HTMLTextAreaElement, []);
  useSurface(client, surface);

  useEffect(() => {
    if (!frame.current || !surface.current || !canvas.current || !field.current) return;
    const stops = [
      drawPictures(client, canvas.current),
      followPointer(client, surface.current, focus),
      followKeyboard(client, field.current),
      followScreen(client, surface.current, frame.current),
      client.onKeyboard.on(focus),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [client, focus]);

  useEffect(() => {
    const postVisibility = () => client.post('shown', isShown && document.visibilityState === 'visible');
    postVisibility();
    document.addEventListener('visibilitychange', postVisibility);
    return () => document.removeEventListener('visibilitychange', postVisibility);
  }, [client, isShown]);

  return (
    <div ref={frame} className={cn('relative min-h-0 flex-1 overflow-hidden bg-surface', className)}>
      <div
        ref={surface}
        title={tooltip || undefined}
        className="absolute inset-0 overflow-hidden bg-surface"
        style={{ cursor }}
      >
        <canvas ref={canvas} className="pointer-events-none block max-w-none" />
      </div>
      {/* An input method shows its suggestions beside the field it writes to. */}
      <textarea
        ref={field}
        aria-label={label}
        aria-description={description}
        autoCapitalize="off"
        autoComplete="off"
        spellCheck={false}
        className="pointer-events-none absolute h-5 w-px resize-none overflow-hidden opacity-0"
        style={{ left: caret?.x ?? 0, top: caret?.y ?? 0, height: caret?.height }}
      />
      <ViewMenu client={client} onClose={focus} />
      <PickedField client={client} onClose={focus} />
      <PageDialogCard client={client} onClose={focus} />
    </div>
  );
}
