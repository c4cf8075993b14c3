import { useLoad } from '#renderer/data/reading/useLoad.ts'

/**
 * When somebody at the practice last wrote to a number, or talked with it, whichever colleague it was; 0 while that isn't
 * known.
 */
export function useLastContact(phones: readonly string[], since = 0) {
  const { data, loading } = useLoad({
    key: ['messages', 'lastContactAt', since, ...phones],
    load: () => window.kivo.messages.lastContactAt([...phones], since),
    enabled: phones.length > 0,
    // Each time is looked up by its own number.
    keepPrevious: true,
    live: { signals: ['sms', 'calls', 'people'], pollMs: false },
  })
  return {
    lastContactAt: (phone: string | null): number => (phone && data?.[phone]) || 0,
    /** Whether `lastContactAt` knows of the number. */
    knows: (phone: string): boolean => data?.[phone] !== undefined,
    loading,
  }
}
