import { useLoad } from '#renderer/data/reading/useLoad.ts'

/** When somebody at the practice last wrote to a number, or talked with it, whichever colleague it was; 0 while that isn't known. */
export function useLastContact(phone: string | null, since: number): number {
  const { data } = useLoad({
    key: ['messages', 'lastContactAt', since, phone],
    load: () => window.kivo.messages.lastContactAt(phone ? [phone] : [], since),
    enabled: phone !== null,
    live: { signals: ['sms', 'calls', 'people'], pollMs: false },
  })
  return (phone && data?.[phone]) || 0
}
