/*
 * Chooses between sending now and sending at a set time, and writes when and sendAt to the draft.
 * Whether the time picker is open is local state. Both edits also clear the sending error, so a
 * complaint about the former choice doesn't stay on screen.
 */
import { useState } from 'react'

import './groupComposer.css'
import { GroupAlert, GroupHint, GroupSection } from '#renderer/messages/group/GroupPane.tsx'
import { SendLater } from '#renderer/messages/texting/SendLater.tsx'
import { scheduledWhen } from '#renderer/messages/texting/sendLaterTimes.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'

import { whenHint } from './previewWords.ts'
import type { GroupComposer } from './useGroupComposer.ts'

const WHEN = [
  { value: 'now', label: 'Send now' },
  { value: 'later', label: 'Schedule' },
] as const

export function WhenSection({
  draft: { when, sendAt },
  change,
  count: { lastPreview },
  inQuiet,
  sending,
}: GroupComposer) {
  const [picking, setPicking] = useState(false)
  // Taken from lastPreview, so the hint can stay during a new count; before the first one there is
  // none.
  const hint = lastPreview && whenHint(lastPreview, when === 'now')

  return (
    <GroupSection label="When">
      <div className="kivo-group-composer__line">
        <SegmentedControl
          aria-label="When"
          options={WHEN}
          value={when}
          onChange={(chosen) => {
            change({ when: chosen })
            sending.clearError()
            // Going back to "Send now" leaves sendAt alone, so the picker opens by itself just
            // when no time is held.
            setPicking(chosen === 'later' && sendAt === null)
          }}
        />
        {when === 'later' && (
          <SendLater
            open={picking}
            onOpenChange={setPicking}
            value={sendAt}
            onSchedule={(at) => {
              // when needs no change here, since the picker is drawn only while it is "later".
              change({ sendAt: at })
              sending.clearError()
            }}
          >
            <ActionButton look="quiet">{sendAt === null ? 'Pick a time' : scheduledWhen(sendAt)}</ActionButton>
          </SendLater>
        )}
      </div>
      {hint && <GroupHint>{hint}</GroupHint>}
      {inQuiet && <GroupAlert>That time is in quiet hours. Pick a time in the sending window.</GroupAlert>}
    </GroupSection>
  )
}
