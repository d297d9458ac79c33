import { expect, test } from 'vitest';
import { regionInView } from './useRegionInView';

const SHEET = { width: 2000, height: 1000 };
const VIEW = { left: 100, top: 50, width: 800, height: 400 };
const sheetAt = (left: number, top: number) => ({ left, top, width: 4000, height: 2000 });

test('the visible region has a margin, whole pixels, and stays within the page', () => {
  // Each point has two pixels, so the view covers 400 × 200 points.
  expect(regionInView(sheetAt(-900, -750), VIEW, SHEET, 3)).toEqual({
    x: 400,
    y: 350,
    width: 600,
    height: 300,
  });
  expect(regionInView(sheetAt(100, 50), VIEW, SHEET, 3)).toEqual({ x: 0, y: 0, width: 500, height: 250 });
  const { x = 0 } = regionInView(sheetAt(-901, 50), VIEW, SHEET, 3) ?? {};
  expect(x * 3).toBeCloseTo(Math.round(x * 3));
  expect(regionInView(sheetAt(2000, 50), VIEW, SHEET, 3)).toBeNull();
});
