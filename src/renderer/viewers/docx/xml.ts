/** Returns the value of an attribute whose prefix differs between programs. */
export const attributeOf = (element: Element, name: string): string | null =>
  [...element.attributes].find(({ localName }) => localName === name)?.value ?? null;

export const valOf = (element: Element | null | undefined): string | null =>
  element ? attributeOf(element, 'val') : null;

/** Whether a property of a text is set. Such properties are set if they have no value. */
export const isSet = (property: Element | null | undefined): boolean =>
  Boolean(property) && !/^(0|false|off)$/.test(valOf(property) ?? '');
