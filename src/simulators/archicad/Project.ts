import { type AttributeTable, seedAttributes } from './attributes';
import { type Fields, guidFor, guidOf, numberOf, recordsOf } from './values';

export interface Element {
  /** GUID in upper case. */
  readonly guid: string;
  readonly type: string;
  readonly id: string;
  readonly floorIndex: number;
  readonly layerIndex: number;
  readonly drawIndex: number;
  /** GUID of the floor plan or of the worksheet that contains the element. */
  readonly database: string;
  /** Fields for this element type, named as in Archicad's API. */
  readonly details: Fields;
  /** Modification number, which increases with every change in the project. */
  readonly stamp: number;
  readonly group?: string;
  readonly locked?: boolean;
  readonly reservedBy?: string;
  /** Design option of the element; missing if it belongs to the main model. */
  readonly option?: string;
  /** Properties, classifications and other data that commands store with the element, keyed by subject. */
  readonly kept?: Readonly<Record<string, Fields>>;
}

export interface Story {
  readonly index: number;
  readonly name: string;
  readonly level: number;
  readonly height: number;
  readonly dispOnSections: boolean;
  readonly ifcId: string;
}

export interface Database {
  readonly guid: string;
  readonly type: string;
  readonly name: string;
  readonly referenceId: string;
}

export interface Changes {
  readonly added: readonly string[];
  readonly changed: readonly string[];
  readonly removed: readonly string[];
}

export const FLOOR_PLAN: Database = {
  guid: 'D5D16DD4-093F-4674-895D-410D634D8C7E',
  type: 'FloorPlan',
  name: 'Floor Plan',
  referenceId: '',
};

/**
 * Returns the GUIDs of the elements that an element depends on: its host, or those that a dimension measures.
 */
const ownersOf = ({ details }: Element): readonly string[] => [
  ...(guidOf(details.ownerElementId) ? [guidOf(details.ownerElementId) ?? ''] : []),
  ...recordsOf(details.witnessPoints).flatMap(({ baseElementId }) => guidOf(baseElementId) ?? []),
];

/** Contents of an open project that commands read and change. */
export class Project {
  path: string | null;
  name: string;
  isModified = false;
  isTeamwork = false;
  stories: readonly Story[];
  activeStory = 0;
  attributes: AttributeTable = seedAttributes();
  databases: readonly Database[] = [];
  window = { type: 'FloorPlan', database: FLOOR_PLAN.guid };
  selection: ReadonlySet<string> = new Set();
  /** Settings and lists that commands store with the project, keyed by name. */
  readonly kept = new Map<string, unknown>();

  private readonly all = new Map<string, Element>();
  private readonly dependents = new Map<string, Set<string>>();
  private readonly undoable: (readonly (readonly [string, Element | undefined])[])[] = [];
  private before: Map<string, Element | undefined> | null = null;
  private stamp = 1000;

  constructor(path: string | null, name: string, stories: readonly Story[]) {
    this.path = path;
    this.name = name;
    this.stories = stories;
  }

  get elements(): ReadonlyMap<string, Element> {
    return this.all;
  }

  /** Number that increases with every change of an element. */
  get revision(): number {
    return this.stamp;
  }

  dependentsOf(guid: string): readonly Element[] {
    return [...(this.dependents.get(guid) ?? [])].flatMap((other) => this.all.get(other) ?? []);
  }

  /** Returns the doors and windows in a wall. */
  openingsOf(wall: string): readonly Element[] {
    return this.dependentsOf(wall).filter(({ type }) => type === 'Door' || type === 'Window');
  }

  elementsIn(database: string): readonly Element[] {
    return [...this.all.values()].filter((element) => element.database === database);
  }

  nextDrawIndex(): number {
    return this.all.size + 1;
  }

  /** Runs `work` as one undo step. If it throws, all its changes to elements are reverted. */
  change(work: () => void): Changes {
    if (this.before) throw new Error('a change is under way');
    const before = new Map<string, Element | undefined>();
    this.before = before;
    try {
      work();
    } catch (error) {
      this.restore([...before]);
      throw error;
    } finally {
      this.before = null;
    }
    if (before.size > 0) {
      this.isModified = true;
      this.undoable.push([...before]);
      if (this.undoable.length > 100) this.undoable.shift();
    }
    return this.changesSince(before);
  }

  undo(): Changes | null {
    const step = this.undoable.pop();
    if (!step) return null;
    const before = new Map(step.map(([guid]) => [guid, this.all.get(guid)]));
    this.restore(step);
    return this.changesSince(before);
  }

  /** Adds or replaces an element, and gives it a new modification number. */
  put(element: Omit<Element, 'stamp'>): Element {
    this.remember(element.guid);
    return this.store(element);
  }

  /**
   * Deletes an element and everything that depends on it. A dimension is only deleted if fewer than two of
   * its points are left.
   */
  remove(guid: string): void {
    if (!this.all.has(guid)) return;
    const dependents = this.dependentsOf(guid);
    this.remember(guid);
    this.drop(guid);
    for (const dependent of dependents) {
      const witnesses = recordsOf(dependent.details.witnessPoints).filter(
        ({ baseElementId }) => guidOf(baseElementId) !== guid,
      );
      if (witnesses.length < 2) this.remove(dependent.guid);
      else this.put({ ...dependent, details: { ...dependent.details, witnessPoints: witnesses } });
    }
  }

  private restore(step: readonly (readonly [string, Element | undefined])[]): void {
    for (const [guid, element] of step) {
      if (element) this.store(element);
      else this.drop(guid);
    }
  }

  private changesSince(before: ReadonlyMap<string, Element | undefined>): Changes {
    const guids = [...before.keys()];
    const had = (guid: string) => before.get(guid) !== undefined;
    return {
      added: guids.filter((guid) => !had(guid) && this.all.has(guid)),
      changed: guids.filter((guid) => had(guid) && this.all.has(guid)),
      removed: guids.filter((guid) => had(guid) && !this.all.has(guid)),
    };
  }

  private remember(guid: string): void {
    if (this.before && !this.before.has(guid)) this.before.set(guid, this.all.get(guid));
  }

  private store(element: Omit<Element, 'stamp'>): Element {
    this.forgetOwners(element.guid);
    this.stamp += 1;
    const stored = { ...element, stamp: this.stamp };
    this.all.set(element.guid, stored);
    for (const owner of ownersOf(stored)) {
      const others = this.dependents.get(owner) ?? new Set();
      this.dependents.set(owner, others.add(element.guid));
    }
    return stored;
  }

  private drop(guid: string): void {
    this.forgetOwners(guid);
    this.all.delete(guid);
    if (this.selection.has(guid)) this.selection = new Set([...this.selection].filter((id) => id !== guid));
    this.stamp += 1;
  }

  private forgetOwners(guid: string): void {
    const old = this.all.get(guid);
    for (const owner of old ? ownersOf(old) : []) this.dependents.get(owner)?.delete(guid);
  }
}

export const storyOf = ({ index, name, level, height }: Omit<Story, 'dispOnSections' | 'ifcId'>): Story => ({
  index,
  name,
  level,
  height,
  dispOnSections: true,
  ifcId: guidFor(`story ${index}`),
});

export const levelOf = (project: Project, floorIndex: number): number =>
  numberOf(project.stories.find(({ index }) => index === floorIndex)?.level);

const contents: ((project: Project) => unknown)[] = [];

/** Returns the data that commands keep with the project and that users can see. */
export const keptContentOf = (project: Project): readonly unknown[] => contents.map((of) => of(project));

/**
 * Creates storage in which commands keep data with each project, separate from its elements. `isContent`
 * tells whether users can see the data.
 */
export function perProject<Value>(first: (project: Project) => Value, isContent = true) {
  const kept = new WeakMap<Project, Value>();
  const of = (project: Project): Value => {
    const known = kept.get(project);
    if (known !== undefined) return known;
    const value = first(project);
    kept.set(project, value);
    return value;
  };
  if (isContent) contents.push(of);
  return {
    of,
    set: (project: Project, value: Value): void => {
      kept.set(project, value);
    },
  };
}
