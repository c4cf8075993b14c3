import { useLoad } from '#renderer/data/useLoad.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { recordOf, textOf } from '#shared/read.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

async function readOfficeAddress(): Promise<string> {
  const { error, street, city, state, postal_code } = recordOf(await window.kivo.lines.getBusinessInfo())
  if (error) throw new Error('business_info_failed')
  const joined = (parts: unknown[], by: string) =>
    parts
      .map((part) => textOf(part).trim())
      .filter(Boolean)
      .join(by)
  return joined([street, city, joined([state, postal_code], ' ')], ', ')
}

export function OfficeAddress({ canManage }: { canManage: boolean }) {
  const { data, failed } = useLoad({ key: ['bookingSettings', 'address'], load: readOfficeAddress })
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
          {data ? 'Change in Practice details' : 'Add it in Practice details'}
        </LinkButton>
      )}
    </div>
  )
}
