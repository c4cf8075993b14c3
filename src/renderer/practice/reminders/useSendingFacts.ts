/*
 * Gathers the facts that sendingOf weighs and gives them to components through one load. A list
 * that can't be read leaves its facts undefined instead of failing the others, and until the first
 * answer the hook gives an empty object, which reads the same way.
 */
import { readEmailPaused } from '#renderer/data/practice/useEmailPaused.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { readCalendarSettings } from '#renderer/lines/hours/calendarSettings.ts'
import { nameOfLine } from '#renderer/lines/lineWords.ts'
import type { LineRecord } from '#shared/lines/lines.ts'

import type { SendingFacts } from './sending.ts'

async function silentCalendarsAmong(lines: readonly LineRecord[]): Promise<string[]> {
  const silent = lines.filter(({ sms_enabled }) => !sms_enabled)
  // If no line can text, canText is already false and says so for all of them. Without any lines
  // both lengths are 0, which ends here too.
  if (silent.length === lines.length) return []
  // A calendar that can't be read counts as none, so its line is left out. The answers keep the
  // order of silent, which the next line needs to match them by place.
  const calendars = await Promise.all(silent.map(({ id }) => readCalendarSettings(id).catch(() => null)))
  return silent.filter((_line, place) => calendars[place]?.config).map((line) => nameOfLine(line))
}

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
    silentCalendars: all ? await silentCalendarsAmong(all) : undefined,
  }
}

/** What everything depends on that Kivo sends by itself. */
export const useSendingFacts = (): SendingFacts =>
  useLoad({ key: ['email', 'sendingFacts'], load: readFacts, live: { signals: ['line'], pollMs: false } }).data ?? {}
