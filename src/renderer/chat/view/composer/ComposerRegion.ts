import type { PickedFile } from '../../../../shared/records/files';
import { makeFileChip } from './fileChip';
import { type RegionContent, readRegion, serializeComposer } from './serializeComposer';

const EMPTY: RegionContent = {
  text: '',
  filePaths: [],
  commands: [],
  tools: { web_search: false, computer_use: false, image_generation: false },
};

/**
 * The editable text of a message. The browser edits it, with the chips as unbroken pieces; this reads what it
 * says after each edit and writes what comes from elsewhere.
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

  /** Takes a draft that was changed elsewhere. Text that was only added keeps the chips. */
  applyDraft(draft: string): void {
    const { text } = this.#content;
    if (this.#filled && draft === text) return;
    if (this.#filled && draft.startsWith(text)) {
      this.#dropPlaceholder();
      this.element.append(draft.slice(text.length));
    } else {
      this.element.textContent = draft;
      this.#caret = null;
      // Nobody deleted these: the attachments that belong to the new draft came with it.
      this.#content = { ...this.#content, filePaths: [] };
    }
    this.#filled = true;
    this.sync();
    this.element.scrollTop = this.element.scrollHeight;
    if (document.activeElement === this.element) this.focusEnd();
  }

  insertText(text: string): void {
    // The editor's own insertion, so that it can be undone. As plain text it would make a block of each line
    // and take minutes for a long list.
    const escaped = text.replace(/\r\n?/g, '\n').replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`);
    document.execCommand('insertHTML', false, escaped);
    this.sync();
    this.#showCaret();
  }

  insertLineBreak(): void {
    document.execCommand('insertLineBreak');
    this.sync();
    this.#showCaret();
  }

  insertFileChip(file: PickedFile): void {
    const place = this.#insertionPoint();
    const space = document.createTextNode(' ');
    place.insertNode(space);
    place.insertNode(makeFileChip(file));
    this.#putCaret((range) => range.setStartAfter(space));
    this.sync();
  }

  /** Remembers the caret while it is in the region. */
  readonly followSelection = (): void => {
    const selection = document.getSelection();
    const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
    if (range && this.element.contains(range.commonAncestorContainer)) this.#caret = range.cloneRange();
  };

  focusEnd(): void {
    this.#putCaret((range) => {
      range.selectNodeContents(this.element);
      range.collapse(serializeComposer(this.element) === '' && !this.element.querySelector('[data-tool]'));
    });
  }

  #putCaret(place: (range: Range) => void): void {
    const range = document.createRange();
    place(range);
    range.collapse(true);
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
    this.#dropPlaceholder();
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
    return range;
  }

  /** The browser's line break that keeps an empty region one line high. */
  #dropPlaceholder(): void {
    if (this.element.textContent === '') this.element.replaceChildren();
  }
}
