import { guidOf } from '../../../../shared/cad/archicad/guids';
import type { ArchicadSelection } from '../../../../shared/cad/archicad/link';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { recordsOf } from '../../../../shared/read';
import { isHttpUrl } from '../../../app/tabs/tabKinds';
import { CoalescedTask } from '../../kit/CoalescedTask';
import { union } from '../../kit/ids';
import { readArchicad } from '../archicadReads';
import type { ArchicadEditorStore } from '../editorTypes';
import { selectionEchoActive } from '../store/readers';
import { ArchicadUiPrefs } from '../uiPrefs';

const MIRROR_DELAY_MS = 300;
/** Time in ms within which the core reports whether the user made a new selection in Archicad. */
const REPORT_MS = 1000;

/** Synchronises the selection between the editor and Archicad. */
export function mirrorSelection(store: ArchicadEditorStore): Stop {
  const state = () => store.getState();
  const { src } = state();
  const owner = new Owner(`selection of ${src}`);
  if (isHttpUrl(src)) return owner.end;
  const isOn = () => ArchicadUiPrefs.getState().mirrorSelection;
  let mirrored: readonly string[] = [];
  let latest = 0;
  /** Whether the selection that was sent has replaced those that Archicad reported before. */
  let isReplaced = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function isDue(): boolean {
    const { selected, selectionSource, live } = state();
    const isOurs = isOn() && selectionSource === 'editor' && live?.state === 'live';
    return isOurs && !isSameSelection(selected, mirrored);
  }

  /**
   * Archicad reports a new selection in several steps: first an empty selection, then the new elements one
   * after another. These reports are ignored, because they would change the selection in the editor.
   */
  function ignoreReportsOf(selected: readonly string[]): void {
    const { selectionEcho, holdSelectionEcho } = state();
    const held = selectionEcho && selectionEcho.until > Date.now() ? selectionEcho.ids : [];
    holdSelectionEcho(held && union(held, selected));
  }

  const sending = new CoalescedTask(async () => {
    if (!isDue()) return;
    const { selected } = state();
    mirrored = selected;
    ignoreReportsOf(selected);
    const request =
      selected.length > 0
        ? ({ route: 'select', body: { guids: selected } } as const)
        : ({ route: 'deselect', body: {} } as const);
    // The user didn't request this, so a failure isn't shown.
    await dolva.archicad.ui(src, request).catch(() => {});
    ignoreReportsOf(selected);
  });

  function scheduleSending(delay = MIRROR_DELAY_MS): void {
    clearTimeout(timer);
    if (isDue()) timer = setTimeout(() => void sending.run(), delay);
  }

  function noteReport({ guids }: ArchicadSelection): void {
    isReplaced = isSameSelection(guids, mirrored);
    // Archicad's selection may be newer than the one in the editor, which therefore waits to be sent. In the
    // meantime, `adoptSelection` can replace it.
    if (!isReplaced && !selectionEchoActive(state(), guids)) scheduleSending(REPORT_MS);
  }

  async function adoptSelection({ guids, truncated, sequence }: ArchicadSelection): Promise<void> {
    latest = sequence;
    // An incomplete selection is never shown, because the next edit would change only some of the elements.
    const all = truncated ? await readSelection(src) : guids;
    if (!all || latest !== sequence || owner.ended || !isOn()) return;
    // A selection that is being sent replaces whatever Archicad reports meanwhile.
    if (sending.isRunning || isReplaced) return;
    if (isSameSelection(all, mirrored) || selectionEchoActive(state(), all)) return;
    mirrored = all;
    state().setSelected(all, 'archicad');
  }

  owner.own(() => clearTimeout(timer));
  owner.own(
    store.subscribe((now, before) => {
      const changed =
        now.selected !== before.selected ||
        now.selectionSource !== before.selectionSource ||
        now.live?.state !== before.live?.state;
      if (changed) scheduleSending();
    }),
  );
  owner.own(ArchicadUiPrefs.subscribe(() => scheduleSending()));
  owner.own(
    dolva.models.onArchicadSelection((selection) => {
      if (selection.path !== src || !isOn()) return;
      if (selection.isByUser) void adoptSelection(selection);
      else noteReport(selection);
    }),
  );
  return owner.end;
}

async function readSelection(src: string): Promise<readonly string[] | null> {
  const answer = await readArchicad(src, 'GetSelectedElements');
  return answer && recordsOf(answer.elements).flatMap((entry) => guidOf(entry) ?? []);
}

function isSameSelection(a: readonly string[], b: readonly string[]): boolean {
  const known = new Set(b);
  return a.length === b.length && a.every((id) => known.has(id));
}
