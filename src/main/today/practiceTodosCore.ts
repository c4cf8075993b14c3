/*
 * Loads the practice's to-dos, adds the one about a changed recovery code, and sends two-step
 * reminders. A failed read of the list throws, while a refused or lost reminder is reported in the
 * result. The backup check is remembered between calls, and forgetBackupCheck makes the next list
 * read it afresh.
 */
import { idInPath } from '#main/core/api/paths.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { dataOf, type ApiRequest } from '#main/core/signedInRequest.ts'
import type { PracticeTodosResult, TwoStepReminderResult } from '#shared/practice/practiceTodos.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { errorCodeIn, errorMessageIn, recordOf, textOrNull } from '#shared/values/read.ts'

import { toPracticeTodosResult, withKeyBackupChanged } from './todoRecords.ts'

const BACKUP_CHECK_MS = 10 * MINUTE_MS

export interface PracticeTodosDeps {
  request: ApiRequest
  backupStatus: () => Promise<{ state: string }>
  now: () => number
  warn: LogEvent
}

export function createPracticeTodos({ request, backupStatus, now, warn }: PracticeTodosDeps) {
  // Holds the promise and not its result, so lists that overlap share one status read.
  let backupCheck: { at: number; changed: Promise<boolean> } | null = null

  function backupChanged(): Promise<boolean> {
    // The absolute difference also covers a clock that was set back: a check made at 12:00 is
    // repeated from 12:10 on, and at 11:50 too.
    if (!backupCheck || Math.abs(now() - backupCheck.at) >= BACKUP_CHECK_MS) {
      // A failed status read counts as unchanged, so it can't keep the to-dos from loading. That
      // answer is remembered just as long as a real one.
      const changed = backupStatus().then(
        ({ state }) => state === 'changed',
        () => false,
      )
      backupCheck = { at: now(), changed }
    }
    return backupCheck.changed
  }

  async function list(): Promise<PracticeTodosResult> {
    const answer = await request('/practice/todos')
    // Returns before anything is logged or thrown, since a 404 is no failure here.
    if (answer.status === 404) return { available: false }
    const body = dataOf(answer)
    if (!body) {
      warn('practice_todos_failed', { status: answer.status, code: errorCodeIn(answer.data) })
      throw new Error('Couldn’t load your practice’s to-dos.')
    }
    const result = toPracticeTodosResult(body)
    return (await backupChanged()) ? withKeyBackupChanged(result) : result
  }

  async function sendTwoStepReminder(userId: string): Promise<TwoStepReminderResult> {
    const path = `/practice/members/${idInPath(userId)}/two-step-reminder`
    const { outcome, status, data } = await request(path, { method: 'POST' })
    const body = recordOf(data)
    if (outcome === 'done')
      return { ok: true, sent_at: textOrNull(body.sent_at), next_allowed_at: textOrNull(body.next_allowed_at) }
    warn('two_step_reminder_failed', { status, code: errorCodeIn(data) })
    if (status === 429) {
      // In a refusal the time sits inside the error object, not at the top of the body as after a
      // success.
      const next_allowed_at = textOrNull(recordOf(body.error).next_allowed_at)
      return { ok: false, code: 'rate_limited', message: 'Already sent today.', next_allowed_at }
    }
    // The service sends one reminder a day at most, so trying again after a lost response is safe.
    const message = (status > 0 && errorMessageIn(data)) || 'Couldn’t send the reminder. Try again.'
    return { ok: false, code: 'failed', message, next_allowed_at: null }
  }

  return { list, sendTwoStepReminder, forgetBackupCheck: () => void (backupCheck = null) }
}
