import type { ClipboardEvent } from 'react';
import { toast } from 'sonner';
import type { PickedFile } from '../../../../shared/records/files';
import { resolveDroppedFiles, savePastedImages } from '../attachments/pickedFiles';

export interface PasteTarget {
  paste(text: string): void;
  addFiles(files: readonly PickedFile[]): void;
}

/** Takes files before text, and text before a picture. Formatted text never comes in. */
export function handleComposerPaste(event: ClipboardEvent, target: PasteTarget): void {
  event.preventDefault();
  // The clipboard is empty as soon as this event is over.
  const files = [...event.clipboardData.files];
  const text = event.clipboardData.getData('text/plain');
  const onDisk = files.filter((file) => dolva.fs.pathForFile(file) !== '');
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
