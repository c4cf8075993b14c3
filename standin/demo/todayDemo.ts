/*
 * Gives the Today page something to show: seeding resets the colleague's two-step reminder, and
 * two actions add an expired invite and a call handled by the assistant.
 */
import { randomUUID } from 'node:crypto'

import { logCall } from '#standin/calls/history/callLogs.ts'
import { invitesOf } from '#standin/lineMembers.ts'
import { todosChanged, twoStepReminders } from '#standin/today.ts'

import type { Demo, DemoService } from './demo.ts'
import { clientField, DAY, DEMO, minutesAgo } from './demoPractice.ts'

export function todayDemo({ world }: DemoService): Demo {
  function expireInvite(): string {
    // The invite keeps the status `OPEN` and has expired only by its dates: made 8 days ago and
    // run out 1 day ago, it was valid for 7 days.
    invitesOf(world).push({
      invite_id: randomUUID(),
      practiceId: DEMO.practiceId,
      intended_email: 'lee.marsh@example.com',
      role: 'member',
      line_ids: [],
      status: 'OPEN',
      created_at: minutesAgo(world, 8 * DAY),
      expires_at: minutesAgo(world, DAY),
    })
    // Has to follow the push, so that whoever reloads the to-dos on this signal finds the invite.
    todosChanged(world, DEMO.practiceId)
    return 'Today has a new to-do.'
  }

  function aiAnswers({ from: phone = '' }): string {
    logCall(world, DEMO.frontDesk, { phone, outcome: 'ai_handled', duration_s: 48 })
    return 'Today lists the call.'
  }

  return {
    title: 'Today',
    seed: () => {
      twoStepReminders(world)[DEMO.colleague] = null
      todosChanged(world, DEMO.practiceId)
    },
    actions: () => [
      { label: 'An invite expires', run: expireInvite },
      { label: 'Kivo answers a call', fields: [clientField], run: aiAnswers },
    ],
  }
}
