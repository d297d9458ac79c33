import { toast } from 'sonner';

const DELAY_MS = 400;

/**
 * Shows a message for as long as the work takes, unless it is done within a moment. A function is only called
 * if there is time for a message, and may return null for none.
 */
export async function withLoadingToast<Result>(
  message: string | (() => Promise<string | null>),
  work: Promise<Result>,
): Promise<Result> {
  let shown: string | number | undefined;
  let isDone = false;
  const show = (text: string | null) => {
    if (text !== null && !isDone) shown = toast.loading(text);
  };
  const timer = setTimeout(() => {
    if (typeof message === 'string') show(message);
    else message().then(show, () => {});
  }, DELAY_MS);
  try {
    return await work;
  } finally {
    isDone = true;
    clearTimeout(timer);
    if (shown !== undefined) toast.dismiss(shown);
  }
}
