/*
 * Renders a button that opens the send-forms flow for a contact's name, first email and first
 * phone, or nothing where sending isn't available.
 */
import { useSendForms } from '#renderer/data/clients/useSendForms.ts'
import { fullName, type PersonRecord } from '#shared/clients/contacts.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { PacketIcon } from '#ui/icons/icons.ts'

interface SendFormsButtonProps {
  contact: PersonRecord
  label: string
  /** The forms are for this visit. */
  nextVisitAt?: number | undefined
}

export function SendFormsButton({ contact, label, nextVisitAt }: SendFormsButtonProps) {
  const { canSend, open } = useSendForms()
  if (!canSend) return null
  // A contact without an email or phone passes null for it, so the flow opens even if both are
  // missing.
  const client = { name: fullName(contact), email: contact.emails[0] ?? null, phone: contact.phones[0] ?? null }
  return (
    <ActionButton onClick={() => open({ contact: client, visitAt: nextVisitAt })}>
      <PacketIcon size={16} />
      {label}
    </ActionButton>
  )
}
