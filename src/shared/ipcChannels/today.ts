import { call } from './define.ts'

export const practiceTodos = {
  list: call('PRACTICE_TODOS_LIST'),
  sendTwoStepReminder: call('PRACTICE_TODOS_TWO_STEP_REMINDER', (userId: string) => ({ userId })),
}
