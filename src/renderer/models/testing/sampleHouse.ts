import { MeshStandardMaterial } from 'three';
import type { PreparedModel } from '../preparedModel';
import { type BoxElement, boxModel } from './boxModel';

const HEIGHT = 3.2;
const LENGTH = 24;
const DEPTH = 12;
const BAY = 4;
const NAMES = ['Ground floor', 'First floor', 'Second floor'];

const colour = (color: string, more = {}) => new MeshStandardMaterial({ color, roughness: 0.9, ...more });
const materials = {
  ground: colour('#8f9a82'),
  concrete: colour('#bdbcb8'),
  brick: colour('#b8694d'),
  plaster: colour('#ece9e2'),
  frame: colour('#3d434c'),
  glass: colour('#8fb7cc', { transparent: true, opacity: 0.35, depthWrite: false, roughness: 0.1 }),
};

/** Creates a small office building with a few hundred elements. */
export function sampleHouse(): PreparedModel {
  const boxes: BoxElement[] = [];
  let count = 0;
  const add = (
    type: string,
    name: string,
    material: keyof typeof materials,
    size: BoxElement['size'],
    at: BoxElement['at'],
    storey?: string,
  ) => {
    count += 1;
    boxes.push({ id: `e${count}`, type, name, material: materials[material], size, at, storey });
  };
  add('IfcSite', 'Site', 'ground', [44, 0.4, 30], [0, -0.7, 0]);
  for (const [level, storey] of NAMES.entries()) {
    const floor = level * HEIGHT;
    add('IfcSlab', 'Slab 300', 'concrete', [LENGTH + 0.6, 0.3, DEPTH + 0.6], [0, floor - 0.3, 0], storey);
    for (const z of [-DEPTH / 2, DEPTH / 2]) {
      for (let x = -LENGTH / 2; x <= LENGTH / 2; x += BAY) {
        add('IfcColumn', 'Pier', 'brick', [0.8, HEIGHT - 0.3, 0.4], [x, floor, z], storey);
        if (x === LENGTH / 2) continue;
        const middle = x + BAY / 2;
        add('IfcWall', 'Parapet', 'brick', [BAY - 0.8, 0.8, 0.4], [middle, floor, z], storey);
        add(
          'IfcWindow',
          'Window 3.2 × 2.1',
          'glass',
          [BAY - 0.9, 2.05, 0.04],
          [middle, floor + 0.8, z],
          storey,
        );
        for (const side of [-1, 0, 1]) {
          const post = middle + side * (BAY / 2 - 0.43);
          add('IfcMember', 'Mullion', 'frame', [0.06, 2.1, 0.12], [post, floor + 0.8, z], storey);
        }
      }
    }
    for (const x of [-LENGTH / 2, LENGTH / 2]) {
      add('IfcWall', 'Gable wall', 'brick', [0.4, HEIGHT - 0.3, DEPTH - 0.4], [x, floor, 0], storey);
    }
    for (let x = -LENGTH / 2 + BAY; x < LENGTH / 2; x += BAY) {
      add('IfcWall', 'Partition', 'plaster', [0.12, HEIGHT - 0.3, 4.4], [x, floor, 3.6], storey);
    }
    add('IfcWall', 'Corridor wall', 'plaster', [LENGTH - 0.4, HEIGHT - 0.3, 0.12], [0, floor, 1.4], storey);
  }
  const top = NAMES.length * HEIGHT;
  add('IfcRoof', 'Roof', 'concrete', [LENGTH + 1.2, 0.35, DEPTH + 1.2], [0, top - 0.3, 0]);
  add('IfcWall', 'Plant room', 'frame', [6, 1.6, 4], [-4, top, 0]);
  const storeys = NAMES.map((name, level) => ({ name, elevation: level * HEIGHT - 0.3 }));
  return boxModel(boxes, storeys);
}
