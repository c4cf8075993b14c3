/*
 * Shows how far a fax number has come on its way in from another service, as three steps, with
 * links to continue or cancel the request. stepsOf turns the port record into the wording of the
 * steps and the index of the current one, and the list draws its icons from that index. Cancelling
 * goes through a confirmation, and the host is told only after it succeeds.
 */
import './faxNumbers.css'
import { andReload } from '#renderer/data/reading/queryClient.ts'
import { FaxPane, Line, Quiet } from '#renderer/fax/FaxPane.tsx'
import { formatPhone } from '#shared/clients/phone.ts'
import type { PortRecord } from '#shared/lines/porting.ts'
import { formatDate } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { CheckCircleIcon, CircleIcon, HourglassIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { faxPortState, moveDayOf } from './faxPorts.ts'

export interface FaxPortPaneProps {
  port: PortRecord
  onContinue: () => void
  onCancelled: () => void
}

/**
 * Builds pairs of a heading and an optional detail. The headings also serve as list keys, so they
 * have to differ from each other.
 */
function stepsOf(port: PortRecord) {
  const { stage, submitted_at: sentAt } = port
  const day = moveDayOf(port)
  const review =
    stage === 'needs_corrections'
      ? [
          'Your old fax service needs a correction',
          'Open the request to see what they asked for. Without an answer, it is closed after 14 days.',
        ]
      : ['Your old fax service is reviewing it', 'Usually 1–3 weeks. We’ll tell you if they need anything.']
  // The day is joined on with &&, so an unknown day has to be an empty string; null would be
  // printed as a word.
  const steps = [
    sentAt
      ? ['Request sent with your bill and signature', formatDate(Date.parse(sentAt), 'monthDay')]
      : ['Finish the request: your bill and signature'],
    review,
    [`Move day${day && `, ${day}`}: faxes start arriving in Kivo`],
  ]
  // A request that wasn't sent stays at step 0 whatever its stage. A sent one is at 2 when its
  // stage is date_set or finishing, and at 1 for any other stage, needs_corrections included.
  return { steps, current: !sentAt ? 0 : stage === 'date_set' || stage === 'finishing' ? 2 : 1 }
}

/** A fax number that is moving in from another service. */
export function FaxPortPane({ port, onContinue, onCancelled }: FaxPortPaneProps) {
  const confirm = useConfirm()
  const phone = formatPhone(port.phone_number)
  const { steps, current } = stepsOf(port)

  async function askToCancel() {
    const cancelled = await confirm({
      title: `Cancel moving ${phone}?`,
      text: 'Your old fax service keeps the number, and the request you sent (bill, signature and place in the queue) is thrown away. Starting again takes 1–3 weeks.',
      cancelLabel: 'Keep moving it',
      confirmLabel: 'Cancel the move',
      danger: true,
      // The request runs inside the confirmation, which can then show failureText if it fails.
      // andReload ties it to the porting queries, so lists that show this port are read again.
      run: () => andReload(['porting'], window.kivo.porting.cancel(port.port_id)),
      failureText: 'Couldn’t cancel the move. Try again.',
    })
    // Keeping the move leaves this pane as it is, without a call to the host.
    if (cancelled) onCancelled()
  }

  return (
    <FaxPane
      eyebrow={dots('Fax number', faxPortState(port))}
      title={port.display_name || 'Fax'}
      meta={dots(phone, 'keeps working at your old fax service until the move')}
    >
      <ol className="kivo-fax-numbers__steps">
        {steps.map(([words, detail], index) => {
          // With current at 1, step 0 gets the check, step 1 the hourglass and step 2 the empty
          // circle.
          const Icon = index < current ? CheckCircleIcon : index === current ? HourglassIcon : CircleIcon
          return (
            <li key={words} aria-current={index === current && 'step'} data-later={index > current}>
              <Icon size={18} />
              <span>
                {words}
                <small>{detail}</small>
              </span>
            </li>
          )
        })}
      </ol>
      <Quiet>Until move day, faxes still arrive at your old service, and you send from there too.</Quiet>
      <Line>
        {(!port.submitted_at || port.stage === 'needs_corrections') && (
          <LinkButton onClick={onContinue}>{port.submitted_at ? 'Fix the request' : 'Continue the request'}</LinkButton>
        )}
        {port.can_cancel && <LinkButton onClick={() => void askToCancel()}>Cancel the move…</LinkButton>}
      </Line>
    </FaxPane>
  )
}
