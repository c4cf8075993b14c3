// The pieces that the pictures of carriers' screens are drawn with, on an area of 640 by 400. They show sample data and
// where to look, not what a company's screen looks like.
import type { ReactNode } from 'react'

/**
 * For text, y is the baseline and not the top, so a line at 62 has most of its height above 62.
 */
type Spot = readonly [x: number, y: number]
/**
 * The corner is the top left one, with y growing downwards.
 */
type Area = readonly [x: number, y: number, width: number, height: number]

/**
 * Theme variables rather than fixed colours, so the pictures follow the theme around them.
 */
const TONES = {
  ink: 'var(--kivo-ink)',
  quiet: 'var(--kivo-ink2)',
  tint: 'var(--kivo-tint)',
  faint: 'var(--kivo-separator)',
}

/**
 * Shared by the pictures so that a bill, an account page and a PIN page show the same number and
 * account. The sample phone number is also the one the Unlock dialog speaks of.
 */
export const SAMPLE = {
  phone: '(512) 555-0134',
  practice: 'Harbor Street Counseling',
  account: '287 014 5229',
}

interface WordsProps {
  at: Spot
  size?: number
  bold?: boolean
  /**
   * Limited to the keys of TONES, so a misspelt tone fails the type check instead of giving text
   * without a fill.
   */
  tone?: keyof typeof TONES
  /**
   * Says which part of the text stands at x: with 'end', the text grows to the left from there.
   */
  anchor?: 'start' | 'middle' | 'end'
  children: ReactNode
}

/**
 * SVG text doesn't wrap, so a long line has to be split into several Words by the caller, as the
 * bill does with its address.
 */
export const Words = ({
  at: [x, y],
  size = 14,
  bold = false,
  tone = 'ink',
  anchor = 'start',
  children,
}: WordsProps) => (
  <text x={x} y={y} fontSize={size} fontWeight={bold ? 600 : 400} fill={TONES[tone]} textAnchor={anchor}>
    {children}
  </text>
)

/** A label with its value below. */
export const Fact = ({ at: [x, y], label, children }: { at: Spot; label: string; children: ReactNode }) => (
  <>
    <Words at={[x, y]} size={12} tone="quiet">
      {label}
    </Words>
    <Words at={[x, y + 21]} size={16} bold>
      {children}
    </Words>
  </>
)

/**
 * Has an opaque fill and covers what was drawn before it, so its content must come later in the
 * source.
 */
export const Card = ({ at: [x, y, width, height], round = 8 }: { at: Area; round?: number }) => (
  <rect
    {...{ x, y, width, height }}
    rx={round}
    fill="var(--kivo-surface)"
    stroke="var(--kivo-separator)"
    strokeWidth={1.5}
  />
)

/** Text that is only hinted at. */
export const Bar = ({ at: [x, y, width, height] }: { at: Area }) => (
  <rect {...{ x, y, width, height }} rx={height / 2} fill={TONES.faint} />
)

/**
 * A drawing of a button, not a control: it takes no clicks. `strong` swaps the soft tint for the
 * full one, with the text in the surface colour.
 */
export const Press = ({ at, strong = false, children }: { at: Area; strong?: boolean; children: string }) => {
  const [x, y, width, height] = at
  // The text is centred across by its anchor. Vertically, 5 is added to the middle because y is
  // the baseline: a button at 130 with a height of 32 has its text at 130 + 16 + 5 = 151.
  return (
    <>
      <rect {...{ x, y, width, height }} rx={7} fill={strong ? 'var(--kivo-tint)' : 'var(--kivo-tint-soft)'} />
      <text
        x={x + width / 2}
        y={y + height / 2 + 5}
        fontSize={14}
        fontWeight={600}
        textAnchor="middle"
        fill={strong ? 'var(--kivo-surface)' : 'var(--kivo-tint)'}
      >
        {children}
      </text>
    </>
  )
}

/** A switch that is off. */
export const Off = ({ at: [x, y] }: { at: Spot }) => (
  <>
    <rect x={x} y={y} width={40} height={24} rx={12} fill="var(--kivo-switch-off)" />
    <circle cx={x + 12} cy={y + 12} r={9} fill="var(--kivo-surface)" />
  </>
)

/** Rings what the guide speaks of. */
export const Mark = ({ at: [x, y, width, height] }: { at: Area }) => (
  <rect {...{ x, y, width, height }} rx={10} fill="none" stroke="var(--kivo-coral)" strokeWidth={4} />
)

/**
 * The title bar takes the top 44, so children should start below it. They are painted last and lie
 * over the page.
 */
export const Screen = ({ title, children }: { title: string; children: ReactNode }) => (
  <>
    <rect width={640} height={400} fill="var(--kivo-page)" />
    <rect width={640} height={44} fill="var(--kivo-field)" />
    <Words at={[24, 28]} size={15} bold>
      {title}
    </Words>
    {children}
  </>
)
