/*
 * Draws the side of Today: the figures of the week, and a button for each line and fax number. The
 * figures only format what they are given, and forms back takes a place only where there is no fax
 * number. For the lines, a hook joins the person's own lines with the records at the service, with
 * who is rung and with where the AI is off, and lineSummaries turns that into one status each. A
 * press hands a path to onNavigate.
 */
import './sideSections.css'
import type { ComponentType, ReactNode } from 'react'

import { faxNumberPath } from '#renderer/lines/linesPaths.ts'
import { useAiOff } from '#renderer/lines/useAiOff.ts'
import { useServerLines } from '#renderer/lines/useServerLines.ts'
import { useWhoIsRung } from '#renderer/lines/useWhoIsRung.ts'
import type { WeekStats } from '#renderer/today/day/dayModel.ts'
import { aiWhenOf } from '#shared/lines/lineRouting.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import type { FaxNumber } from '#shared/practice/fax.ts'
import { AiMark } from '#ui/ai/AiMark.tsx'
import { FaxIcon, PhoneLineIcon } from '#ui/icons/icons.ts'
import { SectionMarker } from '#ui/spine/SectionMarker.tsx'

import { linePath, lineSummaries } from './todayRules.ts'

/**
 * The value may be a dash as well as a number. A week with 0 calls shows 0, because only a missing
 * count becomes the dash.
 */
const Figure = ({ value, word }: { value: ReactNode; word: string }) => (
  <li>
    <strong>{value}</strong> {word}
  </li>
)

/** `faxesIn` is null for a practice without a fax number. */
export const WeekFigures = ({ week, faxesIn }: { week: WeekStats; faxesIn: number | null }) => (
  <section aria-label="This week">
    <SectionMarker variant="eyebrow">This week</SectionMarker>
    <ul className="kivo-text-quiet kivo-side-sections__figures">
      <Figure value={week.calls ?? '–'} word={week.calls === 1 ? 'call' : 'calls'} />
      <Figure value={week.answeredPct === null ? '–' : `${week.answeredPct}%`} word="answered" />
      {faxesIn !== null && <Figure value={faxesIn} word="faxes in" />}
      {faxesIn === null && week.forms !== null && <Figure value={week.forms} word="forms back" />}
    </ul>
  </section>
)

interface LineButtonProps {
  /**
   * The component itself and not a finished element, so that LineButton sets the size for all
   * icons.
   */
  icon: ComponentType<{ size?: number }>
  name: string
  silent?: boolean
  onClick: () => void
  children: ReactNode
}

/**
 * A false silent becomes undefined, which leaves the attribute out. React would write false as the
 * text "false", and a style that looks for the attribute would still match.
 */
const LineButton = ({ icon: Icon, name, silent, onClick, children }: LineButtonProps) => (
  <button type="button" className="kivo-side-sections__line" onClick={onClick}>
    <Icon size={20} />
    <span className="kivo-text-cut kivo-side-sections__line-name">{name}</span>
    <span className="kivo-side-sections__line-status" data-silent={silent || undefined}>
      {children}
    </span>
  </button>
)

/** What each line does now. The service says whom it rings, so this is read once the day stands there. */
function useLineSummaries(lines: readonly LineRecord[], now: number) {
  const atService = useServerLines()
  const whoIsRung = useWhoIsRung(lines, now)
  // Until the service has answered the list is empty. No line then finds its record, and
  // lineSummaries goes by the line's own ai_enabled instead.
  const all = atService.data ?? []
  // Passing true asks what the rule would do with the AI on, so the switch is looked up only for
  // lines where it could matter.
  const ai = useAiOff(all.filter(({ forwarding_rule: rule }) => aiWhenOf(rule, true) !== 'off').map(({ id }) => id))
  return lineSummaries(lines, all, now, whoIsRung, ai.isOff)
}

interface LinesSectionProps {
  lines: readonly LineRecord[]
  now: number
  faxNumbers: readonly FaxNumber[]
  onNavigate: (path: string) => void
}

export function LinesSection({ lines, now, faxNumbers, onNavigate }: LinesSectionProps) {
  // Has to stay above the early return, since React needs the same hooks in the same order on each
  // render.
  const summaries = useLineSummaries(lines, now)
  // Without lines and fax numbers the heading goes too.
  if (lines.length + faxNumbers.length === 0) return null
  return (
    <section aria-label="Lines">
      <SectionMarker variant="eyebrow">Lines</SectionMarker>
      {summaries.map(({ id, name, silent, ai, status }) => (
        <LineButton key={id} icon={PhoneLineIcon} name={name} silent={silent} onClick={() => onNavigate(linePath(id))}>
          {ai ? <AiMark size={14}>{status}</AiMark> : status}
        </LineButton>
      ))}
      {faxNumbers.map(({ id, displayName }) => (
        <LineButton key={id} icon={FaxIcon} name={displayName} onClick={() => onNavigate(faxNumberPath(id))}>
          Receiving
        </LineButton>
      ))}
    </section>
  )
}
