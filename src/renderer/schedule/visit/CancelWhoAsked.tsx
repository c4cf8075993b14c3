/*
 * Asks who called the visit off and, if it was the client, when they asked. It holds no state:
 * each control hands a whole new draft to onChange, and the parent passes it back in as props.
 */
import { Checkbox, Input } from 'antd'

import { CANCEL_WHO_COPY as COPY, maxCancelWhoDate, type CancelWhoDraft } from '#shared/schedule/cancelWhoDraft.ts'
import { labelInZone } from '#shared/time/wallClock.ts'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

/**
 * Typed as const so the values stay the literals 'client' and 'practice', not plain strings, when
 * they are passed into the draft.
 */
const WHO = [
  { value: 'client', label: COPY.client },
  { value: 'practice', label: COPY.practice },
] as const

interface CancelWhoAskedProps {
  draft: CancelWhoDraft
  onChange: (draft: CancelWhoDraft) => void
  now: number
}

export function CancelWhoAsked({ draft, onChange, now }: CancelWhoAskedProps) {
  // Merges the changed fields into the current draft. Switching from client to practice and back
  // therefore leaves the date and time as they were, though their inputs are gone in between.
  const change = (fields: Partial<CancelWhoDraft>) => onChange({ ...draft, ...fields })
  return (
    <>
      <div className="kivo-schedule__field">
        <p className="kivo-schedule__label">{COPY.question}</p>
        <RadioCardGroup
          aria-label={COPY.question}
          options={WHO}
          value={draft.who}
          onChange={(who) => change({ who })}
        />
      </div>
      {draft.who === 'client' && (
        <div className="kivo-schedule__field">
          <p className="kivo-schedule__label">{labelInZone(COPY.when, draft.zone, draft.moment)}</p>
          <div className="kivo-schedule__between">
            <Input
              type="date"
              aria-label="Date they asked"
              max={maxCancelWhoDate(now, draft.zone)}
              value={draft.date}
              onChange={({ target }) => change({ date: target.value })}
            />
            <Input
              type="time"
              aria-label="Time they asked"
              value={draft.time}
              onChange={({ target }) => change({ time: target.value })}
            />
          </div>
          {draft.prefilled && <p className="kivo-schedule__hint">{COPY.prefilled}</p>}
        </div>
      )}
      <Checkbox checked={draft.rescheduled} onChange={({ target }) => change({ rescheduled: target.checked })}>
        {COPY.rescheduled}
      </Checkbox>
    </>
  )
}
