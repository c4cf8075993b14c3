/*
 * Loads three separate figures for a line's card: its call summary, its linked phone and the
 * number of features set up. Each has its own key with the line's id in it, so lines don't share
 * results and one failed load leaves the other two in place. The set-up count is loaded for admins
 * only.
 */
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { LINE_FEATURE_KEYS, setUpFeatures } from '#renderer/onboarding/configure/features.ts'
import { storedRecord } from '#renderer/onboarding/configure/useLineRecords.ts'
import { deviceKind } from '#shared/account/devices.ts'

const LIVE = { signals: ['calls', 'line'], pollMs: false } as const

/** How many of the line's features are set up. */
async function readSetUp(lineId: string) {
  const { lines } = window.kivo
  // One failed read rejects the whole group, so there is no count at all instead of one that is
  // too low.
  const [settings, forwarding, autoReply, missedCallText, ai] = await Promise.all([
    lines.getSettings(lineId),
    lines.getForwarding(lineId),
    lines.getAutoReply(lineId),
    lines.getMissedCallText(lineId),
    lines.getAiAssistant(lineId),
  ])
  const found = setUpFeatures({
    settings: storedRecord(settings),
    rule: storedRecord(forwarding),
    replies: storedRecord(autoReply),
    missedCall: storedRecord(missedCallText),
    assistant: storedRecord(ai),
  })
  // Counts over the known keys, which keeps `configured` from exceeding `total`. With keys a, b
  // and c, a result of a, a and d gives 1 of 3.
  return { configured: LINE_FEATURE_KEYS.filter((key) => found.includes(key)).length, total: LINE_FEATURE_KEYS.length }
}

/** The phone that receives the line, or null. */
async function readPhone(lineId: string) {
  const links = await window.kivo.deviceLinks.list(lineId)
  const phone = links.find(({ status, platform }) => status === 'active' && deviceKind(platform) === 'phone')
  // Null is an answer, that no active phone is linked; undefined means that it isn't known.
  return phone ? { name: phone.display_name || phone.sub, device: phone.device_name || 'Phone' } : null
}

/** What a line's card tells of it. Whatever can't be read stays undefined, and the card leaves it out. */
export function useLineFigures(lineId: string, admin: boolean) {
  const calls = useLoad({
    key: ['numbers', 'calls', lineId],
    load: () => window.kivo.calls.lineSummary(lineId, 7),
    live: LIVE,
  })
  const phone = useLoad({ key: ['numbers', 'phone', lineId], load: () => readPhone(lineId), live: { pollMs: false } })
  const setUp = useLoad({ key: ['numbers', 'setUp', lineId], load: () => readSetUp(lineId), enabled: admin })
  return { calls: calls.data, phone: phone.data, setUp: setUp.data }
}
