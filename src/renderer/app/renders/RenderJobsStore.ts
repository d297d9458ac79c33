import { toast } from 'sonner';
import { createStore } from 'zustand/vanilla';
import { toastButton } from '../../kit/notices/toastButton';
import { fileNameOf } from '../../kit/text/text';
import { onSignOut } from '../auth/resetAllStores';
import { backendApi } from '../backend/api';
import { ApiError } from '../backend/client';
import { coreErrorMessage } from '../backend/coreErrorMessage';
import { pause } from '../backend/pause';
import { userErrorMessage } from '../backend/userErrorMessage';
import { ExplorerStore } from '../explorer/state/ExplorerStore';
import { relativePath } from '../files/paths';
import { pathKey } from '../folders/pathKey';
import { openFileTab } from '../tabs/documents';
import { EditorTabsStore } from '../tabs/EditorTabsStore';
import { UnfinishedWorkStore } from '../tabs/unfinishedWork';

export interface RenderJobState {
  readonly phase: 'capturing' | 'sending' | 'rendering';
  /** Start time in ms since the epoch. */
  readonly startedAt: number;
  /** Id of the job at the service. Null until the service has accepted it. */
  readonly jobId: string | null;
}

export interface RenderRequest {
  /** Path of the model. */
  readonly src: string;
  /** Returns a PNG image of the current view. */
  readonly capture: () => Promise<Blob>;
  readonly projectId: string;
  readonly modelName: string;
  /** Description of the view for the service. */
  readonly view: string;
  readonly note: string;
  /** Folder of the open project. */
  readonly folder: string | null;
}

/** State of the render jobs. All keys are model paths, normalized with `pathKey`. */
interface RenderJobsData {
  readonly active: Readonly<Record<string, RenderJobState>>;
  readonly notes: Readonly<Record<string, string>>;
  /** Model for which the user is writing instructions. */
  readonly prompting: string | null;
}

export interface RenderJobs extends RenderJobsData {
  /** Renders a model. Resolves when the job has ended. Does nothing if the model already has a job. */
  start(request: RenderRequest): Promise<void>;
  /** Cancels a job. Does nothing before the service has accepted it. */
  cancel(src: string): void;
  setNote(src: string, text: string): void;
  openPrompt(src: string): void;
  closePrompt(): void;
  reset(): void;
}

/** Maximum number of characters in the user's instructions. */
export const RENDER_NOTE_LIMIT = 2000;

const POLL_MS = 3000;
/** Number of consecutive failures after which a request for a job is given up. */
const MAX_FAILURES = 6;
/** Number of refused requests for the image, three seconds apart, after which a render is given up. */
const MAX_REFUSALS = 200;
const FAILURE = 'The render failed.';

const EMPTY: RenderJobsData = { active: {}, notes: {}, prompting: null };

export const RenderJobsStore = createStore<RenderJobs>()((set, get) => {
  const running = new Map<string, AbortController>();

  function change(key: string, job: Partial<RenderJobState>): void {
    set(({ active }) => {
      const now = active[key];
      return now ? { active: { ...active, [key]: { ...now, ...job } } } : {};
    });
  }

  function stop(key: string): void {
    running.get(key)?.abort();
    const jobId = get().active[key]?.jobId;
    if (jobId) forget(jobId);
  }

  return {
    ...EMPTY,

    async start(request) {
      const key = pathKey(request.src);
      if (running.has(key)) return;
      const job = new AbortController();
      running.set(key, job);
      set(({ active }) => ({
        active: { ...active, [key]: { phase: 'capturing', startedAt: Date.now(), jobId: null } },
      }));
      try {
        const rendered = await render(request, job.signal, (state) => change(key, state));
        if (!rendered) return;
        const { jobId, bytes } = rendered;
        const name = pictureName(request.modelName, new Date());
        const { path } = await dolva.models.saveRender({ folder: request.folder ?? '', name, bytes });
        forget(jobId);
        announce(key, path);
      } catch (error) {
        if (!job.signal.aborted) toast.error(coreErrorMessage(userErrorMessage(error, FAILURE)));
      } finally {
        // After a sign-out, the key may belong to a job of the next user.
        if (running.get(key) === job) {
          running.delete(key);
          set(({ active: { [key]: _ended, ...active } }) => ({ active }));
        }
      }
    },

    cancel(src) {
      const key = pathKey(src);
      if (get().active[key]?.phase === 'rendering') stop(key);
    },

    setNote: (src, text) => set(({ notes }) => ({ notes: { ...notes, [pathKey(src)]: text } })),
    openPrompt: (src) => set({ prompting: pathKey(src) }),
    closePrompt: () => set({ prompting: null }),

    reset() {
      for (const key of running.keys()) stop(key);
      running.clear();
      set(EMPTY);
    },
  };
});

RenderJobsStore.subscribe(({ active }, before) => {
  const { note } = UnfinishedWorkStore.getState();
  for (const src of Object.keys({ ...before.active, ...active })) {
    const isActive = src in active;
    note(`render of ${src}`, isActive ? { src, label: 'its render isn’t ready yet', fate: 'stopped' } : null);
  }
});

onSignOut('renderJobs', () => RenderJobsStore.getState().reset());

interface Rendered {
  readonly jobId: string;
  readonly bytes: Uint8Array;
}

/** Sends the current view to the service and returns the image, or null if the service has cancelled the job. */
async function render(
  { capture, projectId, modelName, view, note }: RenderRequest,
  signal: AbortSignal,
  tell: (state: Partial<RenderJobState>) => void,
): Promise<Rendered | null> {
  const image = await capture();
  signal.throwIfAborted();
  tell({ phase: 'sending' });
  const fields = { model_name: modelName, view, note: note.trim() || undefined };
  let job = await backendApi.renders.create(projectId, image, fields, signal);
  tell({ phase: 'rendering', jobId: job.id });

  const { id } = job;
  for (let refusals = 0; refusals < MAX_REFUSALS; ) {
    if (job.status === 'cancelled') return null;
    if (job.status === 'failed') throw new Error(job.error?.message || FAILURE);
    if (job.status !== 'queued' && job.status !== 'running') {
      const bytes = await patiently(() => imageOf(id, signal), signal);
      if (bytes) return { jobId: id, bytes };
      refusals += 1;
    }
    await pause(POLL_MS, signal);
    signal.throwIfAborted();
    job = await patiently(() => backendApi.renders.get(id, signal), signal);
  }
  throw new Error(FAILURE);
}

/**
 * Returns the image of a job, or null if the service refuses it because it isn't ready. Newer versions of the
 * service may have further states before the final one, so only the image shows that a job is done.
 */
async function imageOf(jobId: string, signal: AbortSignal): Promise<Uint8Array | null> {
  try {
    return await backendApi.renders.image(jobId, signal);
  } catch (error) {
    if (error instanceof ApiError && error.status >= 400 && error.status < 500) return null;
    throw error;
  }
}

/** Repeats a request for a job if it fails, because short failures of the service must not lose the render. */
async function patiently<Result>(request: () => Promise<Result>, signal: AbortSignal): Promise<Result> {
  for (let failures = 1; ; failures++) {
    try {
      return await request();
    } catch (error) {
      signal.throwIfAborted();
      if (error instanceof ApiError && error.status === 404) {
        throw new Error('The render was lost when the backend restarted. Try again.');
      }
      if (failures === MAX_FAILURES) throw error;
    }
    await pause(POLL_MS, signal);
    signal.throwIfAborted();
  }
}

/**
 * Deletes a job at the service. Errors are ignored, because the service eventually deletes old jobs itself.
 */
function forget(jobId: string): void {
  backendApi.renders.remove(jobId).catch(() => undefined);
}

/** Returns a name such as "House-render-20250303-140509.png". */
export function pictureName(modelName: string, time: Date): string {
  const digits = (value: number, length = 2) => String(value).padStart(length, '0');
  const date = digits(time.getFullYear(), 4) + digits(time.getMonth() + 1) + digits(time.getDate());
  const clock = digits(time.getHours()) + digits(time.getMinutes()) + digits(time.getSeconds());
  return `${modelName.replace(/\.[^.]*$/, '')}-render-${date}-${clock}.png`;
}

/** Reports that a render is ready. Opens the image immediately if the model is still visible. */
function announce(key: string, path: string): void {
  const { tabs, activeTabId } = EditorTabsStore.getState();
  const shown = tabs.find(({ id }) => id === activeTabId)?.src;
  const open = () => openFileTab(path, { title: fileNameOf(path) });
  const isShown = shown !== undefined && pathKey(shown) === key;
  // The image lies elsewhere if the project's folder was renamed, closed or read-only.
  const { rootPath } = ExplorerStore.getState();
  if (isShown) open();
  toast.success('Render ready', {
    description: `Saved as ${rootPath === null ? path : relativePath(rootPath, path)}`,
    ...(!isShown && toastButton('Open', open)),
  });
}
