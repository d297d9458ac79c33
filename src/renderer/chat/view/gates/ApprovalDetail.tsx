import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { countLabel } from '../../../kit/text/text';
import { visibleText } from './visibleText';

const LINE_HEIGHT = 18;
/** Height in pixels of the space between the last line and the border. */
const SPACE_BELOW = 8;

/** Shows what the user approves, such as a command. If it has room for only a part, it says how much is below. */
export function ApprovalDetail({ text }: { readonly text: string }) {
  const box = useRef<HTMLPreElement>(null);
  /** Null if all of the text fits into the box. */
  const [linesBelow, setLinesBelow] = useState<number | null>(null);
  const shown = useMemo(() => visibleText(text), [text]);
  const measure = useCallback(() => {
    const { scrollHeight = 0, clientHeight = 0, scrollTop = 0 } = box.current ?? {};
    const hidden = scrollHeight - clientHeight - SPACE_BELOW;
    setLinesBelow(hidden > 0 ? Math.ceil((hidden - scrollTop) / LINE_HEIGHT) : null);
  }, []);
  useEffect(() => {
    const element = box.current;
    if (!element) return;
    const sizes = new ResizeObserver(measure);
    sizes.observe(element);
    return () => sizes.disconnect();
  }, [measure]);
  return (
    <>
      <pre
        ref={box}
        onScroll={measure}
        className="selectable mt-2 max-h-44 overflow-y-auto whitespace-pre-wrap rounded-md bg-sunken px-2.5 py-2 font-mono text-ink text-sm leading-[18px] [overflow-wrap:anywhere]"
      >
        {shown}
      </pre>
      {/* The line stays at the end of the text, so that the buttons below don't move. */}
      {linesBelow !== null && (
        <p className="mt-1 text-ink-2 text-sm">
          {linesBelow > 0 ? `${countLabel(linesBelow, 'more line')} below` : 'End of the text'}
        </p>
      )}
    </>
  );
}
