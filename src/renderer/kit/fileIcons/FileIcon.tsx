import { memo, useId } from 'react';
import { cn } from '../cn';
import { FileKindMark } from './FileKindMark';
import { FILE_KIND_COLORS, type FileKind, fileKindOf } from './fileKind';

export interface FileIconProps {
  readonly filename?: string | null;
  readonly ext?: string | null;
  /** Kind of a chat attachment. `folder` and `image` take precedence over the file name. */
  readonly attachmentKind?: string | null;
  readonly kind?: FileKind;
  /** Whether a folder is shown as open. */
  readonly open?: boolean;
  readonly className?: string;
}

export function FileIcon({ filename, ext, attachmentKind, kind, open, className }: FileIconProps) {
  const shown = kind ?? fileKindOf(filename, ext, attachmentKind);
  return shown === 'folder' ? (
    <FolderKindIcon open={open} className={className} />
  ) : (
    <FileKindIcon kind={shown} className={className} />
  );
}

interface FileKindIconProps {
  readonly kind: Exclude<FileKind, 'folder'>;
  readonly className?: string;
}

/**
 * A coloured sheet with a folded corner and the mark of its kind. Memoized because it has many elements, and
 * a row often changes to another file of the same kind.
 */
export const FileKindIcon = memo(function FileKindIcon({ kind, className }: FileKindIconProps) {
  // Each icon needs its own gradients: if icons shared them, hiding the first icon would remove the colour
  // from all others.
  const id = useId();
  const { bodyFrom, bodyTo, fold, badge } = FILE_KIND_COLORS[kind];
  return (
    <svg viewBox="0 0 20 20" aria-hidden="true" className={cn('size-4 shrink-0', className)}>
      <defs>
        <linearGradient id={`${id}body`} x1="0" y1="0" x2="1" y2="1">
          <stop stopColor={bodyFrom} />
          <stop offset="1" stopColor={bodyTo} />
        </linearGradient>
        <linearGradient id={`${id}sheen`} x1="0" y1="0" x2="0" y2="1">
          <stop stopColor="#fff" stopOpacity=".42" />
          <stop offset=".5" stopColor="#fff" stopOpacity=".08" />
          <stop offset="1" stopColor="#fff" stopOpacity="0" />
        </linearGradient>
        <linearGradient id={`${id}fold`} x1="0" y1="1" x2="1" y2="0">
          <stop stopColor={fold} />
          <stop offset="1" stopColor={bodyFrom} />
        </linearGradient>
      </defs>
      <ellipse cx="10" cy="19.2" rx="6.6" ry=".7" fill={bodyTo} opacity=".25" />
      <path d={SHEET} fill={`url(#${id}body)`} />
      <path d={SHEET} fill={`url(#${id}sheen)`} stroke="#fff" strokeOpacity=".35" strokeWidth=".3" />
      <path d="M12.2 .8V4.2Q12.2 5.6 13.6 5.6H17Z" fill={`url(#${id}fold)`} />
      <FileKindMark kind={kind} colour={badge} />
    </svg>
  );
});

const SHEET = 'M5.2 .8H12.2L17 5.6V17Q17 19 15 19H5.2Q3.2 19 3.2 17V2.8Q3.2 .8 5.2 .8Z';

interface FolderIconProps {
  readonly open?: boolean;
  readonly className?: string;
}

/** A filled folder in the style of the file icons. */
export function FolderKindIcon({ open = false, className }: FolderIconProps) {
  const id = useId();
  return (
    <svg viewBox="0 0 20 20" aria-hidden="true" className={cn('size-4 shrink-0', className)}>
      <defs>
        <linearGradient id={`${id}back`} x1="0" y1="0" x2="0" y2="1">
          <stop stopColor="#B3B4BB" />
          <stop offset="1" stopColor="#9A9BA2" />
        </linearGradient>
        <linearGradient id={`${id}front`} x1="0" y1="0" x2="0" y2="1">
          <stop stopColor="#E9EAEF" />
          <stop offset=".55" stopColor="#D9DADF" />
          <stop offset="1" stopColor="#C6C7CD" />
        </linearGradient>
      </defs>
      <path
        d="M2 5Q2 3.4 3.6 3.4H7.4L9.2 5.2H16.4Q18 5.2 18 6.8V15Q18 16.6 16.4 16.6H3.6Q2 16.6 2 15Z"
        fill={`url(#${id}back)`}
      />
      {open && <path d="M3.4 7H16.6V12H3.4Z" fill="#6E6F76" />}
      <path
        d={
          open
            ? 'M4.6 8.6H18.2Q19.3 8.6 19 9.7L17.5 15.5Q17.2 16.6 16.1 16.6H2.4L3.5 9.5Q3.7 8.6 4.6 8.6Z'
            : 'M2 8.2Q2 7 3.2 7H16.8Q18 7 18 8.2V15Q18 16.6 16.4 16.6H3.6Q2 16.6 2 15Z'
        }
        fill={`url(#${id}front)`}
      />
    </svg>
  );
}

/** The outline of a folder, in the colour of the surrounding text. */
export function FolderIcon({ open = false, className }: FolderIconProps) {
  return (
    <svg
      viewBox="0 0 16 16"
      aria-hidden="true"
      fill="none"
      stroke="currentColor"
      strokeWidth="1.25"
      strokeLinecap="round"
      strokeLinejoin="round"
      className={cn('size-4 shrink-0', className)}
    >
      <path
        d={
          open
            ? 'M2 12.4V4.2Q2 3.2 3 3.2H6L7.4 4.8H12Q13 4.8 13 5.8V6.8M2 12.4L3.8 7.6Q4.1 6.8 4.9 6.8H13.9Q14.8 6.8 14.5 7.7L13.1 11.9Q12.8 12.8 11.9 12.8H2.4Q2 12.8 2 12.4Z'
            : 'M2 4.2Q2 3.2 3 3.2H6L7.4 4.8H13Q14 4.8 14 5.8V11.8Q14 12.8 13 12.8H3Q2 12.8 2 11.8Z'
        }
      />
    </svg>
  );
}
