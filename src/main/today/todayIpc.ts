/*
 * Answers the screens' requests for the to-do list and for two-step reminders. Only the reminder
 * takes an argument, whose member id is checked first.
 */
import { z } from 'zod'

import { checked, memberId, type HandlersOf } from '#main/ipc/handlers.ts'
import type { practiceTodos } from '#shared/ipcChannels/today.ts'

import { practiceTodosService } from './practiceTodosService.ts'

export const todayHandlers: HandlersOf<typeof practiceTodos> = {
  PRACTICE_TODOS_LIST: () => practiceTodosService.list(),
  PRACTICE_TODOS_TWO_STEP_REMINDER: checked(z.object({ userId: memberId }), ({ userId }) =>
    practiceTodosService.sendTwoStepReminder(userId),
  ),
}
