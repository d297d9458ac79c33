import { looksBinary } from '../../../shared/fileText';
import { readFileBytes, useFileStat, useSource } from '../../app/files/fileBytes';
import { useFileVersion } from '../../app/tabs/EditorTabsStore';
import { UnsupportedFileCard } from '../../app/tabs/UnsupportedFileCard';
import { ViewerStatePanel } from '../../app/tabs/ViewerStatePanel';
import type { ViewerProps } from '../../app/tabs/viewer';
import { ViewerFrame } from '../../kit/controls/toolbar';
import { formatBytes } from '../../kit/text/text';
import { TextViewer } from './TextViewer';

const MB = 1024 * 1024;
const TEXT_LIMIT = 8 * MB;
/** Maximum size in bytes of a file of unknown kind that is read to find out whether it is text. */
const PROBE_LIMIT = 2 * MB;

export function TextFileViewer({ tab }: ViewerProps) {
  const { stat, loading } = useFileStat(tab.src, useFileVersion(tab));
  if (loading) return <Loading />;
  if (!stat || stat.size <= TEXT_LIMIT) return <TextViewer tab={tab} />;
  return (
    <UnsupportedFileCard
      tab={tab}
      size={stat.size}
      reason={`Too large to preview (${formatBytes(stat.size)}).`}
    />
  );
}

/**
 * Shows a file whose kind has no viewer: as text if it contains text, otherwise as a card with its details.
 */
export function FileFallbackViewer({ tab }: ViewerProps) {
  const { value: found, loading } = useSource(tab.src, probe, '', useFileVersion(tab));
  if (loading) return <Loading />;
  return found?.isText ? <TextViewer tab={tab} /> : <UnsupportedFileCard tab={tab} size={found?.size} />;
}

async function probe(source: string) {
  const { exists, size } = await dolva.fs.stat(source);
  const isCandidate = exists && size <= PROBE_LIMIT;
  const isText =
    isCandidate &&
    (await readFileBytes(source).then(
      (bytes) => !looksBinary(bytes),
      () => false,
    ));
  return { size, isText };
}

function Loading() {
  return (
    <ViewerFrame>
      <ViewerStatePanel loading />
    </ViewerFrame>
  );
}
