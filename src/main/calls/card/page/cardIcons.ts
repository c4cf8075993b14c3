// Paths on a 24 by 24 grid, in the hand of the screens' icons.
const HANDSET =
  'M5.5 3.5h2.6a1.75 1.75 0 0 1 1.65 1.2l.95 2.85a1.75 1.75 0 0 1-.4 1.8L8.9 10.75a12.5 12.5 0 0 0 4.35 4.35l1.4-1.4a1.75 1.75 0 0 1 1.8-.4l2.85.95a1.75 1.75 0 0 1 1.2 1.65v2.6a2 2 0 0 1-2 2C10.5 20.5 3.5 13.5 3.5 5.5a2 2 0 0 1 2-2z'
/**
 * Kept apart from the stand, because the muted icon fills the capsule while the stand stays a
 * line.
 */
const MIC_CAPSULE = 'M8.75 6a3.25 3.25 0 0 1 6.5 0v5a3.25 3.25 0 0 1-6.5 0z'
/**
 * The arc of radius 7 runs from 5 to 19 and is lowest at 11.25 + 7 = 18.25, which is where the
 * stem begins.
 */
const MIC_STAND = 'M5 11.25a7 7 0 0 0 14 0M12 18.25v3'

/**
 * A circle of radius 0.6 around the point, drawn as two half turns from its left edge: for 12 and
 * 5 it starts at 11.4 and 5.
 */
const dot = (x: number, y: number) => `M${x - 0.6} ${y}a.6 .6 0 1 0 1.2 0a.6 .6 0 1 0-1.2 0z`

/**
 * An icon may have a filled path, an outline or both. The keypad's dots stand in three rows of
 * three, 5.7 apart from row to row, with a tenth one below the middle column.
 */
const ICONS = {
  answer: { filled: HANDSET },
  hangup: {
    filled:
      'M22.08 14.04l-1.75 1.75a1.66 1.66 0 0 1-1.91 .3l-2.56-1.27a1.66 1.66 0 0 1-.94-1.48v-1.88a11.88 11.88 0 0 0-5.84 0v1.88a1.66 1.66 0 0 1-.94 1.48l-2.56 1.27a1.66 1.66 0 0 1-1.91-.3l-1.75-1.75a1.9 1.9 0 0 1 0-2.68c5.38-5.38 14.78-5.38 20.16 0a1.9 1.9 0 0 1 0 2.68z',
  },
  mic: { outline: MIC_CAPSULE + MIC_STAND },
  'mic-off': { filled: MIC_CAPSULE, outline: `${MIC_STAND}M3.5 3.5l17 17` },
  pause: { outline: 'M8.5 5v14M15.5 5v14' },
  play: { filled: 'M7 5.3v13.4a1.1 1.1 0 0 0 1.66.95l11.2-6.7a1.1 1.1 0 0 0 0-1.9L8.66 4.35A1.1 1.1 0 0 0 7 5.3z' },
  keypad: { outline: [3.5, 9.2, 14.9].flatMap((y) => [6, 12, 18].map((x) => dot(x, y))).join('') + dot(12, 20.6) },
  voicemail: {
    outline:
      'M2.75 12a3.75 3.75 0 1 0 7.5 0a3.75 3.75 0 1 0-7.5 0zM13.75 12a3.75 3.75 0 1 0 7.5 0a3.75 3.75 0 1 0-7.5 0zM6.5 15.75h11',
  },
  ai: {
    outline:
      'M10.5 5.25c.95 4.9 2.85 6.8 7.75 7.75-4.9.95-6.8 2.85-7.75 7.75-.95-4.9-2.85-6.8-7.75-7.75 4.9-.95 6.8-2.85 7.75-7.75zM18 2.25c.45 2.2 1.05 2.8 3.25 3.25-2.2.45-2.8 1.05-3.25 3.25-.45-2.2-1.05-2.8-3.25-3.25 2.2-.45 2.8-1.05 3.25-3.25z',
  },
  user: { outline: 'M8 7.5a4 4 0 1 0 8 0a4 4 0 1 0-8 0zM4.5 20.5a7.5 6 0 0 1 15 0' },
  'user-plus': { outline: 'M6 7.5a4 4 0 1 0 8 0a4 4 0 1 0-8 0zM3 20.5a7 6 0 0 1 9-5.75M18 15v6.5M14.75 18.25h6.5' },
  message: {
    outline: 'M6.5 4.5h11a3 3 0 0 1 3 3v7.25a3 3 0 0 1-3 3H11.5L7.75 21v-3.25H6.5a3 3 0 0 1-3-3V7.5a3 3 0 0 1 3-3z',
  },
  more: { outline: dot(12, 5) + dot(12, 12) + dot(12, 19) },
  screening: { outline: `${HANDSET}M15.5 4.5a2.25 2.25 0 1 1 3.4 1.95c-.7.4-1.15.7-1.15 1.3M17.75 10.75h0` },
  speaker: {
    outline:
      'M3.25 9.75v4.5a1.25 1.25 0 0 0 1.25 1.25h2.4l4.35 3.8a.85.85 0 0 0 1.4-.64V5.34a.85.85 0 0 0-1.4-.64L6.9 8.5H4.5a1.25 1.25 0 0 0-1.25 1.25zM15.9 9.25a4.1 4.1 0 0 1 0 5.5M18.6 6.5a8 8 0 0 1 0 11',
  },
  line: { outline: `${HANDSET}M16.5 2l-.75 8M20.5 2l-.75 8M14.5 4.25H22M14.25 7.75h7.5` },
} satisfies Record<string, { outline?: string; filled?: string }>

/** The stroke grows as the icon shrinks, so that all sizes look equally heavy. */
const STROKE_BY_SIZE = { 20: 1.98, 18: 2.13, 16: 2.25, 14: 2.49 }

/**
 * The stroke is measured on the 24 unit grid and scales with the icon: at size 20 it comes to 1.98
 * * 20 / 24 = 1.65 pixels, at 14 to about 1.45.
 */
export function icon(name: keyof typeof ICONS, size: keyof typeof STROKE_BY_SIZE): string {
  // The wider type lets both paths be read from entries that have only one of them.
  const { outline, filled }: { outline?: string; filled?: string } = ICONS[name]
  // The filled path sets its own stroke width, while the outline takes the one given here. Hidden
  // from screen readers, since the buttons carry labels.
  return `<svg class="icon-${name}" viewBox="0 0 24 24" width="${size}" height="${size}" stroke-width="${STROKE_BY_SIZE[size]}" aria-hidden="true">${
    filled ? `<path d="${filled}" fill="currentColor" stroke-width="1.75"/>` : ''
  }${outline ? `<path d="${outline}"/>` : ''}</svg>`
}
