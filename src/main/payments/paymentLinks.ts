const MAX_LINKS = 200
const PAY_URL = /^https:\/\/[A-Za-z0-9.-]+(:\d{1,5})?\/r\/[A-Za-z0-9_-]{8,128}$/

/** The links through which clients pay, for copying. They exist in memory only, and never reach a page or a log. */
export function createPaymentLinks() {
  const links = new Map<string, string>()

  return {
    /** Whether it is a payment link; anything else isn't kept. */
    remember(requestId: string, link: unknown): boolean {
      if (typeof link !== 'string' || !PAY_URL.test(link)) return false
      links.delete(requestId)
      links.set(requestId, link)
      for (const oldest of links.keys()) {
        if (links.size <= MAX_LINKS) break
        links.delete(oldest)
      }
      return true
    },
    has: (requestId: string): boolean => links.has(requestId),
    get: (requestId: string): string | null => links.get(requestId) ?? null,
    clear: (): void => links.clear(),
    size: (): number => links.size,
  }
}

export const paymentLinks = createPaymentLinks()
