import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { LOCAL_MODEL, plainRequests } from '../../../../shared/plainRequests';
import { AppInfoStore } from '../../../app/info/AppInfoStore';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { GlassButton } from '../../../kit/controls/GlassButton';

const MAX_FILES = 500;

export interface PlainRequestsProps {
  readonly projectId: string;
  readonly disabled: boolean;
  readonly onAsk: (request: string) => void;
}

/**
 * Offers example requests for this project while the agent has no language model, because it understands
 * little else then.
 */
export function PlainRequests({ projectId, disabled, onAsk }: PlainRequestsProps) {
  const isPlain = useStore(AppInfoStore, ({ models }) => models?.models[0]?.id === LOCAL_MODEL);
  const project = useStore(ProjectsStore, ({ details }) => details[projectId]);
  const [requests, setRequests] = useState<readonly string[]>([]);
  useEffect(() => {
    const sources = project && ProjectsStore.getState().localSources(project.id);
    if (!isPlain || !sources) return;
    let wanted = true;
    const read = () => {
      dolva.projects.index({ sources, max_entries: MAX_FILES }).then(
        ({ entries }) => {
          const files = entries.filter(({ kind }) => kind === 'file');
          if (wanted) setRequests(plainRequests(files.map(({ path }) => path)));
        },
        // These are only suggestions, so a failure is ignored.
        () => {},
      );
    };
    read();
    const stopFollowing = dolva.explorer.onChanged(read);
    return () => {
      wanted = false;
      stopFollowing();
    };
  }, [isPlain, project]);
  if (!isPlain || requests.length === 0) return null;
  return (
    // Without a height, the message box doesn't move when these appear or disappear.
    <div className="h-0">
      <div className="flex flex-wrap justify-center gap-2 pt-3">
        {requests.map((request) => (
          <GlassButton
            key={request}
            size="xs"
            disabled={disabled}
            className="max-w-full shrink"
            onClick={() => onAsk(request)}
          >
            <span className="truncate">{request}</span>
          </GlassButton>
        ))}
      </div>
    </div>
  );
}
