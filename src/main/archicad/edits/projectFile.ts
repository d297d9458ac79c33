import { basename, dirname, extname, join } from 'node:path';
import type {
  ArchicadProjectAnswer,
  ArchicadProjectRequest,
  ArchicadSaveAnswer,
} from '../../../shared/cad/archicad/link';
import { isRecord } from '../../../shared/isRecord';
import { kindAt } from '../../../shell/kindAt';
import type { ShellDialogs, ShellWindow } from '../../../shell/shell';
import { fileStateOf, versionOf } from '../../files/fileVersion';
import { ArchicadBridgeError, tapirCall } from '../bridge';
import type { ArchicadFacts } from '../facts';
import { inOpenProject } from '../inOpenProject';
import type { ArchicadHolder } from '../instances';
import { archicadEditFailure, asSentence, type ContextParts, refusalOfBusy } from './editContext';
import { refusalMessage } from './replies';

const COMMAND_MS = 120_000;
const LONG_MS = 600_000;

const FILTERS = [{ name: 'Archicad project', extensions: ['pln'] }];
const DOING = {
  new: 'creating a new project',
  open: 'opening a project',
  saveAs: 'saving the project',
  teamwork: 'sending and receiving',
} as const;
const ACTIONS: readonly unknown[] = ['new', 'open', 'saveAs', 'teamwork'];

/** Saves projects, and replaces them by others. */
export interface ProjectFileActions {
  saveArchicadProject(path: string): Promise<ArchicadSaveAnswer>;
  /** Asks the user for a file first if the action needs one. The dialog belongs to the given window. */
  archicadProjectFileAction(
    window: ShellWindow | null,
    path: string,
    request: ArchicadProjectRequest,
  ): Promise<ArchicadProjectAnswer>;
}

export function createProjectFileActions(
  facts: Pick<ArchicadFacts, 'agentWork' | 'dialogs'>,
  { instances, journals }: ContextParts,
): ProjectFileActions {
  /** Whether the project may have unsaved changes. Only its journal can rule that out. */
  const mayBeUnsaved = async (file: string) => {
    const journal = journals.runningJournal(file);
    await journal?.freshen();
    return (await journal?.version())?.modified !== false;
  };

  const runProjectFileAction = async (
    file: string,
    { action, save }: ArchicadProjectRequest,
    chosen: string | null,
  ): Promise<ArchicadProjectAnswer> => {
    const busy = await refusalOfBusy(file, facts, 'try again once it finishes');
    if (busy) return busy.outcome;
    if (action === 'open' && chosen !== null) {
      const { problem, fileVersion, archicad } = await instances.archicadVersionCheck(chosen, null);
      if (problem !== null) return { status: 'failed', code: 'newer_archicad', message: problem };
      const running = await instances.archicadVersionWith(file);
      if (fileVersion !== null && archicad && running !== null && archicad.version !== running) {
        return { status: 'ok', path: chosen, archicad: archicad.version };
      }
    }
    const work = async ({ port }: ArchicadHolder) => {
      if (save === true && action !== 'saveAs') await run(port, 'SaveProject');
      if (action === 'new') await run(port, 'NewProject');
      if (action === 'new' || action === 'saveAs') {
        await run(port, 'SaveProject', { projectPath: chosen });
      } else if (action === 'open') {
        await run(port, 'OpenProject', { projectFilePath: chosen }, LONG_MS);
      } else {
        await run(port, 'TeamworkSend', {}, LONG_MS);
        await run(port, 'TeamworkReceive', {}, LONG_MS);
      }
    };
    try {
      await inOpenProject(instances.projects, file, work, 'high', DOING[action]);
    } catch (error) {
      return failureOf(error, 'Archicad did not do it.');
    }
    // Changes received from the server were made by others. The reason "write" would attribute them to the
    // editor.
    if (action === 'teamwork') await journals.runningJournal(file)?.check('read');
    return { status: 'ok', ...(chosen !== null && { path: chosen }) };
  };

  return {
    async saveArchicadProject(file) {
      const busy = await refusalOfBusy(file, facts, 'save once it finishes');
      if (busy) return busy.outcome;
      const before = versionOf(await fileStateOf(file));
      try {
        await inOpenProject(
          instances.projects,
          file,
          ({ port }) => run(port, 'SaveProject'),
          'high',
          DOING.saveAs,
        );
        return { status: 'ok' };
      } catch (error) {
        if (!(error instanceof ArchicadBridgeError && error.isLost)) {
          return failureOf(error, 'Archicad did not save.');
        }
        if (versionOf(await fileStateOf(file)) !== before) return { status: 'ok' };
        const message = `${asSentence(error.reason)} Check in Archicad whether the project was saved.`;
        return { status: 'failed', code: error.code, message };
      }
    },

    async archicadProjectFileAction(window, file, request) {
      if (file === '' || !isRecord(request) || !ACTIONS.includes(request.action)) {
        return { status: 'failed', code: 'bad_request', message: 'Unknown project action.' };
      }
      const { action, save } = request;
      const isReplacing = action === 'new' || action === 'open';
      const asksToSave = async () => isReplacing && save !== true && (await mayBeUnsaved(file));
      const unsaved = {
        status: 'unsaved',
        message: `${basename(file)} may have changes that are not saved.`,
      } as const;
      if (await asksToSave()) return unsaved;
      if (action === 'teamwork') return runProjectFileAction(file, request, null);
      const chosen = await chooseFile(facts.dialogs, window, file, action);
      if (chosen === null) return { status: 'canceled' };
      // The user could continue drawing in Archicad while the dialog was open.
      if (await asksToSave()) return unsaved;
      return runProjectFileAction(file, request, chosen);
    },
  };
}

async function run(
  port: number,
  command: string,
  parameters: Readonly<Record<string, unknown>> = {},
  timeoutMs = COMMAND_MS,
): Promise<void> {
  const refusal = refusalMessage(await tapirCall(port, command, parameters, timeoutMs));
  if (refusal !== null) throw new ArchicadBridgeError('command_failed', command, refusal);
}

function failureOf(error: unknown, fallback: string) {
  const failure = archicadEditFailure(error);
  if (failure.status !== 'failed') return failure;
  const text = error instanceof ArchicadBridgeError ? error.reason : failure.message;
  return { ...failure, message: text || fallback };
}

async function chooseFile(
  dialogs: ShellDialogs,
  window: ShellWindow | null,
  file: string,
  action: 'new' | 'open' | 'saveAs',
): Promise<string | null> {
  const folder = dirname(file);
  if (action === 'open') {
    const [chosen] = await dialogs.open(window, {
      title: 'Open in Archicad',
      defaultPath: folder,
      filters: FILTERS,
      files: true,
      folders: false,
      several: false,
      createFolder: false,
    });
    return chosen ?? null;
  }
  const title = action === 'new' ? 'New Archicad project' : 'Save As';
  const name = action === 'new' ? 'Untitled.pln' : `${basename(file, extname(file))} copy.pln`;
  let defaultPath = join(folder, name);
  for (;;) {
    const chosen = await dialogs.save(window, { title, defaultPath, filters: FILTERS, confirmLabel: 'Save' });
    if (chosen === null || /\.pln$/i.test(chosen)) return chosen;
    defaultPath = `${chosen}.pln`;
    // The dialog has only asked about overwriting the name without the extension, so it has to ask again.
    if ((await kindAt(defaultPath)) === null) return defaultPath;
  }
}
