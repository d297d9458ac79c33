import type { CommandCatalog } from '../../../../shared/protocol/rest';
import type { PickedFile } from '../../../../shared/records/files';
import { findCatalogCommand } from '../slash/matchCommands';
import { makeCommandChip, makeFileChip } from './chips';
import { copiedMarkup } from './copySelection';
import { type Draft, drawDraft } from './drawDraft';
import { type RegionContent, readRegion, serializeComposer, TOOL_IDS } from './serializeComposer';

const EMPTY: RegionContent = {
  text: '',
  filePaths: [],
  commands: [],
  tools: { web_search: false, computer_use: false, image_generation: false },
};

/** A part of one text node. */
export interface TextPlace {
  readonly node: Text;
  readonly start: number;
  readonly end: number;
}

/**
 * The editable text of a message. The browser edits it, with the chips as unbroken pieces; this reads what it
 * says after each edit and writes what comes from elsewhere. Whatever the person does goes through the
 * browser's own commands, so that it can be undone.
 */
export class ComposerRegion {
  #content = EMPTY;
  /** False until the first draft was put in. */
  #filled = false;
  /** Where the caret was last, for what is inserted from outside. */
  #caret: Range | null = null;

  constructor(
    readonly element: HTMLElement,
    readonly onChange: (content: RegionContent, before: RegionContent) => void,
  ) {}

  /** Reads the region again, after anything that changed it. */
  readonly sync = (): void => {
    const before = this.#content;
    this.#content = readRegion(this.element);
    this.onChange(this.#content, before);
  };

  /** Takes a draft that was changed elsewhere, with its chips. Text that was only added leaves the rest alone. */
  applyDraft(draft: Draft, catalog: CommandCatalog | null): void {
    const { text, commands, tools } = this.#content;
    const hasChips =
      commands.join() === draft.commands.join() && TOOL_IDS.every((id) => tools[id] === draft.tools[id]);
    if (this.#filled && hasChips && draft.text === text) {
      this.#nameCommands(catalog);
      return;
    }
    if (this.#filled && hasChips && draft.text.startsWith(text)) {
      // The browser's own line break, which would now count.
      if (this.element.lastChild?.nodeName === 'BR') this.element.lastChild.remove();
      this.element.append(draft.text.slice(text.length));
    } else {
      this.element.replaceChildren(...drawDraft(draft, catalog));
      this.#caret = null;
      // Nobody deleted these: the attachments and commands that belong to the new draft came with it.
      this.#content = EMPTY;
    }
    this.#filled = true;
    this.sync();
    this.element.scrollTop = this.element.scrollHeight;
    if (document.activeElement === this.element) this.focusEnd();
  }

  /** Also brings back the chips, where the text was copied out of a message. */
  paste(text: string): void {
    const copied = copiedMarkup(text);
    if (copied !== null) this.#insertMarkup(copied);
    // As plain text the editor would make a block of each line and take minutes for a long list.
    else this.#insert(text.replace(/\r\n?/g, '\n').replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`));
  }

  insertLineBreak(): void {
    document.execCommand('insertLineBreak');
    this.#showCaret();
  }

  /** Puts a file where the caret was last. */
  insertFile(file: PickedFile): void {
    this.#select(this.#insertionPoint());
    this.#insertMarkup(`${makeFileChip(file).outerHTML} `);
    // The browser reports the new caret later, when the next file may be in already.
    this.followSelection();
  }

  /** Puts a chip in the place of a text. A tool stands in a message once. */
  replaceByChip({ node, start, end }: TextPlace, chip: HTMLElement): void {
    const place = document.createRange();
    place.setStart(node, start);
    place.setEnd(node, Math.min(end, node.length));
    const { tool } = chip.dataset;
    for (const old of tool ? this.element.querySelectorAll(`[data-tool="${tool}"]`) : []) this.#delete(old);
    this.#select(place);
    this.#insertMarkup(`${chip.outerHTML} `);
  }

  /** Remembers the caret while it is in the region. */
  readonly followSelection = (): void => {
    const selection = document.getSelection();
    const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
    if (range && this.element.contains(range.commonAncestorContainer)) this.#caret = range.cloneRange();
  };

  focusEnd(): void {
    const range = document.createRange();
    range.selectNodeContents(this.element);
    range.collapse(serializeComposer(this.element) === '' && !this.element.querySelector('[data-tool]'));
    this.#select(range);
  }

  /** The names may come after the draft. */
  #nameCommands(catalog: CommandCatalog | null): void {
    for (const chip of this.element.querySelectorAll<HTMLElement>('[data-command]')) {
      const { command: id = '' } = chip.dataset;
      const found = chip.textContent === `/${id}` && findCatalogCommand(catalog, id);
      if (found) chip.replaceWith(makeCommandChip(found.command, 'command'));
    }
  }

  #delete(chip: Element): void {
    const range = document.createRange();
    range.selectNode(chip);
    this.#select(range);
    document.execCommand('delete');
  }

  #insertMarkup(html: string): void {
    const { contentEditable } = this.element;
    // Of anything but text, an editor of plain text keeps only the words.
    this.element.contentEditable = 'true';
    this.#insert(html);
    this.element.contentEditable = contentEditable;
  }

  #insert(html: string): void {
    document.execCommand('insertHTML', false, html);
    this.#showCaret();
  }

  #select(range: Range): void {
    this.element.focus({ preventScroll: true });
    const selection = document.getSelection();
    selection?.removeAllRanges();
    selection?.addRange(range);
    this.#caret = range.cloneRange();
  }

  /** The editor's own commands may push the caret out at the lower edge, and leave it there. */
  #showCaret(): void {
    const selection = document.getSelection();
    if (!selection?.rangeCount) return;
    const caret = selection.getRangeAt(0);
    const rest = caret.cloneRange();
    rest.setEnd(this.element, this.element.childNodes.length);
    const below = caret.getBoundingClientRect().bottom - this.element.getBoundingClientRect().bottom;
    // On an empty last line a caret has no place that could be measured.
    if (rest.toString().trim() === '') this.element.scrollTop = this.element.scrollHeight;
    else if (below > 0) this.element.scrollTop += below;
  }

  /** At the last caret, behind a chip rather than in it; without a caret at the end. */
  #insertionPoint(): Range {
    const range = document.createRange();
    const caret = this.#caret;
    if (caret && this.element.contains(caret.endContainer)) {
      range.setStart(caret.endContainer, caret.endOffset);
    } else {
      range.selectNodeContents(this.element);
      range.collapse(false);
    }
    const { startContainer } = range;
    const around = startContainer instanceof Element ? startContainer : startContainer.parentElement;
    const chip = around?.closest('[contenteditable="false"]');
    if (chip) range.setStartAfter(chip);
    range.collapse(true);
    return range;
  }
}
