import { useEffect, useEffectEvent, useRef } from 'react'

import { isTollFreeE164 } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { tollFreeStage } from '#shared/lines/textingRegistration.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

/** Whether the carriers have decided since the line was last read. A check that fails tells nothing. */
async function hasMovedOn(line: LineRecord, admin: boolean): Promise<boolean> {
  const { id, telnyx_number, campaign_status, sms_enabled } = line
  if (isTollFreeE164(telnyx_number)) {
    const stored = line.toll_free_verification_status
    if (!admin || !['in_review', 'needs_info'].includes(tollFreeStage(stored))) return false
    const now = recordOf(await window.kivo.lines.getTollFreeVerification(id, true))
    return textOrNull(now.status) !== stored
  }
  if (!campaign_status && !sms_enabled) return false
  const now = await window.kivo.lines.refresh10dlc(id)
  return now.campaign_status !== campaign_status || now.sms_enabled !== Boolean(sms_enabled)
}

/** Once a visit, asks the carriers about every line, and reads the lines again if anything has changed. */
export function useRegistrationCheck(lines: readonly LineRecord[], admin: boolean, onLinesChanged: () => unknown) {
  const started = useRef(false)
  const check = useEffectEvent(async () => {
    const answers = await Promise.allSettled(lines.map((line) => hasMovedOn(line, admin)))
    if (answers.some((answer) => answer.status === 'fulfilled' && answer.value)) onLinesChanged()
  })
  const any = lines.length > 0
  useEffect(() => {
    if (!any || started.current) return
    started.current = true
    void check()
  }, [any])
}
