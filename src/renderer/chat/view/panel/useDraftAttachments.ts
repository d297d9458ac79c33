import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { PickedFile } from '../../../../shared/records/files';
import { newFileAttachments } from '../../client/session/composer/attachments';
import {
  mimeForExtension,
  readFileAsBlobUrl,
  releasePreviews,
  revokePreview,
} from '../../client/session/composer/previews';
import type { ComposerAttachment } from '../../client/sessionTypes';

/** The attachments of a chat that doesn't exist yet, with previews of its images. */
export function useDraftAttachments(before: readonly ComposerAttachment[]) {
  const [attachments, setAttachments] = useState(before);
  // Files and previews are added at different times, and each change must start from the latest list.
  const held = useRef(attachments);
  const change = (next: readonly ComposerAttachment[]) => {
    held.current = next;
    setAttachments(next);
  };
  useEffect(
    () => () => {
      releasePreviews(held.current);
      held.current = [];
    },
    [],
  );

  const showPicture = async ({ id, local_path, size, ext }: ComposerAttachment) => {
    const preview = await readFileAsBlobUrl(local_path, size, mimeForExtension(ext));
    if (!preview) return;
    if (held.current.some((attachment) => attachment.id === id)) {
      change(
        held.current.map((attachment) => (attachment.id === id ? { ...attachment, preview } : attachment)),
      );
    } else {
      revokePreview(preview);
    }
  };

  const showPictures = (list: readonly ComposerAttachment[]) => {
    for (const attachment of list) if (attachment.kind === 'image') void showPicture(attachment);
  };
  const showFirst = useEffectEvent(() => showPictures(held.current));
  useEffect(() => showFirst(), []);

  return {
    attachments,
    replace: change,
    add(files: readonly PickedFile[]): void {
      const added = newFileAttachments(held.current, files);
      change([...held.current, ...added]);
      showPictures(added);
    },
    remove(id: string): void {
      releasePreviews(held.current.filter((attachment) => attachment.id === id));
      change(held.current.filter((attachment) => attachment.id !== id));
    },
  };
}
