/*
 * Describes icons that keep pulsing in place through scale and opacity, without travelling. Every
 * css string goes through loop, so the frames repeat without end and begin and end alike to hide
 * the seam. Parts that belong together run for the same number of seconds, which keeps their
 * phases fixed from lap to lap. FADING is the shared pulse for simple cases; it sinks to .45, so
 * the part never vanishes.
 */
import type { IconMotion } from '#ui/icons/createKivoIcon.tsx'

import { around, FADING, loop, sheet } from './motionCss.ts'

/**
 * Each star has its own centre as origin, or it would drift while it scales. Both laps last 1.6 s,
 * so the small star is at its faintest just when the large one is biggest, at 0.8 s.
 */
export const aiMotion: IconMotion = {
  motion: 'twinkle',
  loop: true,
  css: sheet(
    around('ki-ai-large', 10.5, 13),
    around('ki-ai-small', 18, 5.5),
    loop('ki-ai-large', 'ki-ai-breathe', {
      seconds: 1.6,
      frames: [
        [0, 'transform:none'],
        [50, 'transform:scale(1.05)'],
        [100, 'transform:none'],
      ],
    }),
    loop('ki-ai-small', 'ki-ai-twinkle', {
      seconds: 1.6,
      frames: [
        [0, 'transform:none;opacity:1'],
        [50, 'transform:scale(.6);opacity:.35'],
        [100, 'transform:none;opacity:1'],
      ],
    }),
  ),
  nodes: [
    [
      'path',
      {
        class: 'ki-ai-large',
        d: 'M10.5 5.25c.95 4.9 2.85 6.8 7.75 7.75-4.9.95-6.8 2.85-7.75 7.75-.95-4.9-2.85-6.8-7.75-7.75 4.9-.95 6.8-2.85 7.75-7.75z',
      },
    ],
    [
      'path',
      {
        class: 'ki-ai-small',
        d: 'M18 2.25c.45 2.2 1.05 2.8 3.25 3.25-2.2.45-2.8 1.05-3.25 3.25-.45-2.2-1.05-2.8-3.25-3.25 2.2-.45 2.8-1.05 3.25-3.25z',
      },
    ],
  ],
}

/**
 * At 2.4 s with the default easing, this pulse matches the fade that loop substitutes for reduced
 * motion, so the blade looks the same in both settings.
 */
export const keyMotion: IconMotion = {
  motion: 'pulse',
  loop: true,
  css: loop('ki-key-blade', 'ki-key-pulse', { seconds: 2.4, frames: FADING }),
  nodes: [
    ['path', { d: 'M3.5 16a4.5 4.5 0 1 0 9 0a4.5 4.5 0 1 0-9 0z' }],
    ['path', { class: 'ki-key-blade', d: 'M11.2 12.8L20 4M16.25 7.75l3 3' }],
  ],
}

/** All dots go at once and come back one after another. */
/* @__NO_SIDE_EFFECTS__ */
const returns = (order: number) => {
  // The name has to match a class in the nodes of passcodeMotion, which number their dots from 1.
  const part = `ki-passcode-dot${order}`
  // Both states name transform and opacity, so a dot holds still between two equal frames.
  const gone = 'transform:scale(.4);opacity:0'
  const there = 'transform:none;opacity:1'
  // Return starts at 34%, 48% and 62% for orders 1 to 3 and takes 14%, so a dot begins when the
  // one before has arrived. Order 3 ends at 76%, which leaves a rest with all dots shown. An order
  // of 5 would end at 104%, beyond the range of keyframes.
  const back = 20 + order * 14
  // With fill-box the origin is the middle of the dot itself, so the same rule serves all
  // positions.
  return sheet(
    `.${part}{transform-box:fill-box;transform-origin:center}`,
    loop(part, `ki-passcode-wave${order}`, {
      seconds: 2.4,
      easing: 'cubic-bezier(.2,0,0,1)',
      frames: [
        [0, there],
        [12, gone],
        [back, gone],
        [back + 14, there],
        [100, there],
      ],
    }),
  )
}

/**
 * The numbers rise from left to right in the drawing, which sets the direction in which the dots
 * come back.
 */
export const passcodeMotion: IconMotion = {
  motion: 'wave',
  loop: true,
  css: sheet(returns(1), returns(2), returns(3)),
  nodes: [
    ['path', { d: 'M5.75 6.5h12.5a3 3 0 0 1 3 3v5a3 3 0 0 1-3 3h-12.5a3 3 0 0 1-3-3v-5a3 3 0 0 1 3-3z' }],
    ['path', { class: 'ki-passcode-dot1', d: 'M7.5 12h0M7 12a.5 .5 0 1 0 1 0a.5 .5 0 1 0-1 0z' }],
    ['path', { class: 'ki-passcode-dot2', d: 'M12 12h0M11.5 12a.5 .5 0 1 0 1 0a.5 .5 0 1 0-1 0z' }],
    ['path', { class: 'ki-passcode-dot3', d: 'M16.5 12h0M16 12a.5 .5 0 1 0 1 0a.5 .5 0 1 0-1 0z' }],
  ],
}

/**
 * The ring stays steady and the filled dot alone fades, reaching its faintest after 1 s.
 */
export const recordMotion: IconMotion = {
  motion: 'pulse',
  loop: true,
  css: loop('ki-record-dot', 'ki-record-pulse', { seconds: 2, frames: FADING }),
  nodes: [
    ['path', { d: 'M3 12a9 9 0 1 0 18 0a9 9 0 1 0-18 0z' }],
    [
      'path',
      { class: 'ki-record-dot', d: 'M7 12a5 5 0 1 0 10 0a5 5 0 1 0-10 0z', fill: 'currentColor', stroke: 'none' },
    ],
  ],
}

/**
 * Only the rays pulse; the lamp and its base keep full strength.
 */
export const sirenMotion: IconMotion = {
  motion: 'pulse',
  loop: true,
  css: loop('ki-siren-rays', 'ki-siren-pulse', { seconds: 1.6, frames: FADING }),
  nodes: [
    [
      'path',
      {
        d: 'M6.25 17v-4.25a5.75 5.75 0 0 1 11.5 0V17M5.5 17h13a1.25 1.25 0 0 1 1.25 1.25v1a1.25 1.25 0 0 1-1.25 1.25h-13a1.25 1.25 0 0 1-1.25-1.25v-1a1.25 1.25 0 0 1 1.25-1.25zM9.75 13a2.25 2.25 0 0 1 2.25-2.25',
      },
    ],
    ['path', { class: 'ki-siren-rays', d: 'M12 2.5v1.75M4.75 5.25L6 6.5M19.25 5.25L18 6.5' }],
  ],
}

/**
 * The inner wave dips at 25%, or 0.3 s, and is back at 50%, when the outer one starts its own dip
 * to 75%. The dips run outwards in turn as long as both laps last 1.2 s.
 */
export const speakerMotion: IconMotion = {
  motion: 'wave',
  loop: true,
  css: sheet(
    loop('ki-speaker-inner', 'ki-speaker-near', {
      seconds: 1.2,
      frames: [
        [0, 'opacity:1'],
        [25, 'opacity:.3'],
        [50, 'opacity:1'],
        [100, 'opacity:1'],
      ],
    }),
    loop('ki-speaker-outer', 'ki-speaker-far', {
      seconds: 1.2,
      frames: [
        [0, 'opacity:1'],
        [50, 'opacity:1'],
        [75, 'opacity:.3'],
        [100, 'opacity:1'],
      ],
    }),
  ),
  nodes: [
    [
      'path',
      {
        d: 'M3.25 9.75v4.5a1.25 1.25 0 0 0 1.25 1.25h2.4l4.35 3.8a.85.85 0 0 0 1.4-.64V5.34a.85.85 0 0 0-1.4-.64L6.9 8.5H4.5a1.25 1.25 0 0 0-1.25 1.25z',
      },
    ],
    ['path', { class: 'ki-speaker-inner', d: 'M15.9 9.25a4.1 4.1 0 0 1 0 5.5' }],
    ['path', { class: 'ki-speaker-outer', d: 'M18.6 6.5a8 8 0 0 1 0 11' }],
  ],
}
