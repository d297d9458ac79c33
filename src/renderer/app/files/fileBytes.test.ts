import { toast } from 'sonner';
import { expect, onTestFinished, test, vi } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { readFileBytes } from './fileBytes';

test.each([
  [true, [['Downloading Plan.pdf…']]],
  [false, []],
])(
  'a slow read of a file that is only in the cloud (%s) names the download',
  async (isOnlyInCloud, shown) => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    const loading = vi.spyOn(toast, 'loading').mockReturnValue('download');
    const dismiss = vi.spyOn(toast, 'dismiss').mockReturnValue('download');
    const stat = async () => ({ exists: true, name: 'Plan.pdf', isOnlyInCloud }) as never;
    const readFileBuffer = () =>
      new Promise<Uint8Array>((resolve) => setTimeout(() => resolve(new Uint8Array(3)), 5000));
    vi.stubGlobal('dolva', fakeDolva({ fs: { stat, readFileBuffer } }).api);

    const reading = readFileBytes('/plans/Plan.pdf');
    await vi.advanceTimersByTimeAsync(4900);
    expect(loading.mock.calls).toEqual(shown);
    expect(dismiss).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(100);
    expect(await reading).toHaveLength(3);
    expect(dismiss).toHaveBeenCalledTimes(shown.length);
  },
);
