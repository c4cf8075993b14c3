/*
 * Describes icons that move for as long as they are shown, by sending dots along wires, passing
 * arrows through or turning a part. Each css string is built with loop, whose keyframes start
 * again from 0% without a pause, so the last frame must look like the first or be invisible. Where
 * less motion is wanted, loop replaces the movement with a slow fade of the same part; dots that
 * make sense only while travelling are hidden there instead. Distances in px are units of the
 * drawing's grid.
 */
import type { IconMotion } from '#ui/icons/createKivoIcon.tsx'

import { around, breathe, hideAtRest, loop, sheet } from './motionCss.ts'

/**
 * The frames at 20% and 80% leave out transform, so the dot travels in one sweep from 0% to 100%
 * while its opacity rises, holds and falls on its own.
 */
const SEND = {
  seconds: 1.4,
  frames: [
    [0, 'opacity:0;transform:none'],
    [20, 'opacity:1'],
    [80, 'opacity:1'],
    [100, 'opacity:0;transform:translate(5.5px,3.25px)'],
  ],
} as const

/**
 * The second dot starts 0.7 s late, half of the 1.4 s lap, so the two follow each other evenly.
 * While it waits, the backwards fill of loop keeps it at the first frame, which is invisible. With
 * reduced motion both dots go and the phone's outline fades instead.
 */
export const devicesMotion: IconMotion = {
  motion: 'flow',
  loop: true,
  css: sheet(
    loop('ki-devices-first', 'ki-devices-flow', SEND),
    loop('ki-devices-second', 'ki-devices-follow', { ...SEND, delay: 0.7 }),
    hideAtRest('ki-devices-first'),
    hideAtRest('ki-devices-second'),
    breathe('ki-devices-phone'),
  ),
  nodes: [
    [
      'path',
      {
        d: 'M11.83 15.5h-6.83a2.5 2.5 0 0 1-2.5-2.5v-6.5a2.5 2.5 0 0 1 2.5-2.5h11a2.5 2.5 0 0 1 2.5 2.5v.09M6.5 19.25h5',
      },
    ],
    [
      'path',
      {
        class: 'ki-devices-phone',
        d: 'M16.75 9.5h2.75a2 2 0 0 1 2 2v7.5a2 2 0 0 1-2 2h-2.75a2 2 0 0 1-2-2v-7.5a2 2 0 0 1 2-2z',
      },
    ],
    ['circle', { class: 'ki-devices-first', cx: 7.25, cy: 8, r: 1.2, fill: 'currentColor', stroke: 'none' }],
    ['circle', { class: 'ki-devices-second', cx: 7.25, cy: 8, r: 1.2, fill: 'currentColor', stroke: 'none' }],
  ],
}

/** Leaves towards one side while it fades and comes back from the other. */
/* @__NO_SIDE_EFFECTS__ */
const passes = (by: number) => ({
  seconds: 1.4,
  easing: 'cubic-bezier(.2,0,0,1)',
  frames: [
    [0, 'transform:none;opacity:1'],
    [30, `transform:translateY(${by}px);opacity:0`],
    [30.1, `transform:translateY(${-by}px);opacity:0`],
    [75, 'transform:none;opacity:1'],
    [100, 'transform:none;opacity:1'],
  ] as const,
})

/**
 * With 3 the arrow sinks 3 units and is gone at 30%, jumps to 3 above at 30.1% and is back by 75%.
 * The jump needs its own percentage: two frames at 30% would merge and lose the exit below.
 */
export const downloadMotion: IconMotion = {
  motion: 'send',
  loop: true,
  css: loop('ki-download-arrow', 'ki-download-send', passes(3)),
  nodes: [
    ['path', { d: 'M4.5 15.75V17a3 3 0 0 0 3 3h9a3 3 0 0 0 3-3v-1.25' }],
    ['path', { class: 'ki-download-arrow', d: 'M12 4v11M7.5 10.5L12 15l4.5-4.5' }],
  ],
}

/**
 * The glass turns to 184 degrees in 0.48 s, falls back to 180 and rests until 2 s. The next lap
 * starts at 0 degrees, a jump nobody sees because the drawing looks the same after half a turn; a
 * mark in one half alone would reveal it.
 */
export const hourglassMotion: IconMotion = {
  motion: 'spin',
  loop: true,
  css: sheet(
    around('ki-hourglass-glass', 12, 12),
    loop('ki-hourglass-glass', 'ki-hourglass-spin', {
      seconds: 2,
      frames: [
        [0, 'transform:rotate(0)'],
        [24, 'transform:rotate(184deg)'],
        [32, 'transform:rotate(180deg)'],
        [100, 'transform:rotate(180deg)'],
      ],
    }),
  ),
  nodes: [
    [
      'path',
      {
        class: 'ki-hourglass-glass',
        d: 'M5.75 3.25h12.5M5.75 20.75h12.5M7.5 3.25v2.9a3.5 3.5 0 0 0 1.2 2.65L12 12l3.3-3.2a3.5 3.5 0 0 0 1.2-2.65v-2.9M7.5 20.75v-2.9a3.5 3.5 0 0 1 1.2-2.65L12 12l3.3 3.2a3.5 3.5 0 0 1 1.2 2.65v2.9',
      },
    ],
  ],
}

/**
 * Linear easing keeps the speed even across laps; the default of loop would slow the arrows down
 * at each full turn.
 */
export const refreshMotion: IconMotion = {
  motion: 'spin',
  loop: true,
  css: sheet(
    around('ki-refresh-arrows', 12, 12),
    loop('ki-refresh-arrows', 'ki-refresh-spin', {
      seconds: 1.6,
      easing: 'linear',
      frames: [
        [0, 'transform:rotate(0)'],
        [100, 'transform:rotate(360deg)'],
      ],
    }),
  ),
  nodes: [
    [
      'path',
      {
        class: 'ki-refresh-arrows',
        d: 'M4.3 8.7A8.38 8.38 0 0 1 20 9.5M20 4.5v5h-5M19.7 15.3A8.38 8.38 0 0 1 4 14.5M4 19.5v-5h5',
      },
    ],
  ],
}

/**
 * The negative distance reverses the path: the arrow leaves 3 units upwards and returns from 3
 * units below.
 */
export const uploadMotion: IconMotion = {
  motion: 'send',
  loop: true,
  css: loop('ki-upload-arrow', 'ki-upload-send', passes(-3)),
  nodes: [
    ['path', { d: 'M4.5 15.75V17a3 3 0 0 0 3 3h9a3 3 0 0 0 3-3v-1.25' }],
    ['path', { class: 'ki-upload-arrow', d: 'M12 15V4M7.5 8.5L12 4l4.5 4.5' }],
  ],
}

/**
 * Dash and gap add up to 11 + 4 = 15, and the offset runs through exactly those 15, so the end of
 * a lap matches its start. The line is 11 long, which means it is whole at that moment. The dashes
 * exist in the keyframes alone, so with reduced motion the line is solid.
 */
export const voicemailMotion: IconMotion = {
  motion: 'flow',
  loop: true,
  css: loop('ki-voicemail-tape', 'ki-voicemail-flow', {
    seconds: 1.4,
    easing: 'linear',
    frames: [
      [0, 'stroke-dasharray:11 4;stroke-dashoffset:15'],
      [100, 'stroke-dasharray:11 4;stroke-dashoffset:0'],
    ],
  }),
  nodes: [
    [
      'path',
      {
        d: 'M2.75 12a3.75 3.75 0 1 0 7.5 0a3.75 3.75 0 1 0-7.5 0zM13.75 12a3.75 3.75 0 1 0 7.5 0a3.75 3.75 0 1 0-7.5 0z',
      },
    ],
    ['path', { class: 'ki-voicemail-tape', d: 'M6.5 15.75h11' }],
  ],
}

/**
 * The dots trace the wires by hand-set offsets. The top one covers the 5 units of its wire; the
 * side one goes 6 down, rounds the corner of radius 2 through (.6, 7.4) to (2, 8) and ends at (8,
 * 8). A change to the wires' path has to be carried into these frames.
 */
export const workflowMotion: IconMotion = {
  motion: 'flow',
  loop: true,
  css: sheet(
    loop('ki-workflow-top', 'ki-workflow-across', {
      seconds: 1.6,
      easing: 'linear',
      frames: [
        [0, 'opacity:0;transform:none'],
        [20, 'opacity:1'],
        [80, 'opacity:1'],
        [100, 'opacity:0;transform:translateX(5px)'],
      ],
    }),
    loop('ki-workflow-side', 'ki-workflow-down', {
      seconds: 1.6,
      easing: 'linear',
      frames: [
        [0, 'opacity:0;transform:none'],
        [15, 'opacity:1'],
        [40, 'transform:translateY(6px)'],
        [50, 'transform:translate(.6px,7.4px)'],
        [60, 'transform:translate(2px,8px)'],
        [85, 'opacity:1'],
        [100, 'opacity:0;transform:translate(8px,8px)'],
      ],
    }),
    hideAtRest('ki-workflow-top'),
    hideAtRest('ki-workflow-side'),
    breathe('ki-workflow-wires'),
  ),
  nodes: [
    [
      'path',
      {
        d: 'M5.25 3.5h2.5a1.75 1.75 0 0 1 1.75 1.75v2.5a1.75 1.75 0 0 1-1.75 1.75h-2.5a1.75 1.75 0 0 1-1.75-1.75v-2.5a1.75 1.75 0 0 1 1.75-1.75zM16.25 3.5h2.5a1.75 1.75 0 0 1 1.75 1.75v2.5a1.75 1.75 0 0 1-1.75 1.75h-2.5a1.75 1.75 0 0 1-1.75-1.75v-2.5a1.75 1.75 0 0 1 1.75-1.75zM16.25 14.5h2.5a1.75 1.75 0 0 1 1.75 1.75v2.5a1.75 1.75 0 0 1-1.75 1.75h-2.5a1.75 1.75 0 0 1-1.75-1.75v-2.5a1.75 1.75 0 0 1 1.75-1.75z',
      },
    ],
    ['path', { class: 'ki-workflow-wires', d: 'M9.5 6.5h5M6.5 9.5v6a2 2 0 0 0 2 2h6' }],
    ['circle', { class: 'ki-workflow-top', cx: 9.5, cy: 6.5, r: 1.6, fill: 'currentColor', stroke: 'none' }],
    ['circle', { class: 'ki-workflow-side', cx: 6.5, cy: 9.5, r: 1.6, fill: 'currentColor', stroke: 'none' }],
  ],
}
