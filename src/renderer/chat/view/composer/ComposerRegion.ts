import type { CommandCatalog } from '../../../../shared/protocol/rest';
import type { PickedFile } from '../../../../shared/records/files';
import { textBlocks } from '../../../kit/text/textBlocks';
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

/** A range within a text node. */
export interface TextPlace {
  readonly node: Text;
  readonly start: number;
  readonly end: number;
}

/**
 * The editable text of a message. The browser edits it and treats each chip as a unit. This class reads the
 * content after each edit, and inserts what comes from elsewhere. The user's actions use the browser's
 * editing commands, so that they can be undone.
 */
export class ComposerRegion {
  #content = EMPTY;
  /** Whether the first draft has been inserted. */
  #filled = false;
  /** Last position of the caret, where content from outside is inserted. */
  #caret: Range | null = null;

  constructor(
    readonly element: HTMLElement,
    readonly onChange: (content: RegionContent, before: RegionContent) => void,
  ) {}

  /** Reads the content again after a change. */
  readonly sync = (): void => {
    const before = this.#content;
    this.#content = readRegion(this.element);
    this.onChange(this.#content, before);
  };

  /**
   * Shows a draft that was changed elsewhere, with its chips. If text was only added at the end, the rest is
   * left alone.
   */
  applyDraft(draft: Draft, catalog: CommandCatalog | null): void {
    const { text, commands, tools } = this.#content;
    const hasChips =
      commands.join() === draft.commands.join() && TOOL_IDS.every((id) => tools[id] === draft.tools[id]);
    if (this.#filled && hasChips && draft.text === text) {
      this.#nameCommands(catalog);
      return;
    }
    if (this.#filled && hasChips && text !== '' && draft.text.startsWith(text)) {
      // Removes the browser's own line break at the end, which would become part of the text.
      if (this.element.lastChild?.nodeName === 'BR') this.element.lastChild.remove();
      this.element.append(draft.text.slice(text.length));
    } else {
      this.element.replaceChildren(...drawDraft(draft, catalog));
      this.#caret = null;
      // Keeps the old chips from being reported as deleted: the new draft comes with its own attachments and
      // commands.
      this.#content = EMPTY;
    }
    this.#filled = true;
    this.sync();
    this.element.scrollTop = this.element.scrollHeight;
    if (document.activeElement === this.element) this.focusEnd();
  }

  /** Inserts a text. If it was copied from a message, its chips are restored. */
  paste(text: string): void {
    const copied = copiedMarkup(text);
    if (copied !== null) {
      this.#insertMarkup(copied);
      return;
    }
    const lines = text.replace(/\r\n?/g, '\n');
    // Inserted as HTML. As plain text, the editor would create a block for each line, which takes minutes for
    // a long list.
    const blocks = textBlocks(lines.replace(/\n$/, '')).map((block) =>
      block.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`),
    );
    // Comments keep a long text in several nodes. After a key, the browser only measures the changed one again.
    this.#insertMarkup(blocks.join('<!---->'));
    // Rows of a spreadsheet end with a line break. The caret only moves below them if it is inserted as one.
    if (lines.endsWith('\n')) this.insertLineBreak();
  }

  insertLineBreak(): void {
    document.execCommand('insertLineBreak');
    this.#showCaret();
  }

  /** Inserts a file at the last position of the caret. */
  insertFile(file: PickedFile): void {
    // The browser reports each new caret later, and the user may be typing, or another file may follow.
    this.followSelection();
    this.#select(this.#insertionPoint());
    this.#insertMarkup(`${makeFileChip(file).outerHTML} `);
  }

  /** Replaces a part of the text with a chip. A message contains each tool only once. */
  replaceByChip({ node, start, end }: TextPlace, chip: HTMLElement): void {
    const place = document.createRange();
    place.setStart(node, start);
    place.setEnd(node, Math.min(end, node.length));
    const { tool } = chip.dataset;
    for (const old of tool ? this.element.querySelectorAll(`[data-tool="${tool}"]`) : []) this.#delete(old);
    this.#select(place);
    this.#insertMarkup(`${chip.outerHTML} `);
  }

  /** Stores the position of the caret while it is in the region. */
  readonly followSelection = (): void => {
    const selection = document.getSelection();
    const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
    if (range && this.element.contains(range.commonAncestorContainer)) this.#caret = range.cloneRange();
  };

  /**
   * Returns the caret to its last position when the region gets the focus. The browser would set it to the
   * start of the text, for example after a dialog. A click moves the caret afterwards.
   */
  readonly restoreCaret = (): void => {
    const selection = document.getSelection();
    const isMoved = selection?.isCollapsed && this.element.contains(selection.anchorNode);
    if (isMoved && this.#caret && this.element.contains(this.#caret.commonAncestorContainer)) {
      this.#select(this.#caret);
    }
  };

  focusEnd(): void {
    const range = document.createRange();
    range.selectNodeContents(this.element);
    range.collapse(serializeComposer(this.element) === '' && !this.element.querySelector('[data-tool]'));
    this.#select(range);
  }

  /** Shows the names of the commands if they load after the draft. */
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
    // An editor for plain text would only keep the text of a chip.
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

  /** Scrolls the caret into view, because the editing commands may leave it below the lower edge. */
  #showCaret(): void {
    const selection = document.getSelection();
    if (!selection?.rangeCount) return;
    const caret = selection.getRangeAt(0);
    const rest = caret.cloneRange();
    rest.setEnd(this.element, this.element.childNodes.length);
    const below = caret.getBoundingClientRect().bottom - this.element.getBoundingClientRect().bottom;
    // A caret on an empty last line has no position that could be measured.
    if (rest.toString().trim() === '') this.element.scrollTop = this.element.scrollHeight;
    else if (below > 0) this.element.scrollTop += below;
  }

  /** Returns the last position of the caret, moved behind a chip that contains it, or the end of the text. */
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
