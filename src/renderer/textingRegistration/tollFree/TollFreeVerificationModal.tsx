/*
 * Opens the texting dialog for one line and decides what it shows. Opening loads the verification
 * record and the business details, with a skeleton or a retry banner meanwhile. Verification then
 * runs useTollFree on the loaded record and shows the form, the status or the success message
 * according to `setup.view`. The record stays in Opening's read: the hook hands newer ones back
 * through `onRecord`, and they come down again as a prop.
 */
import { RegistrationDialog } from '#renderer/textingRegistration/RegistrationParts.tsx'
import { useBusinessForm } from '#renderer/textingRegistration/useBusinessForm.ts'
import { useFreshRead } from '#renderer/textingRegistration/useFreshRead.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'
import { Banner } from '#ui/Banner.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'

import { TollFreeForm } from './TollFreeForm.tsx'
import { TollFreeStatus, TollFreeSubmitted } from './TollFreeStatus.tsx'
import { useTollFree, type TollFreeOf, type TollFreeVerificationModalProps } from './useTollFree.ts'

/** Has a toll-free number verified for texting. It is mounted while it is open. */
export const TollFreeVerificationModal = (props: TollFreeVerificationModalProps) => (
  <Opening key={`${props.line.id}|${props.line.telnyx_number}`} {...props} />
)

/**
 * Shared by the loading dialog and the loaded one, so that title and width don't jump when the
 * data arrives.
 */
const TITLE = { title: 'Texting setup', width: 720 }

/**
 * The key above ties this component to one line and number. Should either change, everything is
 * mounted afresh and no typed text or check result carries over to the other number.
 */
function Opening(props: TollFreeVerificationModalProps) {
  const { line, onClose } = props
  const business = useBusinessForm()
  const read = useFreshRead(() => window.kivo.lines.getTollFreeVerification(line.id, true))
  // Waits for the business details as well, because the form is built around them. Only loading
  // holds it back: if reading them failed, the form opens and offers the retry itself.
  if (read.data && !business.stored.loading)
    return <Verification {...props} business={business} record={read.data} onRecord={read.set} />
  return (
    <RegistrationDialog {...TITLE} onClose={onClose}>
      {read.failed ? (
        <Banner tone="urgent" action="Retry" onAction={read.again}>
          {parseApiError(read.error)?.message ?? "Couldn't load texting setup. Check your connection and try again."}
        </Banner>
      ) : (
        <SkeletonList rows={4} />
      )}
    </RegistrationDialog>
  )
}

/**
 * A component of its own because useTollFree takes its starting view and form from the record, and
 * a hook can't be called conditionally after the loading branch.
 */
function Verification(props: TollFreeOf) {
  const { line, onClose } = props
  const setup = useTollFree(props)
  const number = formatPhone(line.telnyx_number)
  if (setup.view === 'success') return <TollFreeSubmitted number={number} onClose={onClose} />
  return (
    <RegistrationDialog {...TITLE} view={setup.view} busy={setup.submit.busy} typed={setup.typed} onClose={onClose}>
      {setup.view === 'form' ? (
        <TollFreeForm setup={setup} number={number} onClose={onClose} />
      ) : (
        <TollFreeStatus setup={setup} number={number} onClose={onClose} />
      )}
    </RegistrationDialog>
  )
}
