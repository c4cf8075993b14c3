import { CRISIS_REASONS } from '#shared/calls/callHistory.ts'
import { capitalize } from '#shared/values/words.ts'
import { RowMenu } from '#ui/RowMenu.tsx'

import { CRISIS_REASON_WORDS, useCrisisHandled, type CrisisCall } from './useCrisisHandled.ts'

export function MarkHandledButton(call: CrisisCall) {
  const { mark } = useCrisisHandled()
  const reasons = CRISIS_REASONS.map((reason) => ({
    label: capitalize(CRISIS_REASON_WORDS[reason]),
    onSelect: () => mark(call, reason),
  }))
  return (
    // When the client calls again, an open menu closes: it would mark a call that nobody has seen.
    <RowMenu
      key={call.callId}
      look="link"
      label="Mark handled"
      items={[...reasons, 'divider', { label: 'Without a reason', onSelect: () => mark(call, null) }]}
    />
  )
}
