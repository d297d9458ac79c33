import { FolderOpen } from 'lucide-react';
import { GlassButton } from '../controls/GlassButton';
import { Row } from '../gallery/Row';
import { Skeleton } from './Skeleton';
import { Spinner } from './Spinner';
import { EmptyState, ErrorState } from './states';

export default {
  Spinner: () => (
    <Row>
      <Spinner size={16} />
      <Spinner />
      <Spinner size={64} />
    </Row>
  ),
  Skeleton: () => (
    <div className="w-72">
      <Skeleton className="mb-2 h-4 w-40" />
      <Skeleton className="mb-2 h-3" />
      <Skeleton className="h-3 w-56" />
    </div>
  ),
  'Empty panel': () => (
    <div className="h-64 w-96 rounded-lg bg-surface">
      <EmptyState
        icon={FolderOpen}
        title="This folder is empty"
        action={<GlassButton size="xs">New file</GlassButton>}
      >
        Drop files here, or let Dolva write the first one.
      </EmptyState>
    </div>
  ),
  'Failed panel': () => (
    <div className="h-64 w-96 rounded-lg bg-surface">
      <ErrorState
        title="The drawing could not be read"
        action={<GlassButton size="xs">Try again</GlassButton>}
      >
        File too large (612 MB)
      </ErrorState>
    </div>
  ),
};
