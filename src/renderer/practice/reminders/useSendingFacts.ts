import { useLoad } from '#renderer/data/useLoad.ts'
import { isEmailPaused } from '#shared/emailSettings.ts'

import type { SendingFacts } from './sending.ts'

async function readFacts(): Promise<SendingFacts> {
  const { emailAutomations, emailSettings, lines } = window.kivo
  const [email, all, messages] = await Promise.all([
    emailSettings.get().catch(() => null),
    lines.list().catch(() => null),
    emailAutomations.list().catch(() => null),
  ])
  return {
    emailPaused: email?.state === 'ok' ? isEmailPaused(email.settings) : undefined,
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
