/*
 * Asks before a number is blocked, in one of two forms. A number with no name gets a plain
 * confirmation that stays open until the block has settled; a saved contact gets a warning, where
 * keeping them unblocked is the primary, focused button. The name comes from the contact card
 * looked up here, and the caller's name fills in when the card has none.
 */
import { Button } from 'antd'
import { useTransition } from 'react'

import { useContactCard } from '#renderer/data/clients/useContactCard.ts'
import { useLacksCards } from '#renderer/data/clients/useLacksCards.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { firstName } from '#shared/values/words.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'

import { ClientWarning, UNCHECKED } from './ClientWarning.tsx'

export interface BlockTarget {
  phone: string
  /** The saved contact's name, when the caller knows it. */
  name?: string | undefined
}

interface ConfirmBlockDialogProps extends BlockTarget {
  /** Never rejects. */
  onBlock: () => Promise<unknown>
  onClose: () => void
}

const BODY =
  'Their calls won’t ring and their texts won’t notify anyone, on every line. Blocked calls show in Calls › Blocked for 30 days.'

/** Looks the number up itself, so that a page whose names didn't load can't block a client without a warning. */
export function ConfirmBlockDialog({ phone, name: given, onBlock, onClose }: ConfirmBlockDialogProps) {
  const contact = useContactCard(phone)
  const lacksCards = useLacksCards()
  const [busy, startBlocking] = useTransition()
  // A blank card name falls through to the caller's, since || skips empty strings.
  const name = contact.data?.display_name.trim() || given?.trim()
  const body = <p className="kivo-dialog__text">{BODY}</p>

  if (!name) {
    // The transition keeps `busy` true until the block has settled and the dialog is closed.
    const block = () => startBlocking(() => onBlock().then(onClose))
    return (
      <Dialog
        key="number"
        title={`Block ${formatPhone(phone)}?`}
        width={440}
        busy={busy}
        action={{ label: 'Block', danger: true, disabled: contact.loading, onClick: block }}
        onClose={onClose}
      >
        {(contact.failed || lacksCards) && <ClientWarning lead={UNCHECKED} />}
        {body}
      </Dialog>
    )
  }

  // Closes first and lets the block run on, so this form needs no busy state.
  function blockAnyway() {
    onClose()
    void onBlock()
  }

  const footer = (
    <>
      <Button onClick={blockAnyway}>Block anyway</Button>
      <Button type="primary" autoFocus onClick={onClose}>
        Keep {firstName(name)} unblocked
      </Button>
    </>
  )
  // The two keys differ, so a name that arrives late mounts a fresh dialog instead of altering the
  // open one.
  return (
    <Dialog key="contact" title={`Block ${name}?`} footer={footer} onClose={onClose}>
      <ClientWarning lead={`${firstName(name)} is a saved contact.`} />
      {body}
    </Dialog>
  )
}
