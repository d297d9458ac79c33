import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { CommandItem } from '../../../../shared/protocol/rest';
import type { PickedFile } from '../../../../shared/records/files';
import { CommandIcon } from '../../../app/commands/CommandIcon';
import { FileIcon } from '../../../kit/fileIcons/FileIcon';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import { TEXT_CHIP } from '../attachments/textChip';

/** Files by path. A chip that was restored by undoing or pasting only contains the path. */
const files = new Map<string, PickedFile>();

export function fileOfChip(path: string): PickedFile | undefined {
  return files.get(path);
}

export function makeFileChip(file: PickedFile): HTMLElement {
  const { path, name, kind } = file;
  files.set(path, file);
  const chip = drawChip(<FileIcon filename={name} attachmentKind={kind} />, name);
  Object.assign(chip.dataset, { filePath: path, fileName: name, fileKind: kind });
  chip.title = path;
  chip.classList.add('cursor-pointer');
  return chip;
}

/** Creates a chip for a command, or for a tool that the agent must use. */
export function makeCommandChip(
  { id, title, description, icon }: CommandItem,
  kind: 'command' | 'tool',
): HTMLElement {
  const chip = drawChip(<CommandIcon name={icon} className="shrink-0 text-ink-3" />, title);
  chip.dataset[kind] = id;
  chip.title = description;
  chip.classList.add('cursor-default');
  return chip;
}

/** Creates a chip that is edited as a unit. Its data attributes say what it stands for. */
function drawChip(icon: ReactNode, label: string): HTMLElement {
  const chip = document.createElement('span');
  chip.contentEditable = 'false';
  chip.className = `${TEXT_CHIP} max-w-60`;
  // The region is edited by the browser, so React only renders the content of the chip once.
  const root = createRoot(chip);
  flushSync(() =>
    root.render(
      <>
        {icon}
        <span {...contentLanguage} className="truncate">
          {label}
        </span>
      </>,
    ),
  );
  const { innerHTML } = chip;
  root.unmount();
  chip.innerHTML = innerHTML;
  return chip;
}
