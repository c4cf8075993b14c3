/*
 * Draws the empty state of a page: `kind` picks both the wording and the icon. The button needs
 * two things, an `action` in the wording and an `onAction` from the caller.
 */
import { ActionButton } from '#ui/ActionButton.tsx'
import {
  CalendarIcon,
  ContactsIcon,
  FormIcon,
  HomeIcon,
  InboxIcon,
  MessageIcon,
  MessagesIcon,
  PacketIcon,
  PhoneIcon,
  SendIcon,
  WorkflowIcon,
} from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'

import { EMPTY_COPY, type EmptyKind } from './stateCopy.ts'

/**
 * Has to cover each `EmptyKind`, or the lookup by `kind` below no longer type-checks.
 */
const ICONS = {
  dashboard: HomeIcon,
  calls: PhoneIcon,
  messages: MessageIcon,
  contacts: ContactsIcon,
  schedule: CalendarIcon,
  'forms-inbox': InboxIcon,
  'forms-sent': SendIcon,
  'my-forms': FormIcon,
  packets: PacketIcon,
  automations: WorkflowIcon,
  'team-chat': MessagesIcon,
}

export interface PageEmptyStateProps {
  kind: EmptyKind
  /** Given only where this person may do what the button says. */
  onAction?: (() => void) | undefined
}

export function PageEmptyState({ kind, onAction }: PageEmptyStateProps) {
  // The wider type makes `action` readable for each kind, although `dashboard` and `team-chat`
  // have none.
  const copy: { title: string; text: string; action?: string } = EMPTY_COPY[kind]
  const Icon = ICONS[kind]
  return (
    <EmptyState
      icon={<Icon size={22} />}
      title={copy.title}
      text={copy.text}
      action={copy.action && onAction && <ActionButton onClick={onAction}>{copy.action}</ActionButton>}
    />
  )
}
