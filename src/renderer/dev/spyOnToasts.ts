import { toast } from 'sonner';
import { vi } from 'vitest';

export interface ShownToasts {
  readonly texts: readonly string[];
  /** Presses the button with this label in one of the latest toasts. */
  press(label: string): void;
}

/** Records the toasts, which are not visible in a unit test. */
export function spyOnToasts(): ShownToasts {
  const texts: string[] = [];
  const buttons = new Map<string, () => void>();
  const record = (text: unknown, options?: Parameters<typeof toast.message>[1]) => {
    texts.push(String(text));
    for (const button of [options?.action, options?.cancel]) {
      if (!button || typeof button !== 'object' || !('onClick' in button)) continue;
      const { label, onClick } = button;
      buttons.set(String(label), () => onClick({} as Parameters<typeof onClick>[0]));
    }
    return '';
  };
  for (const kind of ['message', 'error', 'warning', 'success', 'loading'] as const) {
    vi.spyOn(toast, kind).mockImplementation(record);
  }
  vi.spyOn(toast, 'dismiss').mockReturnValue('');
  return {
    texts,
    press(label) {
      const button = buttons.get(label);
      if (!button) throw new Error(`No toast has a button "${label}": ${texts.join(' | ')}`);
      button();
    },
  };
}
