/*
 * Builds the reads and saves for a line's settings, nearly all from one shared helper that is
 * given a path and field names for each. Forwarding is the exception: its save first goes through
 * a check for circles, then to the service, and last into the local store, so the copy never runs
 * ahead of what the service took.
 */
import { inWords } from '#main/core/api/bodyOrThrow.ts'
import type { AskDeps } from '#main/core/api/createAsk.ts'
import { linePath } from '#main/core/api/paths.ts'
import type { LinesStore } from '#main/core/database/linesStore.ts'

import { ruleOf, ruleText } from './lineRecords.ts'
import { refuseCircle } from './refuseCircle.ts'
import { createSettingRequests } from './settingRequests.ts'

export interface LineSettingsDeps extends AskDeps {
  epochGuard: () => () => boolean
  store: Pick<LinesStore, 'get' | 'mirror'>
}

/** A line's settings, which live at the service. Their fields belong to the screens that edit them. */
export function createLineSettings({ request, requireSession, epochGuard, store }: LineSettingsDeps) {
  const { setting, readIfThere } = createSettingRequests({ request, requireSession })

  const forwarding = setting('/forwarding', 'forwarding_rule', 'forwarding', inWords)
  const autoReply = setting('/auto-reply', 'auto_reply_rules', 'auto_reply', inWords)
  const calendar = setting('/calendar', 'calendar_config', 'calendar', inWords)
  const missedCallText = setting('/missed-call-text', 'missed_call_text', 'missed_call_text')
  const callRecording = setting('/call-recording', 'call_recording', 'call_recording')
  const ehr = setting('/ehr/config', 'ehr_config', 'ehr_config')

  /** This computer rings by the rule, so it keeps a copy. */
  async function updateForwarding(lineId: string, rule: unknown): Promise<unknown> {
    // Taken before the first await, so that an epoch change during the check or the save is
    // noticed. The save then still counts and its answer is returned; only the copy is left out.
    const isCurrent = epochGuard()
    // Has to come before the save: when it throws, neither the service nor the copy has changed.
    await refuseCircle({ request, store }, lineId, { forwarding_rule: ruleOf(rule) })
    const saved = await forwarding.save(lineId, rule)
    if (isCurrent()) store.mirror(lineId, { forwarding_rule: ruleText(rule) })
    return saved
  }

  return {
    getForwarding: forwarding.read,
    updateForwarding,
    getAutoReply: autoReply.read,
    updateAutoReply: autoReply.save,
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
