/*
 * Shows where a toll-free verification stands, and the closing message after a submission.
 * TollFreeStatus takes title and text from wordsOf, the icon from StageIcon and the colour from
 * tollFreeTone, all based on the record's stage. Its buttons either ask the service for news, open
 * the form again through `setup`, or close the dialog. TollFreeSubmitted needs no `setup`, since
 * its words depend on the number alone.
 */
import './tollFreeStatus.css'
import { Button } from 'antd'

import { Buttons, RegistrationDialog } from '#renderer/textingRegistration/RegistrationParts.tsx'
import { tollFreeTone } from '#renderer/textingRegistration/status/smsStatus.ts'
import type { TollFreeVerificationRecord } from '#shared/lines/textingRegistration.ts'
import { moneyWords } from '#shared/practice/moneyWords.ts'
import { formatDate } from '#shared/time/day.ts'
import { AlertTriangleIcon, CheckIcon, ClockIcon } from '#ui/icons/icons.ts'

import type { TollFreeSetup } from './useTollFree.ts'

interface TollFreeViewProps {
  setup: TollFreeSetup
  /** As people write it. */
  number: string
  onClose: () => void
}

/**
 * Picks the heading and the sentence below it. The switch has no default, so each stage needs a
 * case of its own here for the function to return a pair.
 */
function wordsOf(setup: TollFreeSetup): [title: string, text: string] {
  const { record, blockers } = setup
  // Without a submission time this parses '', which gives NaN. NaN is falsy, so the text below
  // then reads "Submitted." without a date.
  const submitted = Date.parse(record.submitted_at ?? '')
  switch (record.stage) {
    case 'verified':
      return [
        'Verified: this number can text',
        'Two-way texting, reminders and missed-call text-back now work on this number.',
      ]
    // A fee that isn't known yet is left out of the sentence. If resubmitting isn't possible, the
    // first blocker explains why, then the record's own message; with neither, the text is empty.
    case 'rejected':
      return [
        'Not approved',
        record.can_submit
          ? `Correct the details and resubmit${record.fee_cents === null ? '' : ` (${moneyWords(record.fee_cents)})`}.`
          : (blockers[0]?.message ?? record.message ?? ''),
      ]
    case 'needs_info':
      return ['The carriers need more details', 'Update the details and resend them. No charge.']
    // A new record normally opens on the form. It can still get here when the service answers that
    // the details were already submitted and the read after that fails, which leaves the old
    // record in place; the words for a review then still hold.
    case 'in_review':
    case 'new':
      return [
        'Under carrier review',
        `Submitted${submitted ? ` on ${formatDate(submitted, 'longMonthDay')}` : ''}. The carriers usually decide within 1–2 weeks. Calls and voicemail work meanwhile.`,
      ]
  }
}

/**
 * Rejected and needs_info both end at the warning triangle, as they wait for the user and not for
 * the carriers.
 */
function StageIcon({ stage }: Pick<TollFreeVerificationRecord, 'stage'>) {
  if (stage === 'verified') return <CheckIcon size={20} />
  return stage === 'in_review' ? <ClockIcon size={20} /> : <AlertTriangleIcon size={20} />
}

export function TollFreeStatus({ setup, number, onClose }: TollFreeViewProps) {
  const { record } = setup
  const { stage, reason } = record
  const [title, text] = wordsOf(setup)
  const rejected = stage === 'rejected'
  // Covers the stages in which the practice has to act. The way back to the form also needs
  // `can_submit`; a rejected record without it gets Close, and its text says what stands in the
  // way.
  const returned = rejected || stage === 'needs_info'
  return (
    <>
      <section className="kivo-toll-free-status" data-tone={tollFreeTone(stage)} aria-label={title}>
        <header>
          <StageIcon stage={stage} />
          <div>
            <strong>{title}</strong>
            <small>{number}</small>
          </div>
        </header>
        <p>{text}</p>
        {returned && reason && (
          <div className="kivo-toll-free-status__reason" data-refused={rejected}>
            <strong>{rejected ? 'The carriers’ reason' : 'What they asked for'}</strong>
            <p>{reason}</p>
          </div>
        )}
      </section>
      <Buttons>
        {stage !== 'verified' && (
          <Button loading={setup.refresh.busy} onClick={setup.refresh.run}>
            Check status
          </Button>
        )}
        {returned && record.can_submit ? (
          <Button type="primary" danger={rejected} onClick={setup.openForm}>
            {rejected ? 'Fix & resubmit' : 'Update & resend'}
          </Button>
        ) : (
          <Button type={stage === 'verified' ? 'primary' : 'default'} onClick={onClose}>
            Close
          </Button>
        )}
      </Buttons>
    </>
  )
}

export const TollFreeSubmitted = ({ number, onClose }: Omit<TollFreeViewProps, 'setup'>) => (
  <RegistrationDialog title="Submitted for carrier review" done width={720} onClose={onClose}>
    <p>
      {`Texting for ${number} usually takes 1–2 weeks to be approved. We'll email you when it's decided. Keep your opt-in page and consent wording as they are until then.`}
    </p>
    <Buttons>
      <Button type="primary" onClick={onClose}>
        Done
      </Button>
    </Buttons>
  </RegistrationDialog>
)
