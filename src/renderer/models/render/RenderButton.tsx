import { ClapperboardIcon, X } from 'lucide-react';
import { useEffect } from 'react';
import { toast } from 'sonner';
import { useStore } from 'zustand';
import { isServiceLocal } from '../../app/buildSettings';
import { FolderStore } from '../../app/folders/FolderStore';
import { pathKey } from '../../app/folders/pathKey';
import { ProjectsStore } from '../../app/projects/ProjectsStore';
import { type RenderJobState, RenderJobsStore } from '../../app/renders/RenderJobsStore';
import { Hint } from '../../kit/controls/Tooltip';
import { ToolbarIconButton, ToolbarTool } from '../../kit/controls/toolbar';
import { BusyRing } from '../../kit/loading/BusyRing';
import { Popover, PopoverTrigger } from '../../kit/menus/Popover';
import { fileNameOf, formatClock } from '../../kit/text/text';
import { useNow } from '../../kit/useNow';
import { RenderInstructions } from './RenderInstructions';

export interface RenderButtonProps {
  /** Path of the model. */
  readonly src: string;
  /** Returns a PNG image of the current view. */
  readonly capture: () => Promise<Blob>;
  /** Description of the view for the service. */
  readonly view: string;
  readonly disabled?: boolean;
  readonly disabledReason?: string;
}

const { openPrompt, closePrompt, start, cancel } = RenderJobsStore.getState();

/**
 * Asks the service to render the current view with the user's instructions. Hidden if Dolva runs without the
 * hosted service.
 */
export function RenderButton(props: RenderButtonProps) {
  return isServiceLocal() ? null : <OfferedRender {...props} />;
}

function OfferedRender({ src, capture, view, disabled = false, disabledReason }: RenderButtonProps) {
  const key = pathKey(src);
  const job = useStore(RenderJobsStore, ({ active }) => active[key]);
  const isOpen = useStore(RenderJobsStore, ({ prompting }) => prompting === key);
  const isRunning = job !== undefined;

  useEffect(() => {
    const close = () => {
      if (RenderJobsStore.getState().prompting === key) closePrompt();
    };
    if (isRunning) close();
    return close;
  }, [key, isRunning]);

  if (job) return <RunningRender job={job} onCancel={() => cancel(src)} />;

  const submit = () => {
    const projectId = openProject();
    if (!projectId) return;
    closePrompt();
    const note = RenderJobsStore.getState().notes[key] ?? '';
    const folder = FolderStore.getState().folder?.path ?? null;
    void start({ src, modelName: fileNameOf(src), projectId, folder, view, note, capture });
  };
  const button = (
    <ToolbarIconButton aria-label="Render" active={isOpen} disabled={disabled}>
      <ClapperboardIcon aria-hidden="true" />
    </ToolbarIconButton>
  );
  if (disabled) {
    return (
      <Hint content={disabledReason} side="bottom">
        <span>{button}</span>
      </Hint>
    );
  }
  return (
    <Popover
      open={isOpen}
      onOpenChange={(open) => {
        if (!open) closePrompt();
        else openRenderPrompt(src);
      }}
    >
      <Hint
        content="Render this view as a cinematic image with GPT-6.2 Sol, using the project's chats as the brief. You can add your own instructions first."
        side="bottom"
      >
        <PopoverTrigger asChild>{button}</PopoverTrigger>
      </Hint>
      <RenderInstructions src={src} onSubmit={submit} />
    </Popover>
  );
}

/** Opens the input for render instructions, unless there is no project to render for. */
export function openRenderPrompt(src: string): void {
  if (openProject()) openPrompt(src);
}

/** Returns the project that a render belongs to. If there is none, tells the user why and returns null. */
function openProject(): string | null {
  if (isServiceLocal()) {
    toast.message('Rendering needs the hosted service, which this Dolva runs without.');
    return null;
  }
  const { folder } = FolderStore.getState();
  const projectId = folder?.projectId ?? ProjectsStore.getState().selectedProjectId;
  if (projectId) return projectId;
  toast.message(
    folder ? 'The project is still connecting. Try again in a moment.' : 'Open a project to render.',
  );
  return null;
}

interface RunningRenderProps {
  readonly job: RenderJobState;
  readonly onCancel: () => void;
}

function RunningRender({ job, onCancel }: RunningRenderProps) {
  const now = useNow(true, 500);
  const isRendering = job.phase === 'rendering';
  const elapsed = formatClock(now - job.startedAt);
  return (
    <>
      <Hint
        content="Rendering with GPT-6.2 Sol. This takes a few minutes; you can keep working."
        side="bottom"
      >
        <span
          role="timer"
          aria-label={isRendering ? `Rendering, ${elapsed}` : 'Preparing the render'}
          className="flex h-6 shrink-0 items-center gap-1.5 rounded-full bg-hover px-2 text-xs tabular-nums"
        >
          <BusyRing className="size-3" />
          {isRendering && elapsed}
        </span>
      </Hint>
      {isRendering && (
        <ToolbarTool label="Cancel render" onClick={onCancel}>
          <X aria-hidden="true" />
        </ToolbarTool>
      )}
    </>
  );
}
