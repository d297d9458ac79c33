import { useStore } from 'zustand';
import type { RhinoOpenAnswer } from '../../../../shared/cad/rhino/link';
import { useHasLasted } from '../../../kit/useHasLasted';
import { AwayNote } from '../../kit/AwayNote';
import { useRhinoState } from '../editorContext';
import type { RhinoTabEditor } from '../root/editors';

const SLOW_START_MS = 30_000;

/** Explains why the saved file is shown, and offers to open the document in Rhino. */
export function RhinoConnectionBanner({ opened }: Pick<RhinoTabEditor, 'opened'>) {
  const { answer, isSettingUp, setUp, openAgain } = useStore(opened);
  const isShown = useRhinoState(({ tier }) => tier === 'file');
  const fallback = useRhinoState(({ live }) => live?.message || 'Showing the saved file.');
  const isOutdated = useRhinoState(({ live }) => live?.outdated === true);
  const isSlow = useHasLasted(isShown && answer?.status === 'opening', SLOW_START_MS);

  if (!isShown) return null;
  return <AwayNote text={textOf(answer, isSlow, fallback)} mend={actionFor()} />;

  function actionFor() {
    switch (answer?.status) {
      case 'no_addon':
        return {
          label: isSettingUp ? 'Setting up…' : 'Set up and open',
          disabled: isSettingUp,
          onClick: () => void setUp(),
        };
      case 'held':
      case 'failed':
        // An outdated add-in is replaced only when the user restarts Rhino.
        return isOutdated ? undefined : { label: 'Open in Rhino', onClick: () => void openAgain() };
      default:
        return undefined;
    }
  }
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
