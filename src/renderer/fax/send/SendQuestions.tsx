/*
 * Holds the questions that can stand between the user and a fax being discarded or sent. They
 * share one small dialog, which takes the cautious answer as a label and the confirming answer as
 * a ready button. Each reports the choice through two callbacks and keeps no state, so the parent
 * has to close it.
 */
import './sendFax.css'
import { Button } from 'antd'
import type { ReactNode } from 'react'

import { formatPhone } from '#shared/clients/phone.ts'
import { plural } from '#shared/values/words.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { SendIcon } from '#ui/icons/icons.ts'

/**
 * Keeping returns to the fax as it was; confirming discards or sends it.
 */
interface Answers {
  onKeep: () => void
  onConfirm: () => void
}

/** The safe answer has the focus, so a second Enter neither sends nor discards. */
function Question(props: { title: string; keep: string; onKeep: () => void; confirm: ReactNode; children: ReactNode }) {
  const footer = (
    <>
      <Button autoFocus onClick={props.onKeep}>
        {props.keep}
      </Button>
      {props.confirm}
    </>
  )
  // Closing the dialog counts as the cautious answer, so dismissing it can't confirm anything.
  return (
    <Dialog title={props.title} width={440} centered closeButton={false} footer={footer} onClose={props.onKeep}>
      {props.children}
    </Dialog>
  )
}

/**
 * The one question whose confirmation loses work, hence the danger style.
 */
export function DiscardQuestion({ onKeep, onConfirm }: Answers) {
  const confirm = (
    <Button type="primary" danger onClick={onConfirm}>
      Discard
    </Button>
  )
  return (
    <Question title="Discard this fax?" keep="Keep editing" onKeep={onKeep} confirm={confirm}>
      <p className="kivo-dialog__text">It hasn’t been sent. The pages you added and what you typed are dropped.</p>
    </Question>
  )
}

/**
 * Shows the number large and formatted, so that its digits can be compared with the source. The
 * name is left out when there is none, and the page count shows how much would reach a wrong
 * recipient.
 */
export function NewNumberQuestion({
  to,
  toName,
  pages,
  onKeep,
  onConfirm,
}: Answers & { to: string | null; toName: string | null; pages: number }) {
  const confirm = (
    <Button type="primary" icon={<SendIcon size={16} />} onClick={onConfirm}>
      Yes, send
    </Button>
  )
  return (
    <Question title="Is this number right?" keep="Check the number" onKeep={onKeep} confirm={confirm}>
      <p className="kivo-send-fax__number">{formatPhone(to)}</p>
      {toName && <p>{toName}</p>}
      <p className="kivo-dialog__text">
        You haven’t faxed this number before. A wrong digit sends {plural(pages, 'page')} to a stranger.
      </p>
    </Question>
  )
}

/**
 * Takes the recipient as finished text, either a name or a formatted number, because it stands in
 * the middle of a sentence.
 */
export function RepeatedQuestion({ to, onKeep, onConfirm }: Answers & { to: string }) {
  const confirm = (
    <Button type="primary" icon={<SendIcon size={16} />} onClick={onConfirm}>
      Send anyway
    </Button>
  )
  return (
    <Question title="Has it been sent again already?" keep="Don’t send yet" onKeep={onKeep} confirm={confirm}>
      <p className="kivo-dialog__text">
        Your practice has sent {to} a fax since this one failed. If it was the same one, they’d get it twice. Faxes ›
        Sent shows it.
      </p>
    </Question>
  )
}
