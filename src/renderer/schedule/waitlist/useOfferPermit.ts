import { useReach } from '#renderer/data/clients/useReach.ts'
import type { Permit } from '#shared/clients/clientReach.ts'
import type { WaitlistEntry } from '#shared/schedule/schedule.ts'

/** Whether the service may text someone an offer. It takes the number with which they joined, and this computer may not know it. */
export function useOfferPermit(entry: WaitlistEntry | undefined): Permit {
  const phone = entry?.client_phone ?? null
  const { text } = useReach(phone, {
    lineId: entry?.action_line_id ?? undefined,
    given: { at: Date.parse(entry?.created_at ?? ''), by: entry?.client_name ?? null },
  })
  return phone ? text : { may: 'yes', reason: null }
}
