import { toast } from 'sonner';

/** Time in ms after which the message appears. */
const SLOW_MS = 500;

/** Messages of all promises that have not settled yet. Several promises may have the same message. */
let pending: readonly string[] = [];

/** Shows a message until the promise has settled, if that takes long. */
export function showWhileSlow(message: string, outcome: Promise<unknown>): void {
  pending = [...pending, message];
  const timer = setTimeout(() => toast.message(message, { id: message }), SLOW_MS);
  const end = () => {
    clearTimeout(timer);
    pending = pending.toSpliced(pending.indexOf(message), 1);
    if (!pending.includes(message)) toast.dismiss(message);
  };
  outcome.then(end, end);
}
