import type { GuestClick } from '../../shared/guestWire';
import { searchAddress } from '../../shared/searchAddress';
import type { WebView } from '../../shell/browser';
import type { MenuEntry } from '../../shell/shell';
import { becomesTab, isWebAddress } from './rules';

export interface MenuServices {
  openTab(address: string): void;
  openInSystem(address: string): void;
  /** Address of the search engine. */
  readonly webSearch: string;
}

type Section = readonly MenuEntry[];

const SEPARATOR: MenuEntry = { kind: 'separator' };
const SHOWN_SELECTION = 24;

/** Returns the context menu for the clicked link, image, text or page. */
export function browserContextMenu(
  view: WebView,
  click: GuestClick,
  services: MenuServices,
): readonly MenuEntry[] {
  const selection = click.selection.trim();
  const isOnPage = click.link === '' && click.media === 'none' && !click.isEditable && selection === '';
  const sections: readonly Section[] = [
    click.link === '' ? [] : linkSection(view, click.link, services),
    click.media === 'image' && click.source !== '' ? imageSection(view, click.source, services) : [],
    click.isEditable ? editSection(click) : selection === '' ? [] : selectionSection(selection, services),
    isOnPage ? pageSection(view) : [],
    [item('Inspect', () => view.inspect())],
  ];
  return sections
    .filter((section) => section.length > 0)
    .flatMap((section, index) => (index === 0 ? section : [SEPARATOR, ...section]));
}

function linkSection(view: WebView, link: string, services: MenuServices): Section {
  return [
    item('Open Link in New Tab', () => services.openTab(link), becomesTab(link)),
    item('Open Link in System Browser', () => services.openInSystem(link), isWebAddress(link)),
    item('Copy Link Address', () => view.copyText(link)),
  ];
}

function imageSection(view: WebView, source: string, { openTab }: MenuServices): Section {
  return [
    item('Open Image in New Tab', () => openTab(source), becomesTab(source)),
    item('Copy Image', () => view.copyImage()),
    item('Copy Image Address', () => view.copyText(source)),
  ];
}

function editSection({ edits }: GuestClick): Section {
  const edit = (role: GuestClick['edits'][number]): MenuEntry => ({
    kind: 'edit',
    role,
    enabled: edits.includes(role),
  });
  return [
    ...(['undo', 'redo'] as const).map(edit),
    SEPARATOR,
    ...(['cut', 'copy', 'paste', 'select-all'] as const).map(edit),
  ];
}

function selectionSection(selection: string, { openTab, webSearch }: MenuServices): Section {
  const isLong = selection.length > SHOWN_SELECTION;
  const shown = isLong ? `${selection.slice(0, SHOWN_SELECTION)}…` : selection;
  return [
    { kind: 'edit', role: 'copy', enabled: true },
    item(`Search the Web for “${shown}”`, () => openTab(searchAddress(webSearch, selection))),
  ];
}

function pageSection(view: WebView): Section {
  return [
    item('Back', () => view.goBack(), view.canGoBack),
    item('Forward', () => view.goForward(), view.canGoForward),
    item('Reload', () => view.reload()),
  ];
}

function item(label: string, run: () => void, enabled = true): MenuEntry {
  return { kind: 'item', label, run, enabled };
}
