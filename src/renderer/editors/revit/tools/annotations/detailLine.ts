import type { PlanPoint } from '../../../../../shared/cad/plan';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes } from '../../../../plans/tools/previewShapes';
import type { RevitTargetView, RevitTool, RevitToolContext, RevitToolSpec } from '../../editorTypes';
import { lineStyleAmong } from '../../options/annotationOptions';
import { lineStyleList } from '../../options/optionLists';
import { createLineChain, RECTANGLE_HINTS, rectangleCorners, sidesOf } from '../lineChain';
import { settingsOf } from '../placement/settingsOf';
import { planXY, valueText } from '../placement/values';
import { placeAnnotation, startAnnotation } from './annotation';

const MIN_LENGTH = 0.005;

/** Draws lines that are visible in one view only: a chain of lines, or rectangles. */
export const detailLineTool: RevitToolSpec = {
  ribbonId: 'ann.detailLine',
  tool: 'detailLine',
  label: 'Detail Line',
  views: ['plan', 'ceiling'],
  creates: true,
  phase: 5,
  annotates: true,
  settings: settingsOf('detailLine', {
    elements: 'Lines',
    fixedType: { family: 'Lines', type: 'Detail Line' },
    lists: lineStyleList,
  }),
  create: createDetailLine,
};

function createDetailLine(context: RevitToolContext<'detailLine'>, spec: RevitToolSpec): RevitTool {
  const chain = createLineChain(context, {
    minimum: { noun: 'line', length: MIN_LENGTH },
    onLine: send,
    onRectangle: (from, to) => send(rectangleCorners(from, to)),
  });
  const { draft, isRectangle } = chain;
  let sent = 0;
  /** Names of the document's line styles; null until Revit has listed them. */
  let styles: readonly string[] | null = null;
  /**
   * Lines drawn before the styles have been read. Revit rejects unknown styles, and their names depend on its
   * language.
   */
  let waiting: (() => void)[] = [];
  const style = () =>
    lineStyleAmong(styles ?? [], valueText(context.placement()?.values.lineStyle) || 'Thin Lines');

  async function readStyles(): Promise<void> {
    styles = (await lineStyleList(context.edits)).lineStyles ?? [];
    const drawn = waiting;
    waiting = [];
    for (const place of drawn) place();
    context.publish();
  }

  function send(points: readonly PlanPoint[]): void {
    const view = context.targetView();
    if (!view) return;
    const chosen = style();
    const place = () => placeLines(view, points, lineStyleAmong(styles ?? [], chosen));
    if (styles) place();
    else waiting.push(place);
  }

  function placeLines(view: RevitTargetView, points: readonly PlanPoint[], name: string): void {
    const [a, b, ...others] = points.map(planXY);
    const closed = others.length > 0;
    const count = closed ? points.length : 1;
    sent += count;
    placeAnnotation(context, spec, view, {
      label: closed ? `Create ${count} Detail Lines` : 'Create Detail Line',
      kind: 'DetailLine',
      category: 'OST_Lines',
      count,
      data: {
        line_style: { name },
        ...(closed ? { points: points.map(planXY), closed } : { line: { a, b } }),
      },
      ghost: [{ kind: 'path', points, closed }],
    });
  }

  return {
    ...PLAIN_TOOL,
    spec,
    ...chain.handlers,
    start() {
      const refusal = startAnnotation(context, spec);
      if (refusal === undefined) void readStyles();
      return refusal;
    },
    overlay(surface) {
      if (!draft.line) return;
      const closed = isRectangle();
      const points = closed ? rectangleCorners(...draft.line) : draft.line;
      drawPreviewShapes(surface, [{ kind: 'path', points, closed }], 'place');
      if (closed) chain.drawSides(surface, sidesOf(points));
      else draft.drawMeasures(surface, context.typed());
    },
    ui() {
      const hints = isRectangle()
        ? RECTANGLE_HINTS
        : [
            'Click to enter the line start point.',
            'Click to enter the line end point; type a length; Esc ends the chain.',
          ];
      const isBegun = draft.anchor !== null;
      const hint = `${hints[Number(isBegun)]} Line style: ${style()}.`;
      const warning = waiting.length > 0 ? 'Waiting for Revit to list its line styles' : null;
      return { phase: isBegun ? 'end' : 'start', hint, warning, chain: sent };
    },
  };
}
