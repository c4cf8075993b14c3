/*
 * Shows the signed-in person's own mobile number in the profile settings and opens a modal to add,
 * confirm or change it. One loaded status decides the value, the tag and the button's word, and
 * the modal's result is written back into that same status. A number that was replaced is
 * remembered while the row is mounted, so the row can tell what still uses it.
 */
import { useState } from 'react'

import { RowEnd } from '#renderer/account/settings/SectionLayout.tsx'
import { UnreadRow } from '#renderer/account/settings/UnreadRow.tsx'
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { StillUsed } from '#renderer/data/needs/NeededBy.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

import { MobileModal } from './MobileModal.tsx'

const LABEL = 'Your mobile'

export function MobileRow() {
  const saved = useSaved()
  const [open, setOpen] = useState(false)
  const [former, setFormer] = useState<string | null>(null)
  const mobile = useLoad({ key: ['account', 'mobile'], load: () => window.kivo.profile.mobile() })
  // Null is a finished answer that leaves the row out, so it is tested before the falsy check,
  // which would otherwise show it as unread.
  if (mobile.data === null) return null
  if (!mobile.data) return <UnreadRow label={LABEL} from={mobile} />

  const status = mobile.data
  const { phone_e164: phone, verified } = status
  const value = phone && (
    <RowEnd>
      {formatPhone(phone)}
      <StatusTag tone={verified ? 'tint' : 'muted'}>{verified ? 'Confirmed' : 'Not confirmed'}</StatusTag>
    </RowEnd>
  )
  return (
    <>
      <SettingsRow
        label={LABEL}
        description={
          <>
            Calls passed to you ring here.
            {former && <StillUsed key={former} thing={{ kind: 'formerMobile', id: former }} />}
          </>
        }
        value={value ?? 'Not added'}
        control={
          <LinkButton onClick={() => setOpen(true)}>{!phone ? 'Add' : verified ? 'Change' : 'Confirm'}</LinkButton>
        }
      />
      {open && (
        <MobileModal
          current={phone}
          canText={status.can_text_codes}
          onClose={() => {
            // Closing hands over no result, so the status is read again.
            setOpen(false)
            void mobile.reload()
          }}
          onDone={(confirmed) => {
            setOpen(false)
            // Confirming the number already on record keeps nothing; replacing A with B keeps A
            // for the StillUsed line in the description.
            if (phone && phone !== confirmed) setFormer(phone)
            mobile.set({ ...status, phone_e164: confirmed, verified: true })
            saved()
          }}
        />
      )}
    </>
  )
}
