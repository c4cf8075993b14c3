/*
 * Tells people without a verified mobile that calls can't reach them, and opens the dialog that
 * adds one. It shows nothing while the status is unknown or once the mobile is verified.
 */
import { useState } from 'react'

import { MobileModal } from '#renderer/account/profile/MobileModal.tsx'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

/** Lets whoever wants to be on call add the phone that it takes. */
export function MyMobile() {
  const [open, setOpen] = useState(false)
  const mobile = useLoad({ key: ['account', 'mobile'], load: () => window.kivo.profile.mobile() })
  const status = mobile.data
  if (!status || status.verified) return null
  return (
    <p>
      Calls can’t reach you yet: you have no mobile in Kivo.{' '}
      <LinkButton onClick={() => setOpen(true)}>Add your mobile</LinkButton>
      {open && (
        <MobileModal
          current={status.phone_e164}
          canText={status.can_text_codes}
          onClose={() => setOpen(false)}
          onDone={() => {
            setOpen(false)
            // Two reads depend on the new mobile: this status, which removes the line, and the
            // transfer options, which say who has a mobile.
            void mobile.reload()
            void reloadQueries(['receptionist', 'transferOptions'])
          }}
        />
      )}
    </p>
  )
}
