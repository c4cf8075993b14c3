import { readEmailPaused } from '#renderer/data/practice/useEmailPaused.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'

import type { SendingFacts } from './sending.ts'

async function readFacts(): Promise<SendingFacts> {
  const { emailAutomations, lines } = window.kivo
  const [emailPaused, all, messages] = await Promise.all([
    readEmailPaused(),
    lines.list().catch(() => null),
    emailAutomations.list().catch(() => null),
  ])
  return {
    emailPaused,
    needEmailSetup:
      messages && 'builtins' in messages
        ? messages.builtins?.filter((one) => one.needs_email_setup).map(({ key }) => key)
        : undefined,
    canText: all ? all.some(({ sms_enabled }) => sms_enabled) : undefined,
  }
}

/** What everything depends on that Kivo sends by itself. */
export const useSendingFacts = (): SendingFacts =>
  useLoad({ key: ['email', 'sendingFacts'], load: readFacts, live: { signals: ['line'], pollMs: false } }).data ?? {}
