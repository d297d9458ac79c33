import type { LongTask } from '../../../shared/cad/live';
import { cn } from '../../kit/cn';
import { BusyRing } from '../../kit/loading/BusyRing';
import { useNow } from '../../kit/useNow';

export interface LongWaitProps {
  /** Name of the program, such as "Revit". */
  readonly program: string;
  readonly task: LongTask | null | undefined;
  readonly className?: string;
}

/** Shows the task that keeps a program busy, so that other requests must wait. */
export function LongWait({ program, task, className }: LongWaitProps) {
  const now = useNow(Boolean(task), 1000);
  if (!task) return null;
  const seconds = Math.max(0, Math.round((now - Date.parse(task.since)) / 1000));
  return (
    <span
      role="status"
      title={`New requests to ${program} wait until then. If it takes long, check whether a dialog is open there.`}
      className={cn('flex shrink-0 items-center gap-1 tabular-nums', className)}
    >
      <BusyRing className="size-3" /> {program} is {task.what}… {seconds} s
    </span>
  );
}
