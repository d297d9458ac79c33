import type { RevitCreateSpec, RevitSheetQuestion } from '../editorTypes';
import { sheetOfRecord } from '../store/readers';
import type { EditDesk } from './desk';

/**
 * Views on sheets in which the user has allowed annotations, keyed by view and document. Shared by all tabs.
 */
const confirmedSheets = new Set<string>();

/**
 * Asks once per view whether annotations may be added to its sheet. Resolves with true at once if no question
 * is needed.
 */
export function createSheetQuestions({
  store,
  src,
  owner,
}: EditDesk): (spec: RevitCreateSpec) => Promise<boolean> {
  const asking = new Map<number, Promise<boolean>>();
  // Closing the tab answers open questions with no.
  owner.own(() => {
    for (const dialog of store.getState().dialogs) {
      if (dialog.kind === 'sheetQuestion') dialog.resolve(false);
    }
  });

  async function ask(question: Omit<RevitSheetQuestion, 'kind' | 'resolve'>): Promise<boolean> {
    if (owner.ended) return false;
    const { openDialog, closeDialog } = store.getState();
    return new Promise((resolve) => {
      const dialog: RevitSheetQuestion = {
        kind: 'sheetQuestion',
        ...question,
        resolve(goesOn) {
          closeDialog(dialog);
          resolve(goesOn);
        },
      };
      openDialog(dialog);
    });
  }

  return async ({ annotation, viewId, label }) => {
    const pair = `${viewId}:${src}`;
    if (!annotation || typeof viewId !== 'number' || confirmedSheets.has(pair)) return true;
    const { views, viewPlans, plan } = store.getState();
    const record = views.find(({ id }) => id === viewId);
    const shown = [...viewPlans.values()].find((each) => each.viewId === viewId && each.status === 'ready');
    const story = plan?.stories.find(({ revitViewId }) => revitViewId === viewId);
    const sheet = sheetOfRecord(record) ?? shown?.sheet ?? story?.viewSheet;
    if (!sheet) return true;
    const open = asking.get(viewId);
    if (open) return open;
    const viewName = record?.name ?? shown?.viewName ?? story?.name ?? 'This view';
    const answer = ask({ viewName, sheet, label });
    asking.set(viewId, answer);
    const isConfirmed = await answer;
    asking.delete(viewId);
    if (isConfirmed) confirmedSheets.add(pair);
    return isConfirmed;
  };
}
