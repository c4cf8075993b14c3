/*
 * Lists who won't get a text, with the reason in words. The phone is the key, so a number should
 * appear once; `scheduled` affects just the wording for `not_sent`.
 */
import { skipReasonText } from './newTextWords.ts'
import type { SkippedPerson } from './recipients.ts'

export interface SkippedListProps {
  people: SkippedPerson[]
  label: (phone: string) => string
  scheduled?: boolean
}

export function SkippedList({ people, label, scheduled = false }: SkippedListProps) {
  return (
    <ul className="kivo-new-text__skipped" aria-label="Who won’t get this text">
      {people.map(({ phone, reason }) => (
        <li key={phone}>
          {label(phone)} <small>{skipReasonText(reason, scheduled)}</small>
        </li>
      ))}
    </ul>
  )
}
