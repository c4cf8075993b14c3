import { useSendForms } from '#renderer/data/useSendForms.ts'
import { fullName, type PersonRecord } from '#shared/contacts.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { PacketIcon } from '#ui/icons/icons.ts'

export function SendFormsButton({ contact, label }: { contact: PersonRecord; label: string }) {
  const { canSend, open } = useSendForms()
  if (!canSend) return null
  const client = { name: fullName(contact), email: contact.emails[0] ?? null, phone: contact.phones[0] ?? null }
  return (
    <ActionButton onClick={() => open({ contact: client })}>
      <PacketIcon size={16} />
      {label}
    </ActionButton>
  )
}
