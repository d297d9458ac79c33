import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { RhinoOpenAnswer } from '../../../../shared/cad/rhino/link';
import { GlassButton } from '../../../kit/GlassButton';
import { useRhinoState } from '../editorContext';
import type { TabEditor } from '../root/editors';

const SLOW_START_MS = 30_000;

/** Why the saved file is shown, and how to edit the document here. */
export function RhinoConnectionBanner({ opened }: Pick<TabEditor, 'opened'>) {
  const { answer, isSettingUp, setUp } = useStore(opened);
  const isShown = useRhinoState(({ tier }) => tier === 'file');
  const fallback = useRhinoState(({ live }) => live?.message || 'Showing the saved file.');
  const isOpening = isShown && answer?.status === 'opening';
  const [isSlow, setSlow] = useState(false);
  useEffect(() => {
    if (!isOpening) return;
    const timer = setTimeout(() => setSlow(true), SLOW_START_MS);
    return () => {
      clearTimeout(timer);
      setSlow(false);
    };
  }, [isOpening]);

  if (!isShown) return null;
  return (
    <div
      role="status"
      className="flex min-h-8 shrink-0 items-center gap-2 border-b bg-hover px-3 py-1 text-sm"
    >
      <span className="selectable text-ink-2">{textOf(answer, isSlow, fallback)}</span>
      {answer?.status === 'no_addon' && (
        <GlassButton size="xs" disabled={isSettingUp} onClick={() => void setUp()}>
          {isSettingUp ? 'Setting up…' : 'Set up and open'}
        </GlassButton>
      )}
    </div>
  );
}

function textOf(answer: RhinoOpenAnswer | null, isSlow: boolean, fallback: string): string {
  switch (answer?.status) {
    case 'opening':
      return isSlow
        ? 'Still waiting for Rhino. If it was already open, restart it once so Dolva can connect.'
        : 'Opening in Rhino…';
    case 'no_addon':
      return 'Showing the saved file. Connect Rhino to edit this model here.';
    case 'no_rhino':
      return 'Showing the saved file. Rhino 8 is not installed on this computer.';
    case 'failed':
      return answer.message;
    default:
      return fallback;
  }
}
