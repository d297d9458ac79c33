import { createHash, randomBytes } from 'node:crypto';
import { type CategoryId, type Element, type ElementType, isPlaced, type Shape } from './elements';

/** One step of Revit's undo list. */
interface Transaction {
  readonly name: string;
  readonly before: readonly (readonly [id: number, element: Element | undefined])[];
  readonly types: readonly ElementType[];
}

export interface ChangeSet {
  readonly counter: number;
  readonly revision: string;
  readonly at: string;
  readonly source: 'editor' | 'agent' | 'revit';
  readonly added: readonly number[];
  readonly modified: readonly number[];
  readonly deleted: readonly number[];
  readonly transaction: string;
  readonly operation: 'TransactionCommitted' | 'TransactionUndone' | 'TransactionRedone';
}

type NewElement = Pick<Element, 'category' | 'shape'> & Partial<Omit<Element, 'id' | 'uniqueId' | 'version'>>;

/** Contents of a saved file. */
export interface Content {
  readonly types: readonly ElementType[];
  readonly elements: readonly Element[];
  readonly nextId: number;
  readonly saves: number;
}

const SETS_KEPT = 200;
const FIRST_ID = 300_001;

/** An open project with its elements and its undo history. */
export class Document {
  readonly serial: number;
  /** Id of the session, which is new each time the document is opened. */
  readonly session = randomBytes(4).toString('hex');
  path: string;
  title: string;
  isWorkshared = false;
  /** Time in ms since 1970. */
  savedAt: number | null = null;
  syncedAt: number | null = null;
  saves = 1;
  /** Value of `counter` at the last save. */
  savedCounter = 0;
  /** Whether the document was opened only for reading, without showing it to the user. */
  isBackground = false;
  isModified = false;
  counter = 0;
  /** Id of the view that is shown. */
  activeView: number | null = null;
  selection: readonly number[] = [];
  /** Types in the order in which they were created. */
  types: readonly ElementType[] = [];
  sets: readonly ChangeSet[] = [];

  /** Number of times that any element was stored or deleted, also during a change. */
  edits = 0;

  private readonly all = new Map<number, Element>();
  private readonly hosted = new Map<number, Set<number>>();
  private readonly byCategory = new Map<CategoryId, Set<number>>();
  private undoable: readonly Transaction[] = [];
  private redoable: readonly Transaction[] = [];
  private before: Map<number, Element | undefined> | null = null;
  private nextId = FIRST_ID;

  constructor(path: string, title: string, serial: number) {
    this.path = path;
    this.title = title;
    this.serial = serial;
  }

  get revision(): string {
    const digest = createHash('sha1').update(`${this.session} ${this.counter}`).digest('hex').slice(0, 8);
    return `${this.session}.${this.counter}.${digest}`;
  }

  get elements(): ReadonlyMap<number, Element> {
    return this.all;
  }

  hostedBy(id: number): readonly Element[] {
    return [...(this.hosted.get(id) ?? [])].flatMap((other) => this.all.get(other) ?? []);
  }

  typeOf({ type }: Element): ElementType | null {
    return this.types.find(({ id }) => id === type) ?? null;
  }

  /** Returns the type with this family and name, and creates it if it doesn't exist. */
  typeFor(type: Pick<ElementType, 'category' | 'family' | 'name'> & Partial<ElementType>): ElementType {
    const { category, family, name } = type;
    const ofCategory = this.types.filter((other) => other.category === category);
    const known = ofCategory.find((other) => other.family === family && other.name === name);
    if (known) return known;
    const made = { placement: null, dims: {}, ...type, id: this.nextId, isDefault: ofCategory.length === 0 };
    this.nextId += 1;
    this.types = [...this.types, made];
    return made;
  }

  /** Changes a type, and with it all its elements. */
  putType(type: ElementType): void {
    this.types = this.types.map((other) => (other.id === type.id ? type : other));
    for (const element of [...this.all.values()]) if (element.type === type.id) this.put(element);
  }

  /** Returns the levels, lowest first. */
  levels(): readonly (Element & { readonly shape: Extract<Shape, { kind: 'level' }> })[] {
    return this.ofKind('level').toSorted((a, b) => a.shape.elevation - b.shape.elevation || a.id - b.id);
  }

  views(): readonly (Element & { readonly shape: Extract<Shape, { kind: 'view' }> })[] {
    return this.ofKind('view');
  }

  elevationOf(level: number | null): number {
    const shape = level === null ? undefined : this.all.get(level)?.shape;
    return shape?.kind === 'level' ? shape.elevation : 0;
  }

  private ofKind<Kind extends 'level' | 'view'>(kind: Kind) {
    const categoriesOfKind: readonly CategoryId[] =
      kind === 'level' ? ['OST_Levels'] : ['OST_Views', 'OST_Sheets'];
    return categoriesOfKind.flatMap((category) =>
      [...(this.byCategory.get(category) ?? [])].flatMap((id) => {
        const element = this.all.get(id);
        return element && element.shape.kind === kind
          ? [element as Element & { readonly shape: Extract<Shape, { kind: Kind }> }]
          : [];
      }),
    );
  }

  /** Runs `work` as one undo step. If it throws, all its changes are reverted. */
  change(transaction: string, source: ChangeSet['source'], work: () => void): ChangeSet | null {
    if (this.before) throw new Error('a change is under way');
    const before = new Map<number, Element | undefined>();
    const { types } = this;
    this.before = before;
    this.counter += 1;
    try {
      work();
    } catch (error) {
      this.restore({ before: [...before], types });
      this.counter -= 1;
      throw error;
    } finally {
      this.before = null;
    }
    if (before.size === 0 && types === this.types) {
      this.counter -= 1;
      return null;
    }
    const step = { name: transaction, before: [...before], types };
    this.undoable = [...this.undoable, step];
    this.redoable = [];
    return this.note(step, source, 'TransactionCommitted');
  }

  /** Undoes the last step. Returns null if there is none. */
  undo(source: ChangeSet['source']): ChangeSet | null {
    const step = this.undoable.at(-1);
    if (!step) return null;
    this.undoable = this.undoable.slice(0, -1);
    const undone = this.step(step);
    this.redoable = [...this.redoable, undone];
    return this.note(undone, source, 'TransactionUndone');
  }

  redo(source: ChangeSet['source']): ChangeSet | null {
    const step = this.redoable.at(-1);
    if (!step) return null;
    this.redoable = this.redoable.slice(0, -1);
    const redone = this.step(step);
    this.undoable = [...this.undoable, redone];
    return this.note(redone, source, 'TransactionRedone');
  }

  get canUndo(): boolean {
    return this.undoable.length > 0;
  }

  get canRedo(): boolean {
    return this.redoable.length > 0;
  }

  /** Returns the current contents, for saving. */
  content(): Content {
    const { types, nextId, saves } = this;
    return { types, elements: [...this.all.values()], nextId, saves };
  }

  fill({ types, elements, nextId, saves }: Content): void {
    [this.types, this.nextId, this.saves] = [types, nextId, saves];
    for (const element of elements) this.store({ ...element, version: this.counter });
  }

  /** Clears the undo history after opening, because the initial contents can't be undone. */
  forgetHistory(): void {
    [this.undoable, this.redoable, this.sets] = [[], [], []];
    this.isModified = false;
    this.savedCounter = this.counter;
  }

  add(element: NewElement): Element {
    const id = this.nextId;
    this.nextId += 1;
    const digits = createHash('sha1').update(`${this.title} ${id}`).digest('hex');
    const guid = [8, 12, 16, 20, 32]
      .map((end, index) => digits.slice([0, 8, 12, 16, 20][index], end))
      .join('-');
    return this.put({
      type: null,
      name: '',
      level: null,
      view: null,
      host: null,
      pinned: false,
      values: {},
      ...element,
      id,
      uniqueId: `${guid}-${id.toString(16).padStart(8, '0')}`,
    });
  }

  put(element: Omit<Element, 'version'>): Element {
    this.remember(element.id);
    const stored = { ...element, version: this.counter };
    this.store(stored);
    return stored;
  }

  /** Deletes an element with everything that depends on it. Returns the ids of all deleted elements. */
  remove(id: number): readonly number[] {
    if (!this.all.has(id)) return [];
    this.remember(id);
    const hanging = this.dependentsOf(id);
    this.drop(id);
    return [id, ...hanging.flatMap((other) => this.remove(other))];
  }

  /** Returns the dimensions that measure to an element, with the number of their other references. */
  dimensionsOf(id: number): readonly { readonly id: number; readonly others: number }[] {
    return [...(this.byCategory.get('OST_Dimensions') ?? [])].flatMap((own) => {
      const shape = this.all.get(own)?.shape;
      const references = (shape?.kind === 'dimension' && shape.references) || [];
      const others = references.filter(({ element }) => element !== id && this.all.has(element)).length;
      return references.some(({ element }) => element === id) ? [{ id: own, others }] : [];
    });
  }

  /**
   * Returns the ids of the elements that are deleted together with an element. For a level, these are all
   * elements on it; for a view, all its annotations.
   */
  dependentsOf(id: number): readonly number[] {
    const kind = this.all.get(id)?.shape.kind;
    const hanging = [
      ...(this.hosted.get(id) ?? []),
      // A dimension with at least two other references is kept, and measures between those.
      ...this.dimensionsOf(id).flatMap(({ id: own, others }) => (others < 2 ? own : [])),
    ];
    if (kind !== 'level' && kind !== 'view') return hanging;
    const field = kind === 'level' ? 'level' : 'view';
    return [...this.all.values()].filter((other) => other[field] === id).map((other) => other.id);
  }

  /** Takes a step back or forward. Returns the step that reverts it. */
  private step(step: Transaction): Transaction {
    const { types } = this;
    const before = step.before.map(([id]) => [id, this.all.get(id)] as const);
    this.counter += 1;
    this.restore(step);
    return { name: step.name, before, types };
  }

  private note(
    { name: transaction, before, types }: Transaction,
    source: ChangeSet['source'],
    operation: ChangeSet['operation'],
  ): ChangeSet {
    const ids = before.map(([id]) => id);
    const known = new Set(before.flatMap(([id, element]) => (element ? [id] : [])));
    const had = (id: number) => known.has(id);
    const changedTypes = types.filter((type) => !this.types.includes(type)).map(({ id }) => id);
    const set: ChangeSet = {
      counter: this.counter,
      revision: this.revision,
      at: new Date().toISOString(),
      source,
      transaction,
      operation,
      added: ids.filter((id) => !had(id) && this.all.has(id)),
      modified: [...ids.filter((id) => had(id) && this.all.has(id)), ...changedTypes],
      deleted: ids.filter((id) => had(id) && !this.all.has(id)),
    };
    this.isModified = true;
    this.sets = [...this.sets, set].slice(-SETS_KEPT);
    return set;
  }

  private restore({ before, types }: Pick<Transaction, 'before' | 'types'>): void {
    this.types = types;
    for (const [id, element] of before) {
      if (element) this.store({ ...element, version: this.counter });
      else this.drop(id);
    }
  }

  private remember(id: number): void {
    if (this.before && !this.before.has(id)) this.before.set(id, this.all.get(id));
  }

  private store(element: Element): void {
    this.edits += 1;
    this.drop(element.id, true);
    this.all.set(element.id, element);
    addTo(this.byCategory, element.category, element.id);
    if (element.host !== null) addTo(this.hosted, element.host, element.id);
  }

  private drop(id: number, isReplaced = false): void {
    this.edits += 1;
    const old = this.all.get(id);
    if (!old) return;
    if (old.host !== null) this.hosted.get(old.host)?.delete(id);
    if (isReplaced) return;
    this.byCategory.get(old.category)?.delete(id);
    this.all.delete(id);
  }
}

function addTo<Key>(map: Map<Key, Set<number>>, key: Key, id: number): void {
  const ids = map.get(key);
  if (ids) ids.add(id);
  else map.set(key, new Set([id]));
}

export const placedElements = (document: Document): readonly Element[] =>
  [...document.elements.values()].filter(isPlaced);
