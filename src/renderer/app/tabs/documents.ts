import { toast } from 'sonner';
import { coreErrorMessage } from '../backend/coreErrorMessage';
import { kindOnDisk } from '../explorer/kindOnDisk';
import { baseName } from '../explorer/paths';
import { FolderStore } from '../folders/FolderStore';
import { cleanTarget, isOpenableTarget, isProgram, isWebAddress, isWholePath } from './targets';

export interface FileTabOptions {
  readonly title?: string;
  /** The chat, and the sub-agent in it, whose folders a relative name is looked for in. */
  readonly chatId?: string;
  readonly subagentId?: string | null;
}

/** Opens a file, a web address, or a file that the agent names by a relative path. */
export function openFileTab(target: string, options: FileTabOptions = {}): void {
  if (target.trim() === '') return;
  locate(target.trim(), options)
    .then(show)
    .catch((error: unknown) => toast.error(coreErrorMessage(error)));
}

/** False when the text names nothing that can be opened; then nothing happens. */
export function openLinkIfFile(text: string): boolean {
  const openable = isOpenableTarget(text);
  if (openable) openFileTab(text);
  return openable;
}

async function locate(target: string, { chatId, subagentId }: FileTabOptions): Promise<string> {
  // As it stands first: only running text has marks around a name.
  if (isWebAddress(target) || (isWholePath(target) && (await kindOnDisk(target)))) return target;
  const name = cleanTarget(target);
  if (isWebAddress(name) || isWholePath(name)) return name;
  for (const folder of await foldersOf(chatId, subagentId)) {
    const path = `${folder}/${name}`;
    if (await kindOnDisk(path)) return path;
  }
  throw new Error(`“${name}” is neither in the project nor among the chat’s files.`);
}

/** Where a file that the agent names only by a relative path may lie. */
async function foldersOf(chatId?: string, subagentId?: string | null): Promise<readonly string[]> {
  const project = FolderStore.getState().folder?.path;
  const chat = chatId ? await dolva.workspace.ensure(chatId).catch(() => null) : null;
  return [
    ...(chat && subagentId ? [`${chat.subagents}/${subagentId}`] : []),
    ...(chat ? [chat.outputs, chat.intermediate, chat.root] : []),
    ...(project ? [project] : []),
  ];
}

async function show(target: string): Promise<void> {
  if (isWebAddress(target)) {
    await dolva.app.openExternal(target);
    return;
  }
  const name = baseName(target);
  if (isProgram(target)) {
    // A click on a file, or on a name that the agent wrote, must not run anything.
    await dolva.app.showInFolder(target);
    toast.message(`“${name}” could run as a program, so here is its folder.`);
    return;
  }
  const refusal = await dolva.app.openPath(target);
  if (refusal) toast.error(`Could not open ${name} in the default app: ${refusal}`);
}
