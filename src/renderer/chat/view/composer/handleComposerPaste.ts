import type { ClipboardEvent } from 'react';
import { toast } from 'sonner';
import type { PickedFile } from '../../../../shared/records/files';
import { resolveDroppedFiles, savePastedImages } from '../attachments/pickedFiles';

export interface PasteTarget {
  paste(text: string): void;
  addFiles(files: readonly PickedFile[]): void;
}

/**
 * Handles a paste event. Files take precedence over text, and text over images. Formatting is never pasted.
 */
export function handleComposerPaste(event: ClipboardEvent, target: PasteTarget): void {
  event.preventDefault();
  // The clipboard can only be read during this event.
  const files = [...event.clipboardData.files];
  const text = event.clipboardData.getData('text/plain');
  const onDisk = files.map(dolva.fs.pathForFile).filter((path) => path !== '');
  if (onDisk.length > 0) {
    void resolveDroppedFiles(onDisk).then(target.addFiles);
    return;
  }
  if (text) {
    target.paste(text);
    return;
  }
  const images = files.filter((file) => file.type.startsWith('image/'));
  if (images.length > 0) void addImages(images, target);
}

async function addImages(images: readonly File[], target: PasteTarget): Promise<void> {
  try {
    const saved = await savePastedImages(images);
    if (saved.length > 0) target.addFiles(saved);
    else toast.error('That image could not be pasted. Use a PNG, JPEG, GIF or WebP under 25 MB.');
  } catch {
    toast.error('That image could not be pasted.');
  }
}
