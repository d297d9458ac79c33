import { Row } from '../gallery/Row';
import { FileIcon, FileKindIcon, FolderIcon, FolderKindIcon } from './FileIcon';
import { FILE_KIND_COLORS } from './fileKind';

const KINDS = Object.keys(FILE_KIND_COLORS) as readonly (keyof typeof FILE_KIND_COLORS)[];

export default {
  'File icons': () => (
    <>
      {['size-4', 'size-5', 'size-12'].map((size) => (
        <Row key={size} label={size}>
          {KINDS.map((kind) => (
            <FileKindIcon key={kind} kind={kind} className={size} />
          ))}
          <FolderKindIcon className={size} />
          <FolderKindIcon open className={size} />
          <FolderIcon className={size} />
          <FolderIcon open className={size} />
        </Row>
      ))}
      <Row label="by name">
        {['plan.pdf', 'archive.tar.gz', 'scan.tif', 'Makefile'].map((name) => (
          <span key={name} className="flex items-center gap-1.5">
            <FileIcon filename={name} /> {name}
          </span>
        ))}
      </Row>
    </>
  ),
};
