/*
 * Shows where one moving number stands and lets the user cancel the transfer while its record
 * allows that. The record passed in is drawn at once and gives way to the one loaded by its id.
 * The stage decides the track, the sentence in the banner and whether the list of places still
 * using the old number appears. A successful cancellation puts the returned record straight into
 * the loaded data, then tells the parent through onChanged.
 */
import './transferSheet.css'
import { Button } from 'antd'

import { StillUsed } from '#renderer/data/needs/NeededBy.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { PortRecord } from '#shared/lines/porting.ts'
import type { PracticeUser } from '#shared/team/team.ts'
import { formatDate } from '#shared/time/day.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'
import { Banner } from '#ui/Banner.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { DrawerPanel } from '#ui/page/DrawerPanel.tsx'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'
import { useFocusBack } from '#ui/useFocusBack.ts'

import { carrierLabel, portFailureText, shortUtcDate, STAGE_INFO, stageSentence, TRACK_STEPS } from './portStages.ts'

export interface TransferSheetProps {
  port: PortRecord
  users: readonly PracticeUser[]
  onChanged: () => void
  onClose: () => void
}

/** Where a number that is moving in stands. Mounted while it is open. */
export function TransferSheet({ port: given, users, onChanged, onClose }: TransferSheetProps) {
  useFocusBack()
  const confirm = useConfirm()
  // The key holds the port's id, so the data of one transfer is kept apart from that of another.
  const load = useLoad({
    key: ['porting', 'transfer', given.port_id],
    load: () => window.kivo.porting.get(given.port_id),
    live: {},
  })
  // Everything below reads this merged record. Reading the given one instead would keep showing
  // the old stage after a cancellation, because load.set changes load.data alone.
  const port = load.data ?? given
  const carrier = carrierLabel(port)
  const phone = formatPhone(port.phone_number)
  // The starter may not be among the users. Then `by` is undefined and the sheet shows just the
  // start date. A starter with an empty name appears by email.
  const starter = users.find(({ user_id }) => user_id === port.created_by)
  const by = starter && ` by ${starter.name || starter.email}`

  const askToCancel = () =>
    confirm({
      title: 'Cancel this transfer?',
      text: `${phone} stays with ${carrier}. You can start a new transfer later.`,
      cancelLabel: 'Keep it',
      confirmLabel: 'Cancel transfer',
      danger: true,
      // The order matters: the returned record is stored first, and onChanged runs after that. If
      // the call rejects, the throw skips onChanged, so the parent isn't told of a change that
      // didn't happen.
      async run() {
        try {
          load.set(await window.kivo.porting.cancel(port.port_id))
        } catch (error) {
          // The dialog gets an error whose message is meant for the user, and the first error
          // stays attached as its cause.
          throw new Error(cancelFailure(error), { cause: error })
        }
        onChanged()
      },
    })

  return (
    <DrawerPanel
      open
      title={port.display_name || 'Transfer'}
      onClose={onClose}
      footerNote={
        port.can_cancel ? (
          <LinkButton tone="urgent" onClick={() => void askToCancel()}>
            Cancel transfer…
          </LinkButton>
        ) : (
          port.cancel_blocked_reason
        )
      }
      footerActions={<Button onClick={onClose}>Close</Button>}
    >
      <div className="kivo-transfer-sheet">
        <p>
          <PhoneDigits>{phone}</PhoneDigits> · moving from {carrier}
        </p>
        <Track port={port} />
        <Banner tone={port.stage === 'needs_corrections' ? 'urgent' : 'attention'}>
          {stageSentence(port, shortUtcDate)}
        </Banner>
        {/* Until its date is known, and after a cancelled transfer, whoever stopped these calls would lose them. */}
        {STAGE_INFO[port.stage].track > 0 && (
          <StillUsed wordsStand thing={{ kind: 'formerMobile', id: port.phone_number }} onOpen={onClose} />
        )}
        <dl className="kivo-transfer-sheet__facts">
          <div>
            <dt>Started</dt>
            <dd>
              {formatDate(Date.parse(port.created_at), 'monthDay')}
              {by}
            </dd>
          </div>
          {port.support_key && (
            <div>
              <dt>Reference</dt>
              <dd>{port.support_key}</dd>
            </div>
          )}
        </dl>
      </div>
    </DrawerPanel>
  )
}

/** Cancelling needs no 911 address, so its setup isn't opened. */
const cancelFailure = (error: unknown): string =>
  parseApiError(error)?.code?.startsWith('E911_')
    ? 'Something went wrong. Try again in a minute.'
    : portFailureText(error)

/**
 * Draws the steps by comparing each index with the stage's track. With a track of 1, step 0 is
 * done, step 1 is current and step 2 is next.
 */
function Track({ port }: { port: PortRecord }) {
  const { track } = STAGE_INFO[port.stage]
  // Matched to the steps by position, so the order here must follow TRACK_STEPS. Index 0 gets the
  // submission date and index 1 the foc_date; a later step that has been reached finds no entry
  // and passes null to shortUtcDate.
  const dates = [port.submitted_at, port.foc_date]
  return (
    <ol className="kivo-transfer-sheet__track" aria-label="Where the transfer is">
      {TRACK_STEPS.map((step, index) => (
        <li
          key={step}
          aria-current={index === track ? 'step' : undefined}
          data-state={index < track ? 'done' : index === track ? 'current' : 'next'}
        >
          {step}
          {index <= track && <small>{shortUtcDate(dates[index] ?? null)}</small>}
        </li>
      ))}
    </ol>
  )
}
