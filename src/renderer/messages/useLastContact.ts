import { useLoad } from '#renderer/data/reading/useLoad.ts'

/**
 * When somebody at the practice last wrote to a number, or talked with it, whichever colleague it was; 0 while that isn't
 * known. With `about`, only texts like one of those count.
 */
export function useLastContact(phones: readonly string[], since = 0, { about }: { about?: readonly string[] } = {}) {
  const { data, loading } = useLoad({
    key: ['messages', 'lastContactAt', since, about, ...phones],
    load: () => window.kivo.messages.lastContactAt([...phones], since, about && [...about]),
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
