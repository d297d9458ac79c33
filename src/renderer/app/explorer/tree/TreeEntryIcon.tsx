import { FileIcon, FolderIcon } from '../../../kit/fileIcons/FileIcon';

export interface TreeEntryIconProps {
  readonly name: string;
  readonly kind: 'file' | 'folder';
  readonly open?: boolean;
}

export function TreeEntryIcon({ name, kind, open }: TreeEntryIconProps) {
  return kind === 'folder' ? <FolderIcon open={open} className="text-ink-3" /> : <FileIcon filename={name} />;
}
