/*
 * Describes icons that change once from one state to another, such as open to locked or menu to
 * cross. The nodes and the plain CSS rules give the final state, which is what remains when
 * reduced motion switches the animations off; the first frames give the earlier state. Where from
 * is set, it names the icon whose look the first frames start from. Parts that change together
 * share a length in seconds, and closes holds the lock movement used by two badges.
 */
import type { IconMotion } from '#ui/icons/createKivoIcon.tsx'

import { around, drawn, play, settle, sheet } from './motionCss.ts'

/**
 * It starts and ends without a transform, so the badge keeps its normal size while it waits for
 * its delay and after the click.
 */
const CLICK = [
  [0, 'transform:none'],
  [50, 'transform:scale(1.1)'],
  [100, 'transform:none'],
] as const

/** The badge's lock closes: first the leg of its shackle, then the whole lock clicks. */
/* @__NO_SIDE_EFFECTS__ */
const closes = (id: string) =>
  sheet(
    around(`ki-${id}-badge`, 18, 18.9),
    play(`ki-${id}-leg`, `ki-${id}-draw`, { seconds: 0.21, frames: drawn() }),
    play(`ki-${id}-badge`, `ki-${id}-click`, { seconds: 0.17, delay: 0.21, frames: CLICK }),
  )

/**
 * The gap pieces complete the outline of the open eye and fade while the slash is drawn. Their
 * plain rule of opacity 0 is needed as well: with reduced motion no animation hides them, and the
 * eye would look whole behind the slash.
 */
export const eyeOffMotion: IconMotion = {
  motion: 'swap',
  loop: false,
  from: 'eye',
  css: sheet(
    '.ki-eye-off-gap{opacity:0}',
    settle('ki-eye-off-gap', 'ki-eye-off-open', {
      seconds: 0.25,
      frames: [
        [0, 'opacity:1'],
        [100, 'opacity:0'],
      ],
    }),
    settle('ki-eye-off-slash', 'ki-eye-off-draw', { seconds: 0.25, frames: drawn() }),
  ),
  nodes: [
    [
      'path',
      {
        d: 'M16.95 17.15c-1.48 .87-3.16 1.35-4.95 1.35-4.1 0-7.6-2.5-9.5-6.5 1.02-2.15 2.51-3.87 4.3-5M9.93 5.72c.67-.15 1.36-.22 2.07-.22 4.1 0 7.6 2.5 9.5 6.5-.57 1.2-1.29 2.27-2.12 3.17M9.77 9.99a3 3 0 0 0 4.25 4.23',
      },
    ],
    [
      'path',
      {
        class: 'ki-eye-off-gap',
        d: 'M6.82 6.99c.95-.59 1.99-1.03 3.09-1.27M19.37 15.19c-.72 .77-1.53 1.43-2.4 1.95M14.04 14.2a3 3 0 0 0 .38-3.97M13.76 9.57a3 3 0 0 0-3.97 .4M14.41 10.21a3 3 0 0 0-.64-.63',
      },
    ],
    ['path', { class: 'ki-eye-off-slash', d: 'M3.5 3.5l17 17', pathLength: 1 }],
  ],
}

/**
 * The id passed to closes becomes part of the class names, so it must match ki-file-lock-badge and
 * ki-file-lock-leg. The leg is drawn in 0.21 s and the click takes the next 0.17 s, 0.38 s in all.
 * The leg lies inside the group so that it scales with the lock.
 */
export const fileLockMotion: IconMotion = {
  motion: 'swap',
  loop: false,
  css: closes('file-lock'),
  nodes: [
    [
      'path',
      {
        d: 'M19 10.54v-1.79l-5.75-5.75h-5.5a2.75 2.75 0 0 0-2.75 2.75v12.5a2.75 2.75 0 0 0 2.75 2.75h3.99M13.25 3v3.75a2 2 0 0 0 2 2h3.75',
      },
    ],
    [
      'g',
      { class: 'ki-file-lock-badge' },
      [
        [
          'path',
          {
            d: 'M15.9 16.75h4.2a1.4 1.4 0 0 1 1.4 1.4v2.2a1.4 1.4 0 0 1-1.4 1.4h-4.2a1.4 1.4 0 0 1-1.4-1.4v-2.2a1.4 1.4 0 0 1 1.4-1.4zM16 15.25a2 2 0 0 1 4 0v1.5',
          },
        ],
        ['path', { class: 'ki-file-lock-leg', d: 'M16 15.25v1.5', pathLength: 1 }],
      ],
    ],
  ],
}

/**
 * The bow starts 1 unit high and lands at 55%, or 0.165 s, and the left leg is fully drawn at the
 * same moment. Keep the 55 equal in both moves. The small rebound of .3 afterwards carries the leg
 * along, because it is part of the group.
 */
export const lockMotion: IconMotion = {
  motion: 'swap',
  loop: false,
  from: 'unlock',
  css: sheet(
    settle('ki-lock-bow', 'ki-lock-drop', {
      seconds: 0.3,
      frames: [
        [0, 'transform:translateY(-1px)'],
        [55, 'transform:none'],
        [75, 'transform:translateY(-.3px)'],
        [100, 'transform:none'],
      ],
    }),
    settle('ki-lock-leg', 'ki-lock-draw', { seconds: 0.3, frames: drawn(0, 55) }),
  ),
  nodes: [
    [
      'path',
      {
        d: 'M7.25 10.5h9.5a2.75 2.75 0 0 1 2.75 2.75v4.5a2.75 2.75 0 0 1-2.75 2.75h-9.5a2.75 2.75 0 0 1-2.75-2.75v-4.5a2.75 2.75 0 0 1 2.75-2.75zM12 14.5v2',
      },
    ],
    [
      'g',
      { class: 'ki-lock-bow' },
      [
        ['path', { d: 'M8 7.25a4 4 0 0 1 8 0v3.25' }],
        ['path', { class: 'ki-lock-leg', d: 'M8 7.25v3.25', pathLength: 1 }],
      ],
    ],
  ],
}

/**
 * The badge has the same coordinates as the one on the file icon, which lets closes use one fixed
 * origin, (18, 18.9), for both. Moving one badge means giving closes an origin per icon.
 */
export const messageLockMotion: IconMotion = {
  motion: 'swap',
  loop: false,
  css: closes('message-lock'),
  nodes: [
    ['path', { d: 'M11.71 17.75h-.21l-3.75 3.25v-3.25h-1.25a3 3 0 0 1-3-3v-7.25a3 3 0 0 1 3-3h11a3 3 0 0 1 3 3v3.63' }],
    [
      'g',
      { class: 'ki-message-lock-badge' },
      [
        [
          'path',
          {
            d: 'M15.9 16.75h4.2a1.4 1.4 0 0 1 1.4 1.4v2.2a1.4 1.4 0 0 1-1.4 1.4h-4.2a1.4 1.4 0 0 1-1.4-1.4v-2.2a1.4 1.4 0 0 1 1.4-1.4zM16 15.25a2 2 0 0 1 4 0v1.5',
          },
        ],
        ['path', { class: 'ki-message-lock-leg', d: 'M16 15.25v1.5', pathLength: 1 }],
      ],
    ],
  ],
}

/**
 * The knob is drawn in its right-hand position, with its centre at 15.75, and starts 8 units to
 * the left, at 7.75. Without a preview it stays there once it has arrived, even under --ki-loop.
 */
export const toggleMotion: IconMotion = {
  motion: 'swap',
  loop: false,
  css: settle('ki-toggle-knob', 'ki-toggle-slide', {
    seconds: 0.25,
    frames: [
      [0, 'transform:translateX(-8px)'],
      [100, 'transform:none'],
    ],
    withPreview: false,
  }),
  nodes: [
    [
      'path',
      {
        d: 'M8.25 6.25h7.5a5.75 5.75 0 0 1 5.75 5.75v0a5.75 5.75 0 0 1-5.75 5.75h-7.5a5.75 5.75 0 0 1-5.75-5.75v0a5.75 5.75 0 0 1 5.75-5.75z',
      },
    ],
    [
      'path',
      { class: 'ki-toggle-knob', d: 'M12.75 12a3 3 0 1 0 6 0a3 3 0 1 0-6 0z', fill: 'currentColor', stroke: 'none' },
    ],
  ],
}

/* @__NO_SIDE_EFFECTS__ */
const turn = (from: number, to: number) =>
  [
    [0, `transform:translateY(${from}px) rotate(0)`],
    [50, 'transform:translateY(0) rotate(0)'],
    [100, `transform:translateY(0) rotate(${to}deg)`],
  ] as const

/**
 * The three bars have the same path; turn moves the outer ones to heights 6 and 18 at first. By
 * 50%, 0.125 s, they meet in the middle, where the middle bar has just faded out, and then they
 * turn to 45 and -45 degrees. The plain rules repeat that end state for reduced motion, so change
 * the angles in both places. The frames list translateY before rotate throughout, so the browser
 * can blend them step by step.
 */
export const xMotion: IconMotion = {
  motion: 'swap',
  loop: false,
  from: 'menu',
  css: sheet(
    '.ki-x-top,.ki-x-bottom{transform-origin:12px 12px}.ki-x-top{transform:rotate(45deg)}.ki-x-bottom{transform:rotate(-45deg)}.ki-x-middle{opacity:0}',
    settle('ki-x-top', 'ki-x-fall', { seconds: 0.25, frames: turn(-6, 45), withPreview: false }),
    settle('ki-x-bottom', 'ki-x-rise', { seconds: 0.25, frames: turn(6, -45), withPreview: false }),
    settle('ki-x-middle', 'ki-x-fade', {
      seconds: 0.25,
      frames: [
        [0, 'opacity:1'],
        [50, 'opacity:0'],
        [100, 'opacity:0'],
      ],
      withPreview: false,
    }),
  ),
  nodes: [
    ['path', { class: 'ki-x-top', d: 'M3.87 12h16.26' }],
    ['path', { class: 'ki-x-middle', d: 'M3.87 12h16.26' }],
    ['path', { class: 'ki-x-bottom', d: 'M3.87 12h16.26' }],
  ],
}
