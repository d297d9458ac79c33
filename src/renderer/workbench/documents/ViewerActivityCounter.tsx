import { type KeyboardEvent, type ReactNode, useRef } from 'react';
import { FeedbackStore } from '../../app/feedback/FeedbackStore';

/** Pause in ms after which scrolling counts as another action. */
const SCROLL_PAUSE_MS = 400;

const count = () => FeedbackStore.getState().countViewerAction();

function isTyping({ target }: KeyboardEvent): boolean {
  return (
    target instanceof Element && target.closest('input, textarea, select, [contenteditable="true"]') !== null
  );
}

/** Counts the user's actions in a model viewer. Their number decides when to ask for feedback. */
export function ViewerActivityCounter({ children }: { readonly children: ReactNode }) {
  const lastWheel = useRef(Number.NEGATIVE_INFINITY);
  return (
    <div
      className="h-full"
      onPointerDownCapture={count}
      onWheelCapture={({ timeStamp }) => {
        if (timeStamp - lastWheel.current > SCROLL_PAUSE_MS) count();
        lastWheel.current = timeStamp;
      }}
      onKeyDownCapture={(event) => {
        const isModifier = ['Shift', 'Control', 'Alt', 'Meta'].includes(event.key);
        if (!event.repeat && !isModifier && !isTyping(event)) count();
      }}
    >
      {children}
    </div>
  );
}
