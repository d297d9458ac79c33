import type { WordNode } from './wordFile';

/**
 * Takes values from parsed nodes to the elements that the library renders from them. Only class names get
 * through. A paragraph that continues on the next page becomes several elements.
 */
export class NodeMarks<Value> {
  readonly #values: Value[] = [];

  /** The name must be one that no style of a document has. */
  constructor(private readonly name: string) {}

  add(node: WordNode, value: Value): void {
    node.className = `${node.className ?? ''} ${this.name}-${this.#values.push(value) - 1}`;
  }

  /** Returns the marked elements with their values, in the order of the text, and removes the marks. */
  take(elements: readonly HTMLElement[]): readonly (readonly [element: HTMLElement, value: Value])[] {
    const start = `${this.name}-`;
    return elements
      .flatMap((element) => [...element.querySelectorAll<HTMLElement>(`[class*="${start}"]`)])
      .flatMap((element) => {
        const [mark = ''] = [...element.classList].filter((name) => name.startsWith(start));
        const value = this.#values[Number(mark.slice(start.length))];
        element.classList.remove(mark);
        return value === undefined ? [] : [[element, value] as const];
      });
  }
}
