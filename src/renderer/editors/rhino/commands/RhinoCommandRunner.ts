import type { RhinoPoint } from '../../../../shared/cad/rhino/document';
import { numberIn } from '../../../kit/text/typedNumber';
import type {
  CPlane,
  RhinoPointQuestion,
  RhinoQuestions,
  RhinoRunner,
  RhinoRunnerState,
} from '../editorTypes';
import { idleRunner } from '../store/createRhinoDocStore';
import { cplaneCoordinates, cplaneOffset } from './cplane';
import { constrainPoint, onNearerAxis, parseRhinoPoint, rhinoLengthIn } from './typedPoint';

/** Thrown at the pending question of a command that was cancelled. */
class CommandCancelled extends Error {
  override readonly name = 'CommandCancelled';

  constructor() {
    super('Cancelled');
  }
}

interface PointQuestion extends Pick<RhinoPointQuestion, 'typedDistance' | 'typedSides'> {
  readonly kind: 'point';
  readonly answer: (point: RhinoPoint) => void;
  /** Called for Enter. Without it, Enter cancels the command. */
  readonly onEnter?: () => void;
  /** Called to take back the last point. Without it, this cancels the command. */
  readonly onUndo?: () => void;
  /** Called with a typed text before it is read as a point. Returns whether it was a valid number. */
  readonly onNumber?: (text: string) => boolean;
}

type Question = PointQuestion | { readonly kind: 'objects'; readonly answer: () => void };

/** One run of a command. Its code may still be running after another command has replaced it. */
interface Run {
  readonly name: string;
  /** The point entered last. */
  last: RhinoPoint | null;
  question: Question | null;
  /** Rejects the pending question. */
  reject: () => void;
  /** The input that is being handled, and those that wait for it. */
  readonly inputs: (() => unknown)[];
}

type Prompt = Pick<RhinoRunnerState, 'prompt'> &
  Partial<Pick<RhinoRunnerState, 'base' | 'preview' | 'start' | 'axis'>>;

export class RhinoCommandRunner implements RhinoRunner {
  #state = idleRunner;
  #run: Run | null = null;
  /** Position of the pointer when it was last moved. */
  #pointer: RhinoPoint | null = null;

  constructor(
    private readonly onState: (state: RhinoRunnerState) => void,
    /** Returns the length of the model's unit in metres. */
    private readonly unit: () => number | undefined,
    /** Returns the construction plane of the active view. */
    private readonly plane: () => CPlane,
  ) {}

  get running(): boolean {
    return this.#run !== null;
  }

  get asks(): boolean {
    return this.#run !== null && this.#run.question !== null;
  }

  get wantsPoint(): boolean {
    return this.#run?.question?.kind === 'point';
  }

  #publish(state: RhinoRunnerState): void {
    this.#state = state;
    this.onState(state);
  }

  async run(name: string, procedure: (ask: RhinoQuestions) => Promise<void>): Promise<void> {
    this.cancel();
    const run: Run = { name, last: null, question: null, reject() {}, inputs: [] };
    this.#run = run;
    this.#publish({ ...idleRunner, name });
    try {
      await procedure(this.#questionsOf(run));
    } catch (error) {
      if (!(error instanceof CommandCancelled)) throw error;
    } finally {
      if (this.#run === run) this.cancel();
    }
  }

  #questionsOf(run: Run): RhinoQuestions {
    const ask = <Answer>(
      prompt: Prompt,
      question: (answer: (value: Answer) => void) => Question,
    ): Promise<Answer> =>
      new Promise((resolve, reject) => {
        run.reject = () => reject(new CommandCancelled());
        if (this.#run !== run) {
          run.reject();
          return;
        }
        run.question = question((value) => {
          run.question = null;
          this.#publish({ ...idleRunner, name: run.name });
          resolve(value);
        });
        this.#publish({ ...idleRunner, name: run.name, ...prompt });
      });

    const askPoint = <Other = never>(
      { prompt, base, preview, start, axis, ...rest }: RhinoPointQuestion,
      others?: (answer: (value: Other) => void) => Pick<PointQuestion, 'onEnter' | 'onUndo' | 'onNumber'>,
    ) =>
      ask<RhinoPoint | Other>(
        { prompt, base: base ?? null, preview: preview ?? null, start: start ?? null, axis: axis ?? null },
        (answer) => ({
          ...rest,
          ...others?.(answer),
          kind: 'point',
          answer: (point) => {
            run.last = point;
            answer(point);
          },
        }),
      );
    const askValueOrPoint =
      (read: (text: string) => number | null): RhinoQuestions['getNumberOrPoint'] =>
      ({ prompt, ...question }, fallback) =>
        askPoint<number>({ ...question, prompt: `${prompt} <${fallback}>` }, (answer) => ({
          onEnter: () => answer(fallback),
          onNumber(text) {
            const value = read(text);
            if (value !== null) answer(value);
            return value !== null;
          },
        }));
    return {
      getPoint: (question) => askPoint(question),
      getNextPoint: (question) =>
        askPoint<'undo' | null>(question, (answer) => ({
          onEnter: () => answer(null),
          onUndo: () => answer('undo'),
        })),
      getNumberOrPoint: askValueOrPoint(numberIn),
      getLengthOrPoint: askValueOrPoint((text) => rhinoLengthIn(text, this.unit())),
      getObjects: (prompt) => ask<void>({ prompt }, (answer) => ({ kind: 'objects', answer })),
    };
  }

  get #base(): RhinoPoint | null {
    return this.#state.base ?? this.#run?.last ?? null;
  }

  constrain(point: RhinoPoint): RhinoPoint {
    const base = this.#base;
    this.#pointer = point;
    return base ? constrainPoint(base, point, this.plane(), this.#state) : point;
  }

  async inOrder(input: () => unknown): Promise<void> {
    const run = this.#run;
    if (!run) return;
    run.inputs.push(input);
    if (run.inputs.length > 1) return;
    for (let next = run.inputs[0]; next && this.#run === run; next = run.inputs[0]) {
      const working = next();
      if (working instanceof Promise) await working;
      run.inputs.shift();
      // The command asks its next question in a microtask.
      if (run.inputs.length > 0) await new Promise((resolve) => setTimeout(resolve));
    }
  }

  click(point: RhinoPoint): void {
    const question = this.#run?.question;
    if (question?.kind === 'point') question.answer(this.constrain(point));
  }

  #enter(): void {
    const question = this.#run?.question;
    if (question?.kind === 'objects') question.answer();
    else if (question?.kind === 'point' && question.onEnter) question.onEnter();
    else if (question) this.cancel();
  }

  undo(): void {
    const question = this.#run?.question;
    if (question?.kind === 'point' && question.onUndo) question.onUndo();
    else this.cancel();
  }

  straighten(point: RhinoPoint, plane: CPlane): RhinoPoint {
    const { base } = this.#state;
    const question = this.#run?.question;
    // The opposite corner of a rectangle must not lie on an axis through the first one.
    const isCorner = question?.kind === 'point' && question.typedSides !== undefined;
    return base && !isCorner ? onNearerAxis(base, point, plane) : point;
  }

  submit(text: string): boolean {
    const question = this.#run?.question;
    if (!question) return false;
    if (text.trim() === '') {
      this.#enter();
      return true;
    }
    return question.kind === 'point' && this.#takePoint(question, text);
  }

  #takePoint(question: PointQuestion, text: string): boolean {
    const { answer, typedDistance, typedSides, onNumber, onUndo } = question;
    const { base, start, axis } = this.#state;
    const word = text.trim().toLowerCase();
    if (onUndo && (word === 'u' || word === 'undo')) {
      onUndo();
      return true;
    }
    if (start && (word === 'c' || word === 'close')) {
      answer(start);
      return true;
    }
    // A comma separates coordinates, also where a number is possible. But two coordinates lie on the construction
    // plane and give no height, so "2,5" is a height with a decimal comma.
    const isPoint = (axis ? /,.*,/ : /,/).test(text);
    if (!isPoint && onNumber?.(text)) return true;
    const typed = parseRhinoPoint(text, this.#base, this.plane(), this.unit());
    if (!typed) return false;
    switch (typed.kind) {
      case 'point':
        answer(typed.point);
        break;
      case 'distance':
        if (typedSides && base) this.#takeSide(base, typed.distance, typedSides, answer);
        else if (typedDistance && base) answer(cplaneOffset(base, this.plane(), typed.distance, 0));
        else if (typed.distance === 0) answer(this.plane().origin);
        else if (!this.#base) return false;
        else this.#publish({ ...this.#state, distance: typed.distance });
        break;
      case 'angle':
        if (!this.#base || axis) return false;
        this.#publish({ ...this.#state, angle: typed.angle });
        break;
      case 'snap':
        this.#publish({ ...this.#state, snap: typed.snap });
    }
    return true;
  }

  /** Keeps the first side of a rectangle, or answers with the corner that both sides give. */
  #takeSide(
    base: RhinoPoint,
    length: number,
    nextPrompt: string,
    answer: (corner: RhinoPoint) => void,
  ): void {
    const { side } = this.#state;
    if (side === undefined) {
      this.#publish({ ...this.#state, side: length, prompt: nextPrompt });
      return;
    }
    const { u, v } = cplaneCoordinates(base, this.#pointer ?? base, this.plane());
    answer(cplaneOffset(base, this.plane(), u < 0 ? -side : side, v < 0 ? -length : length));
  }

  /** Cancels the command. If it is working between two questions, its next question fails. */
  cancel(): void {
    const run = this.#run;
    if (!run) return;
    this.#run = null;
    run.question = null;
    run.reject();
    this.#publish(idleRunner);
  }
}
