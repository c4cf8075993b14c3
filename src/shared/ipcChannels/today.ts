/*
 * Declares two calls: one reads the practice's to-dos, the other sends one user a two-step
 * reminder.
 */
import type { PracticeTodosResult, TwoStepReminderResult } from '#shared/practice/practiceTodos.ts'

import { call } from './define.ts'

export const practiceTodos = {
  list: call('PRACTICE_TODOS_LIST').gives<PracticeTodosResult>(),
  sendTwoStepReminder: call('PRACTICE_TODOS_TWO_STEP_REMINDER', (userId: string) => ({
    userId,
  })).gives<TwoStepReminderResult>(),
}
