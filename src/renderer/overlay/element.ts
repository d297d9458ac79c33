/** Creates an element of the overlay. The styles only use its class name. */
export function element(name: string, ...content: readonly (Node | string)[]): HTMLElement {
  const made = document.createElement('div');
  made.className = name;
  made.append(...content);
  return made;
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

export function placeAt(piece: HTMLElement, { x, y }: Point): void {
  piece.style.transform = `translate(${x}px, ${y}px)`;
}
