/*
 * Lets one value be picked from a row of chips built on native radio inputs, so the browser
 * supplies the arrow keys and the grouping. The parent keeps the value, and a click merely reports
 * the choice through onChange.
 */
import { useId, type ReactNode } from 'react'

interface ChoiceChipsProps {
  label: string
  className: string
  /**
   * The name is what a screen reader says in place of the content, so it must carry whatever the
   * content shows by looks alone.
   */
  choices: { value: string; name: string; disabled: boolean; content: ReactNode }[]
  /**
   * Null leaves each chip unchecked.
   */
  value: string | null
  onChange: (value: string) => void
}

/** Radio buttons drawn as chips. */
export function ChoiceChips({ label, className, choices, value, onChange }: ChoiceChipsProps) {
  // Radios with the same name form one group, so the day chips and the time chips on one sheet
  // need different names.
  const group = useId()
  return (
    <div className={className} role="radiogroup" aria-label={label}>
      {choices.map((choice) => (
        <label key={choice.value} className="kivo-new-appointment__chip">
          <input
            type="radio"
            name={group}
            aria-label={choice.name}
            checked={choice.value === value}
            disabled={choice.disabled}
            onChange={() => onChange(choice.value)}
          />
          {choice.content}
        </label>
      ))}
    </div>
  )
}
