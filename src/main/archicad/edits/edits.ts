import type { ShellDialogs } from '../../../shell/shell';
import type {
  ArchicadEditing,
  ArchicadFacts,
  ArchicadInstances,
  ArchicadJournals,
  ArchicadPlans,
  ArchicadWatches,
} from '../parts';
import { createProjectFileActions } from './projectFile';
import { createEditRequests } from './requests';

interface EditParts {
  readonly instances: ArchicadInstances;
  readonly journals: ArchicadJournals;
  readonly plans: Pick<ArchicadPlans, 'noteCreatedElements'>;
  readonly watches: Pick<
    ArchicadWatches,
    'noteArchicadStoriesEdited' | 'archicadViewerWatching' | 'onArchicadWatched'
  >;
  readonly dialogs: ShellDialogs;
}

export function createArchicadEdits(
  facts: Pick<ArchicadFacts, 'agentWork'>,
  parts: EditParts,
): ArchicadEditing {
  return { ...createEditRequests(facts, parts), ...createProjectFileActions(facts, parts) };
}
