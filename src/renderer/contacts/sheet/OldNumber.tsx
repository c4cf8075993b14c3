import { Checkbox } from 'antd'

import { CONTACTS_SPINE_COPY as COPY } from '#renderer/contacts/contactsCopy.ts'
import { hasPhone } from '#renderer/contacts/list/contactRules.ts'
import { listName } from '#renderer/data/clients/directory.ts'
import { ScheduledTexts } from '#renderer/messages/texting/ScheduledTexts.tsx'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { andList } from '#shared/values/words.ts'

interface OldNumberProps {
  others: readonly PersonRecord[]
  phone: string
  /** It stands beside the number in the field, so nothing changes while it is kept. */
  isFurther?: boolean
  kept: boolean
  onChange: (kept: boolean) => void
}

/** Asks whether a number is still the contact's, and says which texts still go there. */
export function OldNumber({ others, phone, isFurther, kept, onChange }: OldNumberProps) {
  const number = formatPhone(phone)
  const staying = others.filter((other) => hasPhone(other, phone)).map(listName)
  const choice = (
    <Checkbox checked={kept} onChange={({ target }) => onChange(target.checked)}>
      {COPY.keepNumber(number)}
    </Checkbox>
  )
  if (isFurther && kept) return <div>{choice}</div>
  return (
    <div>
      {choice}
      {/* A parent with a new phone has it for all of their children. */}
      {staying.length > 0 && (
        <p className="kivo-text-quiet">
          {andList(staying)} still {staying.length > 1 ? 'have' : 'has'} {number}.
        </p>
      )}
      {!kept && <ScheduledTexts phones={[phone]} />}
    </div>
  )
}
