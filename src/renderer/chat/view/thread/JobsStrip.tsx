import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { JobsStore, stopJobs } from '../../client/JobsStore';
import { isFinishedRunStatus } from '../../client/runs/runStatus';
import { ComposerStrip } from './ComposerStrip';

/** Shows the commands that the ended runs of a chat have left running, with a button that stops them. */
export function JobsStrip({ chatId }: { readonly chatId: string }) {
  const { jobs } = useStore(JobsStore);
  const left = useStore(
    ChatSessionStore,
    useShallow(({ sessions }) =>
      jobs.filter(({ run_id }) => {
        const run = sessions[chatId]?.runs[run_id];
        return run && isFinishedRunStatus(run.status);
      }),
    ),
  );
  if (left.length === 0) return null;
  const commands = [...new Set(left.map(({ command }) => command))];
  return (
    <ComposerStrip text={`Still running: ${commands.join(', ')}`}>
      <GlassButton size="xs" onClick={() => stopJobs(left.map(({ run_id }) => run_id))}>
        Stop
      </GlassButton>
    </ComposerStrip>
  );
}
