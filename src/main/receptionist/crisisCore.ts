/*
 * Reads and saves a line's crisis settings, and starts and follows a test of them. A test begins
 * with startCrisisTest, whose test_id getCrisisTest needs to ask for the status.
 */
import { asApiError } from '#main/core/api/bodyOrThrow.ts'
import { createAsk, recordIn, type AskDeps } from '#main/core/api/createAsk.ts'
import { idInPath, linePath } from '#main/core/api/paths.ts'
import { createSettingRequests } from '#main/lines/settingRequests.ts'
import { crisisConfigOf, crisisTestOf, type CrisisConfig, type CrisisTestStatus } from '#shared/calls/crisis.ts'
import { recordOf, textOf, textOrNull } from '#shared/values/read.ts'

/** Whom a line's callers in a crisis reach, and the test of it. */
export function createCrisis(deps: AskDeps) {
  const ask = createAsk(deps)
  // Used for saving only; reading goes through ask, since it also needs the lifeline beside the
  // record.
  const crisis = createSettingRequests(deps).setting('/crisis', 'crisis_config', 'crisis', asApiError)

  async function getCrisis(lineId: string) {
    const usable = (data: unknown) => recordIn(data) !== null
    const answer = await ask(linePath(lineId, '/crisis'), 'crisis_get_failed', asApiError, { usable })
    // Anything but 988 is a test number, which the screens say.
    return { config: crisisConfigOf(recordIn(answer)), lifeline_stand_in: recordOf(answer).lifeline !== '988' }
  }

  async function startCrisisTest(lineId: string): Promise<{ test_id: string }> {
    // Without its id a test couldn't be followed, so such an answer fails at once.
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
    getCrisis,
    updateCrisis: async (lineId: string, config: CrisisConfig) => crisisConfigOf(await crisis.save(lineId, config)),
    startCrisisTest,
    getCrisisTest,
  }
}
