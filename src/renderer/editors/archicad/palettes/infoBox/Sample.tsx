import type { PlanDocument } from '../../../../../shared/cad/plan';
import { effectiveValue } from './rows';
import type { ShownSetting } from './settings';

const WIDTH_PX = 26;
const ROWS_OF_PATTERN = 8;

/** Shows a fill pattern of eight by eight dots as a tile. */
function FillPattern({ bits }: { readonly bits: string }) {
  let dots = '';
  for (let y = 0; y < ROWS_OF_PATTERN; y++) {
    const row = Number.parseInt(bits.slice(2 * y, 2 * y + 2), 16);
    for (let x = 0; x < ROWS_OF_PATTERN; x++) if (row & (0x80 >> x)) dots += `M${x} ${y}h1v1h-1z`;
  }
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"><path d="${dots}"/></svg>`;
  return (
    <span
      aria-hidden="true"
      className="h-[21px] w-[25px] shrink-0 rounded-[3px] border border-(--ac-edge) bg-white"
      style={{ backgroundImage: `url("data:image/svg+xml,${encodeURIComponent(svg)}")` }}
    />
  );
}

/** Shows a line type. It is scaled so that the pattern fits twice, whatever its length on paper. */
function Dashes({ dash }: { readonly dash: readonly number[] }) {
  const unit = WIDTH_PX / 2 / (dash.reduce((sum, part) => sum + part, 0) || 1);
  return (
    <svg aria-hidden="true" width={WIDTH_PX} height="2" className="shrink-0 text-(--ac-icon)">
      <line
        x2={WIDTH_PX}
        y1="1"
        y2="1"
        stroke="currentColor"
        strokeWidth="1.5"
        strokeDasharray={dash.map((part) => Math.max(1, part * unit)).join(' ')}
      />
    </svg>
  );
}

interface SampleProps {
  readonly plan: PlanDocument;
  readonly setting: ShownSetting;
}

/** Shows a sample of the selected line type or fill. Empty for other settings. */
export function Sample({ plan, setting }: SampleProps) {
  const chosen = String(effectiveValue(setting));
  const isChosen = ({ guid }: { readonly guid: string }) => guid === chosen;
  if (setting.key === 'lineTypeId') {
    const type = plan.lineTypes.find(isChosen);
    return type && <Dashes dash={type.dash} />;
  }
  const fill = setting.key === 'fillId' ? plan.fills.find(isChosen) : undefined;
  return fill && <FillPattern bits={fill.bitPattern} />;
}
