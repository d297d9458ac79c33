import { MarkdownView } from './MarkdownView';

const REPORT = `I went through **all 42 doors** of the ground floor against the fire concept. Three are wrong, and one can't be judged from the drawings.

## Doors to correct

| No. | Room | Now | Needed | Width |
| --- | --- | --- | --- | ---: |
| 0.14 | Stair A | T30 | **T30-RS** | 1,010 |
| 0.22 | Plant room | none | T90 | 885 |
| 0.31 | Corridor | T30 | T30-RS | 1,260 |

Door **0.27** stands in an existing wall:

1. The survey of 2019 shows masonry, 24 cm.
   - If that holds, a T30 frame fits without a lintel.
   - If it is the later partition, it does not.
2. The section ([A-201](/Projects/Lindenhof/Plans/A-201%20Section.pdf)) shows neither.

- [x] Schedule compared with the plan
- [ ] Frame depth of 0.27 measured on site

> Rescue routes must be at least 1.20 m wide.

\`\`\`dolva-output
{"path": "/Users/mara/Projects/Lindenhof/Schedules/Doors ground floor, checked.xlsx", "name": "Door schedule, checked"}
/Users/mara/Projects/Lindenhof/Schedules/doors-to-correct.csv
\`\`\``;

const CODE = `Run \`python3 check_doors.py --storey 0\` again after the correction. The rule is short:

\`\`\`python
def needs_smoke_seal(door):
    # Doors between stair and corridor keep smoke out, whatever their width.
    if {"stair", "corridor"} <= set(door.rooms):
        return True
    return door.width > 1250 and door.escape_route
\`\`\`

The model calls this property \`Pset_DoorCommon.SmokeStop.InheritedFromTheOpeningElementInTheHostWallOfTheStorey\`, which no column can hold. Its file is /Volumes/Office/2024/Lindenhof/03_Design/Exchange/2024-11-08_Lindenhof_ARCH_coordination-model_rev-F.ifc.`;

function Columns({ content }: { readonly content: string }) {
  return (
    <div className="flex items-start gap-8">
      {[308, 388, 608].map((width) => (
        <div key={width} className="shrink-0" style={{ width }}>
          <MarkdownView content={content} />
        </div>
      ))}
    </div>
  );
}

export default {
  'An answer in the narrowest, the default and the widest panel': () => <Columns content={REPORT} />,
  'Code, a long name and a long path': () => <Columns content={CODE} />,
};
