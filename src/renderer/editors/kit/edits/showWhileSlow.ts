import { toast } from 'sonner';

/** Time in ms after which the user is told what an undo is waiting for. */
const SLOW_MS = 500;

/** Shows a message until the promise has settled, if that takes long. */
export function showWhileSlow(message: string, outcome: Promise<unknown>): void {
  const timer = setTimeout(() => toast.message(message, { id: message }), SLOW_MS);
  const end = () => {
    clearTimeout(timer);
    toast.dismiss(message);
  };
  outcome.then(end, end);
}
