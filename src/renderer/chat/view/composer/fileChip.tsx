import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { PickedFile } from '../../../../shared/records/files';
import { FileIcon } from '../../../kit/fileIcons/FileIcon';
import { TEXT_CHIP } from '../attachments/AttachmentChip';

/** A file within the text: one unbroken piece that tells its path to whoever reads the region. */
export function makeFileChip({ path, name, kind }: PickedFile): HTMLElement {
  const chip = document.createElement('span');
  chip.contentEditable = 'false';
  chip.dataset.filePath = path;
  chip.dataset.fileName = name;
  chip.dataset.fileKind = kind;
  chip.title = path;
  chip.className = `${TEXT_CHIP} max-w-60 cursor-pointer`;

  // The region belongs to the browser's editor, so React may only draw the chip's inside, once.
  const root = createRoot(chip);
  flushSync(() =>
    root.render(
      <>
        <FileIcon filename={name} attachmentKind={kind} />
        <span className="truncate">{name}</span>
      </>,
    ),
  );
  const drawn = [...chip.childNodes].map((node) => node.cloneNode(true));
  root.unmount();
  chip.replaceChildren(...drawn);
  return chip;
}
