import { basename } from 'node:path';
import type { NotHeld } from '../cad/DocumentHolders';
import { sameDocument } from '../cad/documents';
import { type ArchicadWait, archicadWaitOf } from './bridge';
import type { ArchicadInstance } from './instances';

export const TAPIR_MISSING =
  'The Archicad plugin is not loaded in this Archicad. Enable it in Settings → Plugins and restart Archicad.';
export const ARCHICAD_RUN_BUSY =
  'A Dolva chat is still working in this Archicad project. Wait for the run to finish or stop it in the chat, then retry.';
export const AGENT_AT_WORK = 'Dolva is working in this project: the plan is updated when it has finished.';

/** Returns the reason why a project can't be used right now. */
export const notOpenMessage = (held: NotHeld): string =>
  held.status === 'closed' ? 'The project is not open in Archicad.' : held.message;

/** Returns the reason why a project can't be read right now, for reads that continue automatically. */
export function readingWaitsMessage(held: NotHeld): string {
  switch (held.status) {
    case 'closed':
      return notOpenMessage(held);
    case 'waiting':
      return 'Archicad is showing a dialog or waiting for input: answer it in Archicad, and loading goes on.';
    case 'unreachable':
      return 'Archicad does not answer: it is probably busy with a long task. Loading goes on when it has finished.';
  }
}

export const ANSWER_DIALOG =
  'Archicad is showing a dialog or waiting for input: answer it in Archicad, then try again.';
export const LONG_TASK_RUNS =
  'Archicad does not answer: it is probably busy with a long task. Wait until it has finished, then try again.';

export const SLOW_SCAN_HINT =
  'An open Archicad is slow to answer: it is probably busy with a long task, such as saving, exporting or opening a project. Dolva waits for its answer; nothing to do unless Archicad shows a question.';
export const EARLIER_LAUNCH_HINT =
  'Archicad was already started for this project and is still on its way, so Dolva waits for that one instead of starting another. If nothing changes, switch to Archicad: it may be showing a question.';
export const UNKNOWN_START_HINT =
  'Dolva found no Archicad on this computer. It waits a moment, because the system may still start one.';
export const RESTART_HINT =
  'Archicad closed before the project was open (it quit or crashed), so Dolva is starting it again. After a crash Archicad usually asks about recovering unsaved work when it starts: switch to Archicad and answer it, and the project opens.';

/** Time in ms after which an Archicad that starts without responding may be showing a dialog. */
const QUIET_START_MS = 45_000;

const LONG_TASK: ArchicadWait = { reason: 'task', dialog: null };

const dialogSuffix = ({ dialog }: ArchicadWait): string => (dialog ? ` (“${dialog}”)` : '');

/** Explains what an Archicad that accepts no requests is waiting for, and what the user can do. */
function archicadWaitHint(wait: ArchicadWait, subject = 'Archicad'): string {
  switch (wait.reason) {
    case 'dialog':
      return `${subject} has a dialog open${dialogSuffix(wait)} and takes no requests until it is closed. Switch to Archicad and close or answer the dialog: loading goes on by itself.`;
    case 'input':
      return `${subject} is in the middle of a command and waits for a click or a key. Switch to Archicad and finish the command or press Esc: loading goes on by itself.`;
    case 'task':
      return `${subject} is busy with a long task, such as saving, exporting, publishing or opening a project. Loading goes on by itself when it has finished. If Archicad shows a question, answer it.`;
  }
}

/**
 * Explains why Archicad interrupted an activity such as "reading the plan". Returns null if there was another
 * reason.
 */
export function archicadRefusalAdvice(message: string, activity: string): string | null {
  if (/no open project/i.test(message)) {
    return `The project was closed in Archicad while Dolva was ${activity}. Open it in Archicad again: loading goes on by itself.`;
  }
  if (!/invalid program status|modal dialog|user input/i.test(message)) return null;
  const wait = archicadWaitOf(message);
  return wait.reason === 'input'
    ? `A command was started in Archicad while Dolva was ${activity}, and Archicad takes no requests until it ends. Finish the command or press Esc in Archicad: loading goes on by itself.`
    : `A dialog${dialogSuffix(wait)} was opened in Archicad while Dolva was ${activity}, and Archicad takes no requests while it is open. Close the dialog in Archicad: loading goes on by itself.`;
}

export interface WaitTexts {
  /** Shown with the waiting time in seconds after it. */
  readonly title: string;
  readonly hint: string;
}

/** Returns the texts for the wait until Archicad can report whether it has the project open. */
export function busyTexts(
  instances: readonly ArchicadInstance[],
  path: string,
): WaitTexts & { readonly gaveUp: string } {
  const busy = instances.find((instance) => instance.busy);
  if (!busy) {
    return {
      title: 'Waiting for Archicad to start',
      hint: 'Archicad is running but does not answer yet. It is probably still starting, or it is showing a question at startup (a licence, the recovery of unsaved work, an update). Switch to Archicad: if it shows a question, answer it, and loading goes on by itself.',
      gaveUp:
        'Archicad is running but has not answered for 3 minutes. It may still be starting, or it is waiting for an answer to a question: switch to Archicad and check, then retry.',
    };
  }
  const { wait, lastProject } = busy;
  const subject = lastProject?.name
    ? `The Archicad with ${lastProject.name} open`
    : instances.length > 1
      ? 'One of the open Archicads'
      : 'Archicad';
  const { title, state, action } = BUSY[wait?.reason ?? 'task'];
  const isThisFile = sameDocument(lastProject?.path, path);
  const also = isThisFile
    ? ''
    : ` Until then Dolva cannot ask it whether ${basename(path)} is already open there.`;
  return {
    title,
    hint: archicadWaitHint(wait ?? LONG_TASK, subject) + also,
    gaveUp: `${subject} ${state}${dialogSuffix(wait ?? LONG_TASK)} for 3 minutes, so Dolva could not reach it. ${action}, then retry.`,
  };
}

const BUSY = {
  dialog: {
    title: 'Archicad has a dialog open: waiting',
    state: 'has had a dialog open',
    action: 'Close or answer the dialog in Archicad',
  },
  input: {
    title: 'Archicad is in the middle of a command: waiting',
    state: 'has been in the middle of a command',
    action: 'Finish the command or press Esc in Archicad',
  },
  task: {
    title: 'Archicad is busy: waiting',
    state: 'has been busy with a long task',
    action: 'Wait for Archicad to finish what it is doing',
  },
} as const;

/** Returns the texts for the wait until a newly started Archicad has opened the project. */
export function openingTexts(
  launched: ArchicadInstance | null,
  fileName: string,
  { sinceLaunchMs, isRelaunch }: { readonly sinceLaunchMs: number; readonly isRelaunch: boolean },
): WaitTexts {
  const title = `Waiting for Archicad to open ${fileName}`;
  if (!launched) {
    if (isRelaunch) return { title, hint: RESTART_HINT };
    const started =
      'Archicad is starting in the background. That takes a minute or two, longer for a large project.';
    const quiet =
      ' If nothing changes, switch to Archicad: it may be showing a question (a licence, the recovery of unsaved work, an update), and answering it lets the project open.';
    return { title, hint: sinceLaunchMs > QUIET_START_MS ? started + quiet : started };
  }
  const { wait, busy, tapir, projectName, projectPath } = launched;
  if (wait?.reason === 'dialog') {
    return {
      title: `Archicad needs an answer before it opens ${fileName}`,
      hint: `Archicad is showing a dialog${dialogSuffix(wait)} and opens the project only after it is answered. Switch to Archicad and answer it: loading goes on by itself.`,
    };
  }
  if (wait?.reason === 'input') return { title, hint: archicadWaitHint(wait) };
  const other = projectName ?? (projectPath && basename(projectPath));
  if (!busy && other) {
    return {
      title,
      hint: `The Archicad that started has ${other} open, not ${fileName}. If it does not switch by itself, open ${fileName} in Archicad.`,
    };
  }
  return {
    title,
    hint: tapir
      ? `Archicad has started and is opening ${fileName}. Nothing to do: the plan is read as soon as the project is open. If Archicad shows a question, answer it.`
      : 'Archicad has started, but the Archicad plugin in it has not answered yet.',
  };
}

export function openingFailure(launched: ArchicadInstance | null, fileName: string): string {
  const begin = `Archicad did not finish opening ${fileName} within 4 minutes`;
  return launched?.wait?.reason === 'dialog'
    ? `${begin}: it is still waiting for an answer in a dialog${dialogSuffix(launched.wait)}. Switch to Archicad and answer it, then retry.`
    : `${begin}. It may be waiting for an answer in a dialog: deal with it in Archicad, then retry.`;
}
