/**
 * A Word file as `docx-preview` has parsed it. The library exports no types for it, so these only name what is
 * changed before the file is drawn.
 */
export interface WordFile {
  readonly parts: readonly WordPart[];
  readonly stylesPart?: WordPart & { readonly styles: WordStyle[] };
  readonly themePart?: {
    readonly theme?: {
      readonly fontScheme?: Readonly<Record<'majorFont' | 'minorFont', ThemeFont | undefined>>;
    };
  };
  readonly fontTablePart?: { readonly fonts: readonly { readonly name: string; readonly family?: string }[] };
  readonly settingsPart?: WordPart & { readonly settings: { readonly defaultTabStop?: string } };
}

interface ThemeFont {
  latinTypeface?: string | null;
}

/** The text, the headers, the notes and other parts, each a file in the package. */
export interface WordPart {
  /** Kept because of the option `keepOrigin`. */
  readonly _xmlDocument: XMLDocument;
  /** Reads the part again, after its XML has been changed. */
  parseXml(root: Element): void;
  /** Content of the text. */
  readonly body?: WordNode;
  /** Content of a header or footer. */
  readonly rootElement?: WordNode;
  readonly notes?: readonly WordNode[];
}

export interface WordNode {
  readonly type: string;
  /** Id of the comment or note that a reference names. */
  readonly id?: string;
  readonly children?: readonly WordNode[];
  className?: string;
  readonly styleName?: string;
  /** Whether a run is raised or lowered, as `sup` or `sub`. */
  verticalAlign?: string;
  numbering?: Numbering;
  readonly tabs?: readonly WordTab[];
  /** Properties of the section that ends with this paragraph. */
  readonly sectionProps?: WordSection;
  /** Properties of the last section, if this is the text. */
  readonly props?: WordSection;
  /** Format of the mark at the end of a paragraph. */
  readonly runProps?: { readonly fontSize?: string };
  /** Style of the element. Lengths are in points, such as `72.00pt`. */
  cssStyle?: Record<string, string | undefined>;
  /** Id of the file of a picture. */
  src?: string | null;
  /** Parts of the width and height that are cut off on the left, top, right and bottom of a picture. */
  srcRect?: readonly [number, number, number, number] | null;
  /** Clockwise rotation of a picture in degrees. */
  rotation?: number;
}

/** The list and the level that a paragraph or a style names. */
export interface Numbering {
  readonly id?: string;
  readonly level?: number;
}

export interface WordSection {
  /** How the section begins, such as `continuous`. It begins on a new page by default. */
  readonly type?: string;
  readonly pageSize?: { readonly width?: string; readonly height?: string };
}

/** Tab stop of a paragraph or a style. */
export interface WordTab {
  /** Distance from the margin, such as `72.00pt`. */
  readonly position: string;
  /** Alignment such as `right`, or `clear` to remove the stop of a style. */
  readonly style: string;
  /** What fills the space, such as `dot`. */
  readonly leader?: string | null;
}

export interface WordStyle {
  readonly id: string | null;
  readonly name?: string | null;
  /** Class of the elements in this style, set when the document is rendered. */
  readonly cssName?: string;
  readonly basedOn: string | null;
  /** Name of the elements that the style is for, or null if it is for the whole document. */
  readonly target: string | null;
  /** Style for texts that has the same format as this style for paragraphs. */
  linked?: string | null;
  /** Style sheets for the element and for others in it, which are named by the target. */
  styles: readonly WordFormat[];
  readonly paragraphProps?: { readonly numbering?: Numbering; readonly tabs?: readonly WordTab[] };
}

export interface WordFormat {
  readonly target: string | null;
  readonly values: Record<string, string | undefined>;
}

/** Returns everything in a part, in the order of the text. */
export function* nodesOf({ body, rootElement, notes = [] }: WordPart): Generator<WordNode> {
  for (const node of [body, rootElement, ...notes]) if (node) yield* nodesIn(node);
}

function* nodesIn(node: WordNode): Generator<WordNode> {
  yield node;
  for (const child of node.children ?? []) yield* nodesIn(child);
}

/** Returns a function that finds a style and those on which it is based, beginning with the most general one. */
export function lineageReader(styles: readonly WordStyle[] = []) {
  const byId = new Map(styles.map((style) => [style.id, style]));
  return (id: string | null = null): readonly WordStyle[] => {
    const found: WordStyle[] = [];
    // Two styles could be based on each other.
    for (let style = byId.get(id); style && !found.includes(style); style = byId.get(style.basedOn)) {
      found.unshift(style);
    }
    return found;
  };
}
