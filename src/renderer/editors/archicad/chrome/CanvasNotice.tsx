import { Check } from 'lucide-react';
import { useEffect } from 'react';
import { useArchicad, useArchicadSelector } from '../editorContext';

const NOTICE_MS = 6000;
const NOTICE_DONE_MS = 2000;

/** Message over the plan about the last action. */
export function CanvasNotice() {
  const { store } = useArchicad();
  const notice = useArchicadSelector((state) => state.canvasNotice);
  const isDone = notice?.text.endsWith(' has been Done') === true;
  useEffect(() => {
    if (!notice) return;
    const timer = setTimeout(
      () => store.getState().setCanvasNotice(null),
      isDone ? NOTICE_DONE_MS : NOTICE_MS,
    );
    return () => clearTimeout(timer);
  }, [store, notice, isDone]);
  return (
    <output
      className={
        notice
          ? 'pointer-events-none absolute bottom-[35px] left-9 flex h-[22px] max-w-[calc(100%-72px)] animate-fade-in items-center gap-1.5 rounded-sm bg-raised px-2 text-xs shadow-sm'
          : 'sr-only'
      }
    >
      {isDone && <Check aria-hidden="true" className="size-3 shrink-0 text-success" />}
      <span className="truncate">{notice?.text}</span>
    </output>
  );
}
