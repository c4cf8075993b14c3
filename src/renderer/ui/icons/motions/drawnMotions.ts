/*
 * Describes icons that finish themselves once, by writing a line or filling a shape. Each constant
 * pairs SVG nodes with a CSS string, and the two meet through the ki- class names alone, so a
 * class must be renamed in both. The nodes show the finished icon; settle supplies the unfinished
 * start and stops at the finished state. Lines animated with drawn() need pathLength 1, because
 * its dash lengths count the whole line as 1.
 */
import type { IconMotion } from '#ui/icons/createKivoIcon.tsx'

import { around, drawn, settle, sheet } from './motionCss.ts'

/**
 * settle runs 0.3 / 2.4 = 0.125 of one keyframe cycle, so the tick is complete at 12.5% and is
 * held there.
 */
export const calendarCheckMotion: IconMotion = {
  motion: 'draw',
  loop: false,
  css: settle('ki-calendar-check-tick', 'ki-calendar-check-draw', { seconds: 0.3, frames: drawn() }),
  nodes: [
    [
      'path',
      {
        d: 'M6.5 5h11a3 3 0 0 1 3 3v9.5a3 3 0 0 1-3 3h-11a3 3 0 0 1-3-3v-9.5a3 3 0 0 1 3-3zM3.5 10h17M8 3v3.75M16 3v3.75',
      },
    ],
    ['path', { class: 'ki-calendar-check-tick', d: 'M8.75 15.1L11 17.35l4.25-4.35', pathLength: 1 }],
  ],
}

export const checkMotion: IconMotion = {
  motion: 'draw',
  loop: false,
  css: settle('ki-check-tick', 'ki-check-draw', { seconds: 0.3, frames: drawn() }),
  nodes: [['path', { class: 'ki-check-tick', d: 'M4.75 12.75l4.75 4.75L19.25 7', pathLength: 1 }]],
}

/**
 * Ring and tick share one clock of 0.5 s: the ring is complete at 60%, or 0.3 s, and the tick
 * stays undrawn until then. Move both 60s together, or the strokes overlap or leave a pause.
 */
export const checkCircleMotion: IconMotion = {
  motion: 'draw',
  loop: false,
  css: sheet(
    settle('ki-check-circle-ring', 'ki-check-circle-round', { seconds: 0.5, frames: drawn(0, 60) }),
    settle('ki-check-circle-tick', 'ki-check-circle-draw', { seconds: 0.5, frames: drawn(60) }),
  ),
  nodes: [
    ['path', { class: 'ki-check-circle-ring', d: 'M12 3a9 9 0 1 1 0 18 9 9 0 1 1 0-18', pathLength: 1 }],
    ['path', { class: 'ki-check-circle-tick', d: 'M8 12.25L10.75 15 16 9.5', pathLength: 1 }],
  ],
}

/**
 * The first tick stands still and only the second is written, so the icon can take over from a
 * single check.
 */
export const checkDoubleMotion: IconMotion = {
  motion: 'draw',
  loop: false,
  from: 'check',
  css: settle('ki-check-double-tick', 'ki-check-double-draw', { seconds: 0.25, frames: drawn() }),
  nodes: [
    ['path', { d: 'M2 12.75l4.75 4.75L15.75 7' }],
    ['path', { class: 'ki-check-double-tick', d: 'M12 16.5l1 1L22 7', pathLength: 1 }],
  ],
}

// How much of the line is written each time the pen has gone another sixth of its way.
const INK = [0, 0.3, 0.61, 0.72, 0.83, 0.93, 1].map(
  (part, step) => [(step * 100) / 6, `stroke-dasharray:1 1.1;stroke-dashoffset:${1.05 * (1 - part)}`] as const,
)

/**
 * Ink and pen need the same length and linear easing to stay together. The pen moves evenly, while
 * INK sets how much line is out: at half way 0.72 is written, an offset of 1.05 * 0.28 = 0.294.
 */
export const signatureMotion: IconMotion = {
  motion: 'draw',
  loop: false,
  css: sheet(
    settle('ki-signature-ink', 'ki-signature-write', { seconds: 0.6, easing: 'linear', frames: INK }),
    settle('ki-signature-pen', 'ki-signature-travel', {
      seconds: 0.6,
      easing: 'linear',
      frames: [
        [0, 'transform:translateX(-8px)'],
        [100, 'transform:none'],
      ],
    }),
  ),
  nodes: [
    [
      'path',
      {
        class: 'ki-signature-ink',
        d: 'M2.25 19.25c1.4-3.1 2.8-4.6 3.5-4.1s-1.1 3.6.1 4.1 2.15-2.2 3.1-1.95.3 1.95 1.5 1.95h1.8',
        pathLength: 1,
      },
    ],
    ['path', { class: 'ki-signature-pen', d: 'M12.75 15.25l.7-3.3 6.35-6.35a1.83 1.83 0 0 1 2.6 2.6l-6.35 6.35z' }],
  ],
}

/**
 * Without the preview the tick is drawn once and does not repeat, even where the host sets
 * --ki-loop.
 */
export const squareCheckMotion: IconMotion = {
  motion: 'draw',
  loop: false,
  css: settle('ki-square-check-tick', 'ki-square-check-draw', { seconds: 0.3, frames: drawn(), withPreview: false }),
  nodes: [
    ['path', { d: 'M7 4h10a3 3 0 0 1 3 3v10a3 3 0 0 1-3 3h-10a3 3 0 0 1-3-3v-10a3 3 0 0 1 3-3z' }],
    ['path', { class: 'ki-square-check-tick', d: 'M8 12.25L10.75 15 16 9.5', pathLength: 1 }],
  ],
}

/**
 * The filled copy grows over an outline with the same path, so change both paths together. It
 * needs its own origin, because SVG parts otherwise scale from the corner of the drawing.
 */
export const starMotion: IconMotion = {
  motion: 'fill',
  loop: false,
  css: sheet(
    around('ki-star-inner', 12, 12.9),
    settle('ki-star-inner', 'ki-star-fill', {
      seconds: 0.25,
      frames: [
        [0, 'transform:scale(.6);opacity:0'],
        [100, 'transform:none;opacity:1'],
      ],
    }),
  ),
  nodes: [
    [
      'path',
      { d: 'M12 3.5L14.53 9.42L20.94 10L16.09 14.23L17.53 20.5L12 17.2L6.47 20.5L7.91 14.23L3.06 10L9.47 9.42z' },
    ],
    [
      'path',
      {
        class: 'ki-star-inner',
        d: 'M12 3.5L14.53 9.42L20.94 10L16.09 14.23L17.53 20.5L12 17.2L6.47 20.5L7.91 14.23L3.06 10L9.47 9.42z',
        fill: 'currentColor',
        stroke: 'none',
      },
    ],
  ],
}
