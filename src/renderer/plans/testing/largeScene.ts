import { orientedRectangle } from '../../../shared/geometry/rings';
import type { PlanDrawable, PlanHit, PlanScene } from '../planTypes';

const WALL_GREY = [0.85, 0.85, 0.85] as const;
const INK = [0, 0, 0] as const;
const ROOM = 5;

/** As many walls, doors, columns and texts as a hospital has, in rooms of five metres. */
export function largeScene(count: number): PlanScene {
  const drawables: PlanDrawable[] = [];
  const hits: PlanHit[] = [];
  const across = Math.ceil(Math.sqrt((count / 5) * 1.6));
  for (let at = 0; at < count; at++) {
    const room = Math.floor(at / 5);
    const [x, y] = [(room % across) * ROOM, Math.floor(room / across) * ROOM];
    const element = `element-${at}`;
    const area = (centreX: number, centreY: number, width: number, height: number) => {
      const ring = orientedRectangle({ x: x + centreX, y: y + centreY }, width, height, 0);
      const bounds = {
        minX: x + centreX - width / 2,
        minY: y + centreY - height / 2,
        maxX: x + centreX + width / 2,
        maxY: y + centreY + height / 2,
      };
      hits.push({ element, rings: [ring], bounds, area: width * height });
      drawables.push(
        {
          kind: 'polygon',
          element,
          rings: [ring],
          fill: { kind: 'solid', color: WALL_GREY, alpha: 1, background: null },
        },
        { kind: 'path', element, points: ring, closed: true, color: INK, weight: 0.25 },
      );
    };
    switch (at % 5) {
      case 0:
        area(2.5, 0.1, 5, 0.2);
        break;
      case 1:
        area(0.1, 2.5, 0.2, 5);
        break;
      case 2:
        area(4, 4, 0.4, 0.4);
        break;
      case 3: {
        area(1.5, 0.1, 0.9, 0.2);
        const origin = { x: x + 1.05, y: y + 0.2 };
        const swing = { kind: 'arc', element, origin, radius: 0.9, ratio: 1, rotation: 0 } as const;
        drawables.push({ ...swing, start: 0, end: Math.PI / 2, color: INK, weight: 0.13 });
        break;
      }
      default:
        drawables.push({
          kind: 'text',
          element,
          position: { x: x + 2.5, y: y + 2.5 },
          lines: [{ text: `Room ${room + 1}`, size: 0.25 }],
          angle: 0,
          color: INK,
          align: 'center',
        });
    }
  }
  const bounds = {
    minX: 0,
    minY: 0,
    maxX: across * ROOM,
    maxY: Math.ceil(count / 5 / across) * ROOM,
  };
  const story = { index: 0, name: 'Hospital', level: 0, height: 3 };
  return { story, drawables, hits, bounds, count };
}
