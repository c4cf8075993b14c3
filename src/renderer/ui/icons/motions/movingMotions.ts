/*
 * Describes icons in which a part shakes, swings, hops or flies once and ends where it is drawn.
 * Most use play, which runs the frames at their own length and adds a second, stretched set for a
 * host that repeats them through --ki-loop; those that slide in from elsewhere or nudge use
 * settle. The last frame has to be the icon at rest, because it is held afterwards. Parts that
 * turn or scale get their origin from around.
 */
import type { IconMotion } from '#ui/icons/createKivoIcon.tsx'

import { around, play, settle, sheet, SWAY } from './motionCss.ts'

/**
 * The swings shrink from 1.5 to .75 to .3 units, so the mark comes to rest without a jolt while
 * the ring stays still.
 */
export const alertCircleMotion: IconMotion = {
  motion: 'nudge',
  loop: false,
  css: settle('ki-alert-circle-mark', 'ki-alert-circle-nudge', {
    seconds: 0.4,
    easing: SWAY,
    frames: [
      [0, 'transform:none'],
      [20, 'transform:translateX(-1.5px)'],
      [45, 'transform:translateX(1.5px)'],
      [65, 'transform:translateX(-.75px)'],
      [85, 'transform:translateX(.3px)'],
      [100, 'transform:none'],
    ],
  }),
  nodes: [
    ['path', { d: 'M3 12a9 9 0 1 0 18 0a9 9 0 1 0-18 0z' }],
    ['path', { class: 'ki-alert-circle-mark', d: 'M12 7.5v5M12 16.2h0M11.6 16.2a.4 .4 0 1 0 .8 0a.4 .4 0 1 0-.8 0z' }],
  ],
}

/**
 * Both parts of the bell use these frames, so their swings differ in time but not in size.
 */
const RING = {
  seconds: 0.72,
  easing: SWAY,
  frames: [
    [0, 'transform:none'],
    [25, 'transform:rotate(12deg)'],
    [50, 'transform:rotate(-10deg)'],
    [75, 'transform:rotate(5deg)'],
    [100, 'transform:none'],
  ],
} as const

/**
 * Body and clapper turn about the same point at the top, (12, 3). The clapper follows 0.06 s
 * later, and since its repeat starts at delay + seconds, 0.78 s against 0.72 s, it keeps that lag.
 */
export const bellMotion: IconMotion = {
  motion: 'ring',
  loop: false,
  css: sheet(
    around('ki-bell-body', 12, 3),
    around('ki-bell-clap', 12, 3),
    play('ki-bell-body', 'ki-bell-ring', RING),
    play('ki-bell-clap', 'ki-bell-follow', { ...RING, delay: 0.06 }),
  ),
  nodes: [
    [
      'path',
      {
        class: 'ki-bell-body',
        d: 'M6 9.75a6 6 0 0 1 12 0c0 3.75.85 5.05 1.9 6.3a.85.85 0 0 1-.65 1.4H4.75a.85.85 0 0 1-.65-1.4C5.15 14.8 6 13.5 6 9.75zM12 2.75v1',
      },
    ],
    ['path', { class: 'ki-bell-clap', d: 'M9.75 20.25a2.5 2.5 0 0 0 4.5 0' }],
  ],
}

/**
 * The front sheet spans 9 to 20.5 on both axes. Moved by -5.5 it covers 3.5 to 15, exactly the
 * place of the sheet behind, so it seems to slide off it, going .4 too far before it settles.
 */
export const copyMotion: IconMotion = {
  motion: 'pop',
  loop: false,
  css: settle('ki-copy-front', 'ki-copy-pop', {
    seconds: 0.35,
    frames: [
      [0, 'transform:translate(-5.5px,-5.5px)'],
      [70, 'transform:translate(.4px,.4px)'],
      [100, 'transform:none'],
    ],
  }),
  nodes: [
    ['path', { d: 'M6 15h-.25a2.25 2.25 0 0 1-2.25-2.25v-7A2.25 2.25 0 0 1 5.75 3.5h7A2.25 2.25 0 0 1 15 5.75V6' }],
    [
      'path',
      {
        class: 'ki-copy-front',
        d: 'M11.75 9h6a2.75 2.75 0 0 1 2.75 2.75v6a2.75 2.75 0 0 1-2.75 2.75h-6a2.75 2.75 0 0 1-2.75-2.75v-6a2.75 2.75 0 0 1 2.75-2.75z',
      },
    ],
  ],
}

/**
 * The heart swells about a point near its lower tip, so it seems to rise from the hand, which does
 * not move.
 */
export const handHeartMotion: IconMotion = {
  motion: 'pop',
  loop: false,
  css: sheet(
    around('ki-hand-heart-heart', 14, 11),
    play('ki-hand-heart-heart', 'ki-hand-heart-pop', {
      seconds: 0.45,
      frames: [
        [0, 'transform:none'],
        [45, 'transform:translateY(-.5px) scale(1.1)'],
        [75, 'transform:scale(.97)'],
        [100, 'transform:none'],
      ],
    }),
  ),
  nodes: [
    [
      'path',
      {
        d: 'M3 14h2.5a4 4 0 0 1 2.5.85l1.05.85h3.2a1.6 1.6 0 0 1 0 3.2H9.5M13.5 17l5-2.75a1.65 1.65 0 0 1 1.65 2.85l-5.9 3.45a5 5 0 0 1-2.5.7H3',
      },
    ],
    ['path', { class: 'ki-hand-heart-heart', d: 'M14 11.6l-3.45-3.4a2.4 2.4 0 0 1 3.45-3.3 2.4 2.4 0 0 1 3.45 3.3z' }],
  ],
}

/**
 * The ground ring has opacity 0 in a plain rule as well as in its last frame, so it stays hidden
 * where reduced motion removes the animation. It appears between 58% and 62%, around the pin's
 * landing at 60%, about 0.32 s in. Both moves must keep the same length for that to fit.
 */
export const mapPinMotion: IconMotion = {
  motion: 'pop',
  loop: false,
  css: sheet(
    '.ki-map-pin-ground{opacity:0}',
    around('ki-map-pin-pin', 12, 21),
    around('ki-map-pin-ground', 12, 21),
    play('ki-map-pin-pin', 'ki-map-pin-pop', {
      seconds: 0.54,
      frames: [
        [0, 'transform:none'],
        [35, 'transform:translateY(-2px)'],
        [60, 'transform:none'],
        [80, 'transform:scale(1.06)'],
        [100, 'transform:none'],
      ],
    }),
    play('ki-map-pin-ground', 'ki-map-pin-spread', {
      seconds: 0.54,
      frames: [
        [0, 'transform:scale(.5);opacity:0'],
        [58, 'transform:scale(.5);opacity:0'],
        [62, 'transform:scale(.6);opacity:.8'],
        [100, 'transform:scale(1.2);opacity:0'],
      ],
    }),
  ),
  nodes: [
    [
      'path',
      {
        class: 'ki-map-pin-pin',
        d: 'M12 21c4.5-4.4 6.75-7.9 6.75-10.9a6.75 6.75 0 0 0-13.5 0c0 3 2.25 6.5 6.75 10.9zM9.5 10a2.5 2.5 0 1 0 5 0a2.5 2.5 0 1 0-5 0z',
      },
    ],
    ['ellipse', { class: 'ki-map-pin-ground', cx: 12, cy: 21, rx: 5.5, ry: 1.75 }],
  ],
}

/**
 * The plane draws back, leaves to the upper right and returns from the lower left. The jump
 * between sides happens at opacity 0. In the repeating set 50 and 50.1 become 11.67% and 11.69%,
 * still apart after rounding to two decimals.
 */
export const sendMotion: IconMotion = {
  motion: 'send',
  loop: false,
  css: play('ki-send-plane', 'ki-send-fly', {
    seconds: 0.56,
    frames: [
      [0, 'transform:none;opacity:1'],
      [20, 'transform:translate(-.75px,.75px);opacity:1'],
      [50, 'transform:translate(4px,-4px);opacity:0'],
      [50.1, 'transform:translate(-4px,4px);opacity:0'],
      [100, 'transform:none;opacity:1'],
    ],
  }),
  nodes: [['path', { class: 'ki-send-plane', d: 'M20.5 3.5L3.5 9.75l7 3.75 3.75 7zM10.5 13.5l4-4' }]],
}
