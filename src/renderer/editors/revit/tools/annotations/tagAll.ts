import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { RevitTagAllDialog } from '../../dialogs/RevitTagAllDialog';
import type { RevitDialogTool, RevitToolContext, RevitToolSpec } from '../../editorTypes';
import { unreadPlanReason } from '../placement/plan';
import {
  createPlacementRunner,
  revitAnnotationOp,
  revitAnnotationSpec,
} from '../placement/runRevitPlacement';
import { settingsOf } from '../placement/settingsOf';
import { setPlacementValues } from '../placement/values';
import { startAnnotation } from './annotation';
import { LOADED_TAGS } from './tag';
import { scanUntagged, tagAllKey } from './taggable';

export const tagAllTool: RevitToolSpec = {
  ribbonId: 'ann.tagAll',
  tool: 'tagAll',
  label: 'Tag All Not Tagged',
  views: ['plan', 'ceiling'],
  creates: true,
  phase: 5,
  annotates: true,
  settings: settingsOf('tagAll', {
    elements: 'Tags',
    fixedType: LOADED_TAGS,
  }),
  Dialog: RevitTagAllDialog,
  create: createTagAllTool,
};

/** Creates the tool, which is used only through its dialog. */
function createTagAllTool(context: RevitToolContext<'tagAll'>, spec: RevitToolSpec): RevitDialogTool {
  const { store } = context;
  const run = createPlacementRunner(context);
  let isSending = false;

  const values = () => context.placement()?.values ?? {};

  function rows() {
    const story = context.story();
    const counts = story ? scanUntagged(context, story.index) : [];
    return counts.filter(({ untagged }) => untagged > 0);
  }

  function place(): void {
    const target = context.targetView();
    if (isSending || !target) return;
    const chosen = rows().filter(({ builtin }) => values()[tagAllKey(builtin)] === true);
    if (chosen.length === 0) {
      setPlacementValues(context, { problem: 'Tick a category with untagged elements' });
      return;
    }
    const ops = chosen.map(({ builtin }) =>
      revitAnnotationOp(
        'Tag',
        {
          view: { id: target.id },
          untagged: { category: builtin },
          ...(values().leader === true && { leader: true }),
          ...(values().orientation === 'vertical' && { orientation: 'vertical' }),
        },
        null,
      ),
    );
    const count = chosen.reduce((sum, { untagged }) => sum + untagged, 0);
    const names = chosen.map(({ name }) => name).join(', ');
    const label = `Tag All Not Tagged (${count} in ${names})`;
    const made = revitAnnotationSpec(context, target, { label, tool: 'tagAll', ops });
    if (!made) return;
    isSending = true;
    run(made, (isDone) => {
      isSending = false;
      if (isDone) context.exit();
    });
  }

  return {
    ...PLAIN_TOOL,
    spec,
    noSnaps: true,
    start() {
      const unread = unreadPlanReason(context);
      if (unread !== null) return `Tag All: ${unread}`;
      if (context.targetView() && context.story() && rows().length === 0) {
        return 'Tag All: everything this view shows that can be tagged already has a tag';
      }
      const refusal = startAnnotation(context, spec, 'Tag All');
      store.getState().updatePlacement(({ values: kept }) => ({
        values: Object.fromEntries(
          Object.entries(kept).filter(([key]) => !key.startsWith(tagAllKey('')) && key !== 'problem'),
        ),
      }));
      return refusal;
    },
    ui() {
      const { problem } = values();
      return {
        phase: isSending ? 'sending' : 'pick',
        hint: 'Tick the categories to tag in this view, then OK.',
        warning: typeof problem === 'string' && problem !== '' ? problem : null,
      };
    },
    ok: place,
  };
}
