/**
 * A blank before a punctuation mark that ends something. Code is matched first and kept as it is, and so is
 * a mark that begins a name: neither `find . -name` nor "save it as .ifc" may lose its blank.
 */
const CODE_OR_GAP = /(```[\s\S]*?(?:```|$)|`[^`\n]+`)|(?<=\S)[ \t]+([.,;:!?])(?![\w/\\])/g;

/**
 * Removes the marks with which the agent refers to its sources, and closes the gaps they leave. A line's
 * indentation stays, since lists and code are nested by it.
 */
export function stripCitations(text: string | null | undefined): string {
  if (!text) return '';
  return (
    text
      .replace(/\uE200cite[\s\S]*?\uE201/g, '')
      // A mark that is still streaming in.
      .replace(/\uE200[\s\S]*$/, '')
      .replace(/【cite】\s*turn\d+(?:view|search|file)\d+\s*【/g, '')
      .replace(/[\uE000-\uF8FF]/g, '')
      .replace(/(?<=\S)[ \t]{2,}/g, ' ')
      .replace(CODE_OR_GAP, (_gap, code?: string, mark?: string) => code ?? mark ?? '')
  );
}
