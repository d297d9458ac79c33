import { BoxGeometry, Group, Mesh, MeshBasicMaterial } from 'three';
import { expect, test } from 'vitest';
import { splitByMaterial } from './splitByMaterial';

test('a box with a different colour on each side keeps them', () => {
  const materials = Array.from({ length: 6 }, () => new MeshBasicMaterial());
  const box = new Mesh(new BoxGeometry(), materials);
  const root = new Group().add(box);
  splitByMaterial(root);
  const sides = box.children as Mesh[];
  expect(sides.map(({ material }) => material)).toEqual(materials);
  expect(sides.map(({ geometry }) => geometry.getAttribute('position').count)).toEqual(Array(6).fill(6));
  expect(sides[0]?.geometry.getAttribute('normal').getX(0)).toBe(1);
  expect(box.geometry.hasAttribute('position')).toBe(false);
});
