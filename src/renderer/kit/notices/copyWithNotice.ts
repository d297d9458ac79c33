import { toast } from 'sonner';

/** Copies a text and shows a message such as "Path copied". Never rejects. */
export async function copyWithNotice(text: string, label: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
    toast.success(`${label} copied`);
  } catch {
    toast.error('Could not copy to the clipboard');
  }
}
