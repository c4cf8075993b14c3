import { asApiError, byStatus, inWords } from '#main/core/api/bodyOrThrow.ts'
import { createAsk, recordIn, type AskDeps } from '#main/core/api/createAsk.ts'
import { idInPath, linePath } from '#main/core/api/paths.ts'
import type { LinesStore } from '#main/core/database/linesStore.ts'
import { crisisConfigOf, crisisTestOf, type CrisisConfig, type CrisisTestStatus } from '#shared/crisis.ts'
import { isRecordObject, recordOf, textOf, textOrNull } from '#shared/read.ts'

import { checkedSettings } from './checkedSettings.ts'
import { ruleText } from './lineRecords.ts'

export interface LineSettingsDeps extends AskDeps {
  epochGuard: () => () => boolean
  store: Pick<LinesStore, 'mirror'>
}

/** A line's settings, which live at the service. Their fields belong to the screens that edit them. */
export function createLineSettings({ request, requireSession, epochGuard, store }: LineSettingsDeps) {
  const ask = createAsk({ request, requireSession })

  /** One setting of a line: its path, its field name and the name of its errors. */
  function setting(path: string, field: string, tag: string, failing = byStatus) {
    return {
      read: async (lineId: string) => recordIn(await ask(linePath(lineId, path), `${tag}_get_failed`, byStatus)),
      save: async (lineId: string, settings: unknown) => {
        const call = { method: 'PATCH', body: { [field]: checkedSettings(settings) }, repeatable: true }
        const stored = recordIn(await ask(linePath(lineId, path), `${tag}_update_failed`, failing, call))
        return isRecordObject(stored) ? stored : settings
      },
    }
  }

  /**
   * Null only when the service says that there is none: a failed read must not look empty and then be saved as empty.
   */
  async function readIfThere(path: string, tag: string, none: number[]): Promise<unknown> {
    await requireSession()
    const answer = await request(path)
    if (none.includes(answer.status)) return null
    if (answer.outcome !== 'done') throw byStatus(tag, answer)
    return recordIn(answer.data)
  }

  const forwarding = setting('/forwarding', 'forwarding_rule', 'forwarding', inWords)
  const autoReply = setting('/auto-reply', 'auto_reply_rules', 'auto_reply', inWords)
  const aiAssistant = setting('/ai-assistant', 'ai_assistant_config', 'ai_assistant', inWords)
  const crisis = setting('/crisis', 'crisis_config', 'crisis', asApiError)
  const calendar = setting('/calendar', 'calendar_config', 'calendar', inWords)
  const missedCallText = setting('/missed-call-text', 'missed_call_text', 'missed_call_text')
  const callRecording = setting('/call-recording', 'call_recording', 'call_recording')
  const ehr = setting('/ehr/config', 'ehr_config', 'ehr_config')

  /** This computer rings by the rule, so it keeps a copy. */
  async function updateForwarding(lineId: string, rule: unknown): Promise<unknown> {
    const isCurrent = epochGuard()
    const saved = await forwarding.save(lineId, rule)
    if (isCurrent()) store.mirror(lineId, { forwarding_rule: ruleText(rule) })
    return saved
  }

  async function getCrisis(lineId: string) {
    const usable = (data: unknown) => recordIn(data) !== null
    const answer = await ask(linePath(lineId, '/crisis'), 'crisis_get_failed', asApiError, { usable })
    // Anything but 988 is a test number, which the screens say.
    return { config: crisisConfigOf(recordIn(answer)), lifeline_stand_in: recordOf(answer).lifeline !== '988' }
  }

  async function startCrisisTest(lineId: string): Promise<{ test_id: string }> {
    const usable = (data: unknown) => textOrNull(recordOf(data).test_id) !== null
    const call = { method: 'POST', usable }
    const answer = await ask(linePath(lineId, '/crisis/test'), 'crisis_test_failed', asApiError, call)
    return { test_id: textOf(recordOf(answer).test_id) }
  }

  async function getCrisisTest(lineId: string, testId: string): Promise<CrisisTestStatus> {
    const path = linePath(lineId, `/crisis/test/${idInPath(testId)}`)
    const usable = (data: unknown) => recordIn(data) !== null
    return crisisTestOf(recordIn(await ask(path, 'crisis_test_status_failed', asApiError, { usable })))
  }

  return {
    getForwarding: forwarding.read,
    updateForwarding,
    getAutoReply: autoReply.read,
    updateAutoReply: autoReply.save,
    getAiAssistant: (lineId: string) =>
      readIfThere(linePath(lineId, '/ai-assistant'), 'ai_assistant_get_failed', [403, 404]),
    updateAiAssistant: aiAssistant.save,
    getCrisis,
    updateCrisis: async (lineId: string, config: CrisisConfig) => crisisConfigOf(await crisis.save(lineId, config)),
    startCrisisTest,
    getCrisisTest,
    getCalendarConfig: (lineId: string) => readIfThere(linePath(lineId, '/calendar'), 'calendar_get_failed', [404]),
    updateCalendarConfig: calendar.save,
    getMissedCallText: missedCallText.read,
    updateMissedCallText: missedCallText.save,
    getCallRecording: callRecording.read,
    updateCallRecording: callRecording.save,
    getEhrConfig: ehr.read,
    updateEhrConfig: ehr.save,
  }
}
