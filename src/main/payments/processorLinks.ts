import { textOf } from '#shared/values/read.ts'

const LONGEST_LINK = 2048

function plainHttps(text: string): URL | null {
  const url = text.length <= LONGEST_LINK ? URL.parse(text) : null
  return url?.protocol === 'https:' && !url.username && !url.password && !url.port ? url : null
}

/** The processor's own pages, as the service links to them. Any other address is never opened. */
export function createProcessorLinks({ domain, dashboard }: { domain: string; dashboard: string }) {
  return {
    disputes: `${dashboard}/disputes`,
    payments: `${dashboard}/payments`,

    /** Where the practice's owner sets up the payout account. */
    onboardingUrlOf: (raw: unknown): string | null => {
      const url = plainHttps(textOf(raw))
      const host = url?.hostname.toLowerCase() ?? ''
      return url && (host === domain || host.endsWith(`.${domain}`)) ? url.href : null
    },

    stripeDashboardUrl: (raw: unknown): string | null => {
      const text = textOf(raw)
      // oxlint-disable-next-line no-control-regex
      if (!text.startsWith(`${dashboard}/`) || /[\u0000-\u0020\u007F\\]/.test(text)) return null
      const url = plainHttps(text)
      return url?.origin === dashboard && url.href.startsWith(`${dashboard}/`) ? url.href : null
    },
  }
}

export type ProcessorLinks = ReturnType<typeof createProcessorLinks>
