import { use } from 'react';
import { AuthStore } from '../../../app/auth/AuthStore';
import { isHttpUrl, isOpenableTarget } from '../../../app/tabs/tabKinds';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { isOwnRun } from '../../client/runs/ownRuns';
import { openCopy } from '../attachments/openCopy';
import { RunOfText } from './RunOfText';

/**
 * Returns a function that opens a file which the surrounding run mentions. The files of a colleague's run may be
 * missing or different on this computer, and the user is told so.
 */
export function useOpenFileOfRun(): (target: string, open: () => void) => void {
  const runId = use(RunOfText);
  return (target, open) => {
    const isFile = isOpenableTarget(target) && !isHttpUrl(target);
    if (runId !== null && isFile && isOfColleague(runId)) void openCopy(target, open);
    else open();
  };
}

function isOfColleague(runId: string): boolean {
  const session = Object.values(ChatSessionStore.getState().sessions).find(({ runs }) => runId in runs);
  return isOwnRun(session?.messages ?? [], runId, AuthStore.getState().user?.id ?? null) === false;
}
