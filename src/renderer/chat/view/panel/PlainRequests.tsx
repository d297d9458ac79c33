import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { LOCAL_MODEL, plainRequests } from '../../../../shared/plainRequests';
import { AppInfoStore } from '../../../app/info/AppInfoStore';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { GlassButton } from '../../../kit/GlassButton';

const MOST_FILES = 500;

export interface PlainRequestsProps {
  readonly projectId: string;
  readonly disabled: boolean;
  readonly onAsk: (request: string) => void;
}

/** What this project can be asked while the agent has no language model, which understands little else. */
export function PlainRequests({ projectId, disabled, onAsk }: PlainRequestsProps) {
  const isPlain = useStore(AppInfoStore, ({ models }) => models?.models[0]?.id === LOCAL_MODEL);
  const project = useStore(ProjectsStore, ({ details }) => details[projectId]);
  const [requests, setRequests] = useState<readonly string[]>([]);
  useEffect(() => {
    const sources = project && ProjectsStore.getState().localSources(project.id);
    if (!isPlain || !sources) return;
    let wanted = true;
    dolva.projects.index({ sources, max_entries: MOST_FILES }).then(
      ({ entries }) => {
        const files = entries.filter(({ kind }) => kind === 'file');
        if (wanted) setRequests(plainRequests(files.map(({ path }) => path)));
      },
      // They are only a help.
      () => {},
    );
    return () => {
      wanted = false;
    };
  }, [isPlain, project]);
  if (!isPlain || requests.length === 0) return null;
  return (
    // Without a height, so that the message box stands still while they come and go.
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
