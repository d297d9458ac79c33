import { ChatView } from '../thread/ChatView';
import { showChat } from './sampleChats';
import { questionStep, says, tool } from './sampleSteps';
import { Widths } from './Widths';

const SCHEDULE = '/Users/noa/Projects/בית הנמל/לוח דלתות 2.xlsx';

showChat('hebrew', [
  {
    asked: `בדקי את "${SCHEDULE}" מול תוכנית A-101 (קומה 0).\nWhich doors are wrong?\nאילו דלתות שגויות?`,
    attachments: [
      {
        name: 'לוח דלתות 2.xlsx',
        local_path: SCHEDULE,
        kind: 'file',
        file_id: null,
        mime: null,
        size: 48_200,
        entries: null,
      },
      {
        name: 'קונספט הגנה מפני אש, גרסה שנייה עם נספחים A עד F.pdf',
        local_path: '/Users/noa/Projects/בית הנמל/אש.pdf',
        kind: 'file',
        file_id: null,
        mime: null,
        size: 3_900_000,
        entries: null,
      },
    ],
    run: {
      duration_ms: 74_000,
      steps: [says('קודם קראתי את הלוח, ואחר כך את IFC.'), tool('function', SCHEDULE, { name: 'read_file' })],
    },
    answer: `שלוש מתוך 42 דלתות שגויות (ראו [A-101, קומה 0.pdf](/Users/noa/A-101.pdf)):

## דלתות לתיקון

| מס׳ | חדר | עכשיו | נדרש | רוחב |
| --- | --- | --- | --- | ---: |
| 0.14 | מדרגות A | T30 | **T30-RS** | 1,010 |
| 0.22 | חדר מכונות | אין | T90 | 885 |

1. הסקר של 2019 מראה קיר בנוי, 24 ס״מ.
   - אם זה נכון, מסגרת T30 מתאימה.
   - \`Pset_DoorCommon\` ריק.
2. \`check_doors.py\` לא מצא עוד.

- [x] הלוח הושווה לתוכנית
- [ ] עומק המסגרת נמדד

> דרכי מילוט חייבות להיות ברוחב 1.20 מ׳ לפחות.

\`\`\`python
# בין מדרגות למסדרון
return door.width > 1250
\`\`\`

\`\`\`dolva-output
{"path": "/Users/noa/Projects/בית הנמל/דלתות שנבדקו.xlsx", "name": "לוח דלתות (נבדק)"}
\`\`\``,
  },
  {
    asked: 'ומה עם דלת 0.27?',
    run: {
      status: 'waiting_user',
      steps: [
        questionStep([
          {
            question: 'איזו מסגרת תקבל דלת 0.27 (קומה 0)?',
            options: ['מסגרת בלוק, קיר 24 ס״מ', 'מסגרת פינה (T30)', 'Leave it open'],
          },
        ]),
      ],
    },
  },
]);

showChat('german', [
  {
    asked: 'Prüfe die Türliste gegen das Brandschutzkonzept. Welche Türen sind falsch?',
    run: { duration_ms: 74_000, steps: [says('Zuerst habe ich die Türliste gelesen.')] },
    answer: `Drei von 42 Türen sind falsch (siehe [Übersicht Erdgeschoß.pdf](/Users/jörg/Übersicht.pdf)):

| Nr. | Raum | Jetzt | Nötig | Breite |
| --- | --- | --- | --- | ---: |
| 0.14 | Treppenhaus A | T30 | **T30-RS** | 1.010 |
| 0.22 | Brandschutzklappenwartungsraum | keine | T90 | 885 |

1. Die Bestandsaufnahme von 2019 zeigt Mauerwerk, 24 cm.
   - \`Pset_DoorCommon\` ist leer.

\`\`\`dolva-output
{"path": "/Users/jörg/Projekte/Türliste, geprüft.xlsx", "name": "Türliste (geprüft)"}
\`\`\``,
  },
]);

export default {
  'A chat in Hebrew': () => (
    <Widths height={1100}>
      <ChatView chatId="hebrew" projectId="lindenhof" active />
    </Widths>
  ),
  'A chat in German': () => (
    <Widths height={800}>
      <ChatView chatId="german" projectId="lindenhof" active />
    </Widths>
  ),
};
