import type { WindSamples } from './windKeyframes.ts'

const SAMPLES = 72

type Key = readonly [at: number, ...values: number[]]

/** Runs smoothly through the keys; neighbours of the same value hold it. */
function along(keys: readonly Key[], at: number): number[] {
  const next = Math.max(
    1,
    keys.findIndex(([time]) => time >= at),
  )
  const [from, to] = [keys[next - 1], keys[next]]
  if (!from || !to) return []
  const part = (at - from[0]) / (to[0] - from[0])
  const before = keys[next - 2] ?? from
  const after = keys[next + 1] ?? to
  return to.slice(1).map((end, i) => {
    const start = from[i + 1] ?? end
    const span = to[0] - from[0]
    const slopeIn = (((end - (before[i + 1] ?? start)) / (to[0] - before[0])) * span) / (start === end ? Infinity : 1)
    const slopeOut = ((((after[i + 1] ?? end) - start) / (after[0] - from[0])) * span) / (start === end ? Infinity : 1)
    const [p2, p3] = [part * part, part * part * part]
    return (
      (2 * p3 - 3 * p2 + 1) * start + (p3 - 2 * p2 + part) * slopeIn + (3 * p2 - 2 * p3) * end + (p3 - p2) * slopeOut
    )
  })
}

// A gust lifts the leaf off the ground, turns it over at the top of its curl and lets it sway back down.
const LEAF: readonly Key[] = [
  [0, 14, 40, 0, 1],
  [0.1, 14, 40, 0, 1],
  [0.16, 16, 39, -14, 0.8],
  [0.28, 28, 29, -38, 0.5],
  [0.38, 38, 16, -64, 0.9],
  [0.46, 33, 8, -120, 0.55],
  [0.55, 23, 12, -160, 0.85],
  [0.66, 29, 22, -196, 0.6],
  [0.77, 16, 29, -158, 0.95],
  [0.87, 20, 36, -190, 0.7],
  [0.95, 14, 40, -180, 1],
  [1, 14, 40, -180, 1],
]

/** A streak that runs along its line: it grows from the start, and its tail follows. */
function gust(length: number, start: number, end: number) {
  const smooth = (part: number) => part * part * (3 - 2 * part)
  const clamp = (part: number) => Math.min(1, Math.max(0, part))
  return Array.from({ length: SAMPLES + 1 }, (_, i) => {
    const part = clamp((i / SAMPLES - start) / (end - start))
    const head = smooth(clamp(part / 0.7)) * length
    const tail = smooth(clamp((part - 0.3) / 0.7)) * length
    const opacity = part > 0 && part < 1 ? Math.min(1, 6 * part, 6 * (1 - part)) : 0
    return [round(head - tail), round(-tail), round(opacity)] as const
  })
}

const round = (value: number) => Math.round(value * 100) / 100

const leaf = Array.from({ length: SAMPLES + 1 }, (_, i) => {
  const [x = 14, y = 40, rotation = 0, flip = 1] = along(LEAF, i / SAMPLES)
  return [round(x), round(y), round(rotation), round(flip)] as const
})
const lines = { high: gust(60, 0.1, 0.52), middle: gust(52, 0.03, 0.42), low: gust(24, 0.14, 0.4) }

export const windSamples: { small: WindSamples; regular: WindSamples } = {
  small: { samples: SAMPLES, leaf, lines: { high: lines.high, middle: lines.middle } },
  regular: { samples: SAMPLES, leaf, lines },
}
