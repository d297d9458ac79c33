import {
  File,
  FileArchive,
  FileAxis3d,
  FileCode,
  FileImage,
  FileSpreadsheet,
  FileText,
  Folder,
  FolderOpen,
  type LucideIcon,
} from 'lucide-react';
import { cn } from '../../kit/cn';
import { extensionOf } from '../../kit/text';

const FILE_ICONS: readonly (readonly [LucideIcon, string])[] = [
  [FileText, 'pdf docx doc txt md log rtf'],
  [FileSpreadsheet, 'xlsx xls xlsm csv tsv'],
  [FileImage, 'png jpg jpeg gif webp bmp svg tif tiff heic'],
  [FileAxis3d, 'ifc ifczip 3dm glb gltf obj fbx stl blend rvt rfa pln pla dwg dxf nwd nwc nwf'],
  [FileArchive, 'zip 7z gz tar rar'],
  [FileCode, 'js mjs ts tsx py json xml yaml yml toml html css sh ps1 sql'],
];

const ICON_OF = new Map(
  FILE_ICONS.flatMap(([icon, extensions]) => extensions.split(' ').map((extension) => [extension, icon])),
);

export interface EntryIconProps {
  readonly name: string;
  readonly kind: 'file' | 'folder';
  readonly open?: boolean;
  readonly className?: string;
}

export function EntryIcon({ name, kind, open = false, className }: EntryIconProps) {
  const look = cn('size-4 shrink-0', className);
  if (kind === 'folder') {
    const Icon = open ? FolderOpen : Folder;
    return <Icon aria-hidden="true" strokeWidth={1.5} className={cn('fill-info/15 text-info', look)} />;
  }
  const Icon = ICON_OF.get(extensionOf(name)) ?? File;
  return <Icon aria-hidden="true" strokeWidth={1.5} className={cn('text-ink-3', look)} />;
}
