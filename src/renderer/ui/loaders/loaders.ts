// The drawings of the loaders and the numbers they were tuned with. Lengths are units of each drawing's view box.

/** The first entry that is large enough for the drawn size holds; null fits every size. */
export type BySize = readonly { readonly maxSize: number | null; readonly px: number }[]

/**
 * Limits are inclusive: 16 still gets 1.5, while 17 moves on to 1.7. The closing null entry
 * catches every size above 56.
 */
const strokePx: BySize = [
  { maxSize: 16, px: 1.5 },
  { maxSize: 24, px: 1.7 },
  { maxSize: 36, px: 2 },
  { maxSize: 56, px: 2.3 },
  { maxSize: null, px: 2.6 },
]

/**
 * The group is turned by 6 degrees about the foot of the stem at (11, 22.4), then shifted. Stem
 * pieces leave gaps of 1.7 units, as between 15.9 and 14.2, where the bands sit. The leaf is drawn
 * from its origin, and each place rotates it, mirrors it if needed, and then moves it there. The
 * const assertion keeps ids and kinds literal, which the drawing relies on to look up classes and
 * tell a leaf from a path.
 */
const bamboo = {
  viewBox: [0, 0, 24, 24],
  group: { transform: 'translate(0.6 0) rotate(6 11 22.4)' },
  smallBelow: 28,
  leaf: ['M0 0C2-1.9 5.4-2.9 8.8-1.7C6.2.9 2.8 1.4 0 0Z'],
  parts: [
    { id: 's1', kind: 'stem', d: 'M11 22.4V15.9' },
    { id: 'b1', kind: 'band', d: 'M9.7 15.09H12.3' },
    { id: 's2', kind: 'stem', d: 'M11 14.2V9.2' },
    { id: 'leafL', kind: 'leaf', place: 'translate(10.7 14.9) scale(-1 1) rotate(-26)' },
    { id: 'b2', kind: 'band', d: 'M9.7 8.39H12.3' },
    { id: 's3', kind: 'stem', d: 'M11 7.5V2.4' },
    { id: 'leafR', kind: 'leaf', place: 'translate(11.3 8.2) rotate(-26)' },
  ],
} as const

/**
 * The height helper repeats the 66 by 58 box in its own formula, so the two must change together.
 * The head clip and the ear masks also belong together: the left hole ends at x 21.2 and the left
 * mask at 21.6, an overlap of 0.4 units that hides the seam. Feature strokes matter from size 36,
 * where the face begins.
 */
const trace = {
  viewBox: [0, 0, 66, 58],
  geometry: {
    head: 'M31.95 12.6C36.2 12.6 40.2 13.4 43.7 14.9C45.6 9.6 50 5.6 54.4 6.1C58.6 6.6 60.2 12.6 58.7 18.2C58.1 20.4 57.2 22.3 56 23.9C58.5 27.3 59.9 31.1 59.9 35C59.9 45.2 47.6 51.6 31.95 51.6C16.3 51.6 4 45.2 4 35C4 31.1 5.4 27.3 7.9 23.9C6.7 22.3 5.8 20.4 5.2 18.2C3.7 12.6 5.3 6.6 9.5 6.1C13.9 5.6 18.3 9.6 20.2 14.9C23.7 13.4 27.7 12.6 31.95 12.6Z',
    headClip: 'M-10-10H76V68H-10ZM-4-4H21.2V14.6L7.6 24.6H-4ZM68-4H42.7V14.6L56.3 24.6H68Z',
    earMaskL: 'M-4-4H21.6V14.8L7.7 25.1H-4Z',
    earMaskR: 'M68-4H42.3V14.8L56.2 25.1H68Z',
    earMaskBlur: 0.35,
    innerEarL: 'M10 19.4C8.6 15.9 8.7 11.6 10.7 11.1C13 10.6 15.3 13.6 16.1 16.5C13.8 17.2 11.7 18.2 10 19.4Z',
    innerEarR: 'M53.9 19.4C55.3 15.9 55.2 11.6 53.2 11.1C50.9 10.6 48.6 13.6 47.8 16.5C50.1 17.2 52.2 18.2 53.9 19.4Z',
    innerEarOpacity: 0.26,
    eyeL: { cx: 24.39, cy: 34.61, r: 2.15 },
    eyeR: { cx: 39.66, cy: 34.61, r: 2.15 },
    winkR: 'M36.9 35.4C38.4 33.4 41 33.4 42.5 35.4',
    nose: 'M30.2 38.3C31.2 37.7 32.7 37.7 33.7 38.3C33.5 39.5 32.7 40.1 31.95 40.1C31.2 40.1 30.4 39.5 30.2 38.3Z',
    philtrum: 'M31.95 40.1V42.2',
    mouth: {
      neutral: 'M28.9 41.8Q30.4 43.4 31.95 42.2Q33.5 43.4 35 41.8',
      smile: 'M28.2 41.3Q30.1 45.1 31.95 42.9Q33.8 45.1 35.7 41.3',
      retry: 'M29.4 43.6Q30.7 42.7 31.95 43.2Q33.2 42.7 34.5 43.6',
    },
    muzzle:
      'M31.95 36.1C37.3 36.1 40.7 38.9 40.7 42.4C40.7 46 37 48.3 31.95 48.3C26.9 48.3 23.2 46 23.2 42.4C23.2 38.9 26.6 36.1 31.95 36.1Z',
    muzzleOpacity: 0.12,
    browL: 'M21.9 28.9C23.2 28 25.2 27.9 26.6 28.4',
    browR: 'M42 28.9C40.7 28 38.7 27.9 37.3 28.4',
    sparks: ['M61.6 22.4L64.2 21', 'M60.9 12.2L63.2 9.6', 'M2.3 22.4L-.3 21', 'M3 12.2L.7 9.6', 'M31.95 7.6V4.2'],
    landL: 'M17.6 53.8H25.6',
    landR: 'M38.2 53.8H46.2',
  },
  strokes: {
    outlinePx: [
      { maxSize: 24, px: 1.6 },
      { maxSize: 40, px: 2 },
      { maxSize: 56, px: 2.4 },
      { maxSize: null, px: 2.8 },
    ],
    featurePx: [
      { maxSize: 40, px: 1.5 },
      { maxSize: 56, px: 1.8 },
      { maxSize: null, px: 2.1 },
    ],
  },
  faceFrom: 36,
  // Just long enough for a smile: someone is waiting for the shell behind it.
  launchDone: { startAtMs: 1200, holdMs: 200, reducedHoldMs: 100 },
} as const

/**
 * Line ids are also the keys of the sampled frames, so a renamed line would stop moving. Lines
 * with small set to false are left out below 28, where the leaf is enlarged by 1.5 instead. The
 * duration is one cycle in milliseconds.
 */
const wind = {
  viewBox: [0, 0, 48, 48],
  lineWeight: 0.72,
  duration: 4800,
  smallBelow: 28,
  ground: { d: 'M5 42.5H43' },
  lines: [
    {
      id: 'high',
      d: 'M4 14.5H29.5C33.6 14.5 35.6 12 35.6 9.4C35.6 7.1 33.9 5.6 31.9 5.6C30 5.6 28.7 6.9 28.7 8.5',
      small: true,
    },
    {
      id: 'middle',
      d: 'M8 22H38.8C42 22 43.7 24 43.7 26.1C43.7 28 42.3 29.3 40.6 29.3C39.2 29.3 38.2 28.4 38.2 27.2',
      small: true,
    },
    { id: 'low', d: 'M3 31.5H27', small: false },
  ],
  leaf: { d: 'M-6 1.2C-3.6-3.4 1.6-5 6.4-3.4C4.6 1.4-.8 3.6-6 1.2ZM-6 1.2C-3.2.6-.4-.5 2.4-1.9', smallScale: 1.5 },
} as const

/**
 * Each placeholder in the count text is replaced once, so it should appear once.
 */
const grove = {
  ring: {
    viewBox: [0, 0, 24, 24],
    cx: 12,
    cy: 12,
    r: 9.5,
    strokeUnits: [
      { maxSize: 20, units: 2.6 },
      { maxSize: 32, units: 2.2 },
      { maxSize: null, units: 1.8 },
    ],
  },
  copy: { count: '{done} of {total}' },
} as const

/**
 * The drawing keys double as variant names, by which the size helper looks up its threshold.
 */
export const loaders = { shared: { strokePx }, bamboo, trace, wind, grove }
