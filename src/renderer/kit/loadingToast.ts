import { toast } from 'sonner';

const DELAY_MS = 400;

/** Shows a message for as long as the work takes, unless it is done within a moment. */
export async function withLoadingToast<Result>(message: string, work: Promise<Result>): Promise<Result> {
  let shown: string | number | undefined;
  const timer = setTimeout(() => {
    shown = toast.loading(message);
  }, DELAY_MS);
  try {
    return await work;
  } finally {
    clearTimeout(timer);
    if (shown !== undefined) toast.dismiss(shown);
  }
}
