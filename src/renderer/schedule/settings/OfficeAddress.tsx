/*
 * Shows the office address as one line and gives those who can manage it a link to where it is
 * edited.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { useBusinessDetails } from '#renderer/practice/useBusinessDetails.ts'
import { formatAddressLine } from '#shared/practice/businessDetails.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

const PLACE = kivoConfig.practiceScope ? 'Practice details' : 'Settings'

export function OfficeAddress({ canManage }: { canManage: boolean }) {
  const { data: details, failed } = useBusinessDetails()
  const data = details && formatAddressLine(details)
  // The failure is tested first, because without details a failed load would otherwise read as
  // “Loading…”. Undefined means not known yet, while any other empty value means there is no
  // address. The link below waits on the same difference before it offers to add one.
  const without = failed
    ? 'The office address couldn’t be loaded.'
    : data === undefined
      ? 'Loading…'
      : 'No office address yet.'
  return (
    <div className="kivo-schedule__field">
      <p className="kivo-schedule__label">Office</p>
      <p>{data || without}</p>
      {canManage && data !== undefined && (
        <LinkButton onClick={() => navigateTo('/settings?tab=practice-details')}>
          {data ? `Change in ${PLACE}` : `Add it in ${PLACE}`}
        </LinkButton>
      )}
    </div>
  )
}
