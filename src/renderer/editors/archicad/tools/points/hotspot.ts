import { HotspotToolIcon } from '../../chrome/icons/tools';
import { roundPoint } from '../../geometry/points';
import { draftingPayload } from '../creating/payloads';
import { drawTool } from '../drawTool';
import { LAYER_SETTING } from '../settings/toolSettings';
import { pointTool } from './pointTool';

export const hotspotTool = drawTool({
  tool: 'hotspot',
  label: 'Hotspot',
  draws: {
    icon: HotspotToolIcon,
    kind: 'Hotspot',
    defaultsType: 'Hotspot',
    worksheets: true,
    methods: [{ id: 'point', label: 'Hotspot' }],
    settings: [LAYER_SETTING],
  },
  create: pointTool({
    noun: 'hotspot',
    payload: (context, at) => ({ position: roundPoint(at), ...draftingPayload(context) }),
    ghost: (at) => [{ kind: 'circle', center: at, r: 0.05 }],
  }),
});
