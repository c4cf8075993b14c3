/*
 * Draws the top of the thread with its buttons and the menu of further actions. Whether the sender
 * is a number or a name decides what is offered, and both places share the contact entry.
 */
import { useAction } from '#renderer/data/saving/useAction.ts'
import { formatPhone, isNamedSender } from '#shared/clients/phone.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ChatHeader } from '#ui/chat/ChatPane.tsx'
import { LockIcon, PersonIcon, PersonPlusIcon, PhoneIcon } from '#ui/icons/icons.ts'
import { RowMenu } from '#ui/RowMenu.tsx'
import { useToast } from '#ui/useToast.ts'

import { threadSubtitle } from './threadWords.ts'
import type { ThreadActions } from './useThreadActions.ts'

export interface ThreadHeaderProps {
  name: string
  saved: boolean
  phone: string
  lineName: string
  /**
   * Without failed texts the menu has no entry for sending them again.
   */
  hasFailedText: boolean
  actions: ThreadActions
  onOpenContact: (phone: string) => void
  onSecureChat: () => void
}

export function ThreadHeader(props: ThreadHeaderProps) {
  const { name, saved, phone, lineName, hasFailedText, actions } = props
  const toast = useToast()
  const number = formatPhone(phone)
  // Stays an empty string when the line has no name, so the label reads "Call Maya" with nothing
  // after it.
  const from = lineName && ` from ${lineName}`
  // Made once for button and menu, so that both say and do the same.
  const contact = { label: saved ? 'Open contact' : 'Add to contacts', onSelect: () => props.onOpenContact(phone) }
  // Copies the number as it is shown, not as it is stored.
  const copy = useAction(() => window.kivo.system.copyToClipboard(number), {
    failure: 'Couldn’t copy',
    onDone: () => toast.success(isNamedSender(phone) ? 'Sender copied' : 'Number copied'),
  })

  // There is nobody to call or to save behind a name or an e-mail address.
  const buttons = !isNamedSender(phone) && [
    {
      label: 'Call',
      spoken: `Call ${name}${from}`,
      tip: `Call${from}`,
      Icon: PhoneIcon,
      onSelect: () => actions.call(),
    },
    { ...contact, Icon: saved ? PersonIcon : PersonPlusIcon },
    { label: 'Secure chat', Icon: LockIcon, onSelect: props.onSecureChat },
  ]
  // For a named sender `buttons` is false: the row of buttons and the contact entry drop out, and
  // the copy entry speaks of a sender. The place can serve as key because the three buttons keep
  // their order. Buttons without their own spoken label or tip use the visible one.
  return (
    <ChatHeader title={name} subtitle={threadSubtitle(saved, number, lineName)}>
      {buttons &&
        buttons.map(({ label, spoken = label, tip = label, Icon, onSelect }, place) => (
          <ActionButton
            key={place}
            className="kivo-sms-thread__action"
            aria-label={spoken}
            title={tip}
            onClick={onSelect}
          >
            <Icon size={16} />
            <span>{label}</span>
          </ActionButton>
        ))}
      <RowMenu
        label="More actions"
        items={[
          buttons && contact,
          { label: buttons ? 'Copy number' : 'Copy sender', onSelect: () => copy.run() },
          hasFailedText && { label: 'Send failed texts again', onSelect: () => actions.retryAll() },
        ]}
      />
    </ChatHeader>
  )
}
