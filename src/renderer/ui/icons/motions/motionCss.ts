/** Percent of the way through a move, and how its part looks there. */
type Frame = readonly [percent: number, style: string]

interface Move {
  seconds: number
  frames: readonly Frame[]
  easing?: string
  delay?: number
}

const GLIDE = 'cubic-bezier(.2,0,0,1)'
export const SWAY = 'cubic-bezier(.45,0,.55,1)'
const PREVIEW = 2.4

// Bundlers drop the motions that no screen uses only where every call is known to do nothing else; a + might.
/* @__NO_SIDE_EFFECTS__ */
export const sheet = (...parts: readonly string[]) => parts.join('')

const keyframes = (name: string, frames: readonly Frame[]) =>
  `@keyframes ${name}{${frames.map(([at, style]) => `${Number(at.toFixed(2))}%{${style}}`).join('')}}`

const animate = (part: string, ...animations: string[]) =>
  `.${part}{animation:${animations.map((animation) => `${animation} var(--ki-play,running)`).join(',')}}`

const atRest = (part: string) => `@media (prefers-reduced-motion:reduce){.${part}{animation:none}}`

const preview = (name: string, easing: string, after: number) =>
  `${name} ${PREVIEW}s ${easing} ${after}s var(--ki-loop,0)`

/**
 * Moves a part into its place, once. The keyframes also hold the way back, for a host that repeats them with --ki-loop;
 * the first playing stops where the part has arrived.
 */
/* @__NO_SIDE_EFFECTS__ */
export function settle(part: string, name: string, move: Move & { withPreview?: boolean }): string {
  const { seconds, frames, easing = GLIDE, delay = 0, withPreview = true } = move
  const share = Number((seconds / PREVIEW).toFixed(3))
  const there = frames.map(([at, style]): Frame => [at * share, style])
  const back = frames.map(([at, style]): Frame => [60 + (100 - at) * share, style]).reverse()
  const once = `${name} ${PREVIEW}s ${easing} ${delay}s ${share} both`
  return (
    animate(part, once, ...(withPreview ? [preview(name, easing, delay + seconds)] : [])) +
    keyframes(name, [...there, ...back]) +
    atRest(part)
  )
}

/** Plays a short move once; its last frame is the icon at rest. */
/* @__NO_SIDE_EFFECTS__ */
export function play(part: string, name: string, { seconds, frames, easing = GLIDE, delay = 0 }: Move): string {
  const again = frames.map(([at, style]): Frame => [(at * seconds) / PREVIEW, style])
  const rest = frames.slice(-1).map(([, style]): Frame => [100, style])
  return (
    animate(part, `${name} ${seconds}s ${easing} ${delay}s both`, preview(`${name}-again`, easing, delay + seconds)) +
    keyframes(name, frames) +
    keyframes(`${name}-again`, [...again, ...rest]) +
    atRest(part)
  )
}

/** Moves a part without end. Where less motion is wanted, the part only grows fainter and stronger, slowly. */
/* @__NO_SIDE_EFFECTS__ */
export function loop(part: string, name: string, { seconds, frames, easing = SWAY, delay = 0 }: Move): string {
  return (
    animate(part, `${name} ${seconds}s ${easing} ${delay}s infinite backwards`) +
    keyframes(name, frames) +
    breathe(part)
  )
}

/* @__NO_SIDE_EFFECTS__ */
export const breathe = (part: string) =>
  `@media (prefers-reduced-motion:reduce){${animate(part, `${part}-rest ${PREVIEW}s ${SWAY} infinite`)}` +
  `${keyframes(`${part}-rest`, FADING)}}`

/* @__NO_SIDE_EFFECTS__ */
export const hideAtRest = (part: string) => `@media (prefers-reduced-motion:reduce){.${part}{display:none}}`

/* @__NO_SIDE_EFFECTS__ */
export const around = (part: string, x: number, y: number) => `.${part}{transform-origin:${x}px ${y}px}`

export const FADING: readonly Frame[] = [
  [0, 'opacity:1'],
  [50, 'opacity:.45'],
  [100, 'opacity:1'],
]

/** For lines whose pathLength is 1: from nothing to the whole line. */
/* @__NO_SIDE_EFFECTS__ */
export const drawn = (from = 0, to = 100): readonly Frame[] => [
  ...(from > 0 ? [UNDRAWN(0)] : []),
  UNDRAWN(from),
  [to, 'stroke-dasharray:1 1.1;stroke-dashoffset:0'],
  ...(to < 100 ? [[100, 'stroke-dasharray:1 1.1;stroke-dashoffset:0'] as const] : []),
]

const UNDRAWN = (at: number): Frame => [at, 'stroke-dasharray:1 1.1;stroke-dashoffset:1.05']
