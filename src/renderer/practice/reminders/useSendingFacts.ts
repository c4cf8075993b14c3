import { useLoad } from '#renderer/data/useLoad.ts'
import { isEmailPaused } from '#shared/emailSettings.ts'

import type { SendingFacts } from './sending.ts'

async function readFacts(): Promise<SendingFacts> {
  const { emailSettings, lines } = window.kivo
  const [email, all] = await Promise.all([emailSettings.get().catch(() => null), lines.list().catch(() => null)])
  return {
    emailPaused: email?.state === 'ok' ? isEmailPaused(email.settings) : undefined,
    canText: all ? all.some(({ sms_enabled }) => sms_enabled) : undefined,
  }
}

/** What everything depends on that Kivo sends by itself. */
export const useSendingFacts = (): SendingFacts =>
  useLoad({ key: ['email', 'sendingFacts'], load: readFacts, live: { signals: ['line'], pollMs: false } }).data ?? {}
