/*
 * Fills the demo practice's two lines with past calls and offers buttons that play a new one on
 * the front desk line. The seed and the buttons share the helpers for crisis, callback and
 * screened-out calls, which differ only in the number and in how many minutes ago the call began.
 * Times are counted back from the world's clock, so the records keep their distance from now
 * whenever the demo starts. Each client button asks about the block list before it plays its call.
 */
import { blocks, hangsUpBlocked } from '#standin/calls/history/blockedCalls.ts'
import { markCall } from '#standin/calls/history/callHistory.ts'
import { addAudio, callLogsOf, leaveVoicemail, logCall, requestCallback } from '#standin/calls/history/callLogs.ts'
import type { World } from '#standin/world.ts'

import type { Demo, DemoAction, DemoService } from './demo.ts'
import { clientField, CLIENTS, DAY, DEMO, minutesAgo, STRANGER } from './demoPractice.ts'

const { frontDesk, ownersLine } = DEMO
/**
 * The seed blocks this number on both lines and then lets it ring the front desk three times.
 */
const SALES = '+12065550117'
const ROBOCALL = '+17025550128'

/**
 * `ago` is the start of the call in minutes before now, and the steps follow one, two and three
 * minutes later. With 3 they fall 2, 1 and 0 minutes ago, so a smaller value would date steps in
 * the future. The 214 seconds cover the last step, which comes 180 seconds in. Returns the log's
 * id, under which the seed logs the follow-up.
 */
function crisisCall(world: World, phone: string, ago: number): string {
  const crisis_steps = [
    { kind: 'flagged', at: minutesAgo(world, ago - 1) },
    { kind: 'tried', at: minutesAgo(world, ago - 2), name: 'Sam Okafor', result: 'no_answer' },
    { kind: 'lifeline', at: minutesAgo(world, ago - 3) },
  ]
  const details = { crisis: { status: 'lifeline' }, crisis_steps }
  return logCall(world, frontDesk, {
    phone,
    outcome: 'crisis_988',
    duration_s: 214,
    at: minutesAgo(world, ago),
    details,
  })
}

function callbackCall(world: World, phone: string, ago: number): void {
  // The call is logged first because the recording and the callback request are both filed under
  // its id.
  const id = logCall(world, frontDesk, { phone, outcome: 'ai_handled', duration_s: 14, at: minutesAgo(world, ago) })
  addAudio(world, frontDesk, id, 'recording')
  const reason = 'Asks whether you take new clients and have evening openings.'
  requestCallback(world, frontDesk, id, { caller_phone: phone, best_time: 'after 4 pm', reason })
}

function screenedOutCall(world: World, phone: string, ago: number): void {
  // The screening time stands in the details, and the call is logged without a duration.
  const details = { screening: { action: 'end', seconds: 9 } }
  const heard = { category_id: 'spam', label: 'Robocall' }
  logCall(world, frontDesk, { phone, outcome: 'screened_out', at: minutesAgo(world, ago), details, heard })
}

function seed(world: World): void {
  const { maya, jordan, priya, theo, grace, noah } = CLIENTS
  // Gives an object to spread into a log entry. `ago(9 * DAY + 40)` dates it 9 × 1440 + 40 =
  // 13,000 minutes back.
  const ago = (minutes: number) => ({ at: minutesAgo(world, minutes) })
  const answered = (answeredBy: string, duration_s: number) => ({ outcome: 'answered', answeredBy, duration_s })

  logCall(world, frontDesk, { phone: maya.phone, ...answered('Sam Okafor', 312), ...ago(9 * DAY + 40) })
  logCall(world, frontDesk, { phone: grace.phone, outcome: 'missed', ...ago(3 * DAY + 95) })
  // The practice rings back 25 minutes after the missed call above: 95 less 70 minutes on the same
  // day.
  logCall(world, frontDesk, {
    phone: grace.phone,
    direction: 'outbound',
    ...answered('Sam Okafor', 188),
    ...ago(3 * DAY + 70),
  })
  logCall(world, frontDesk, {
    phone: priya.phone,
    ...answered('Sam Okafor', 96),
    ...ago(DAY + 130),
    details: { screening: { action: 'ring', seconds: 7 } },
    heard: { category_id: 'current_clients', label: 'Current client', whisper: 'Current client calling' },
  })
  logCall(world, ownersLine, {
    phone: noah.phone,
    direction: 'outbound',
    ...answered('Dana Reyes', 645),
    ...ago(DAY + 20),
  })
  // Dated 35 minutes after the crisis call began, which was 45 minutes past the two-day mark, and
  // so after its last step as well.
  const handled = {
    handled_at: minutesAgo(world, 2 * DAY + 10),
    handled_by: { name: 'Dana Reyes' },
    reason: 'reached_other_way',
  }
  const id = crisisCall(world, theo.phone, 2 * DAY + 45)
  // Logged under the id of the call above, now with who handled it. Phone, outcome and duration
  // repeat what `crisisCall` passed, so a change there belongs here too.
  logCall(world, frontDesk, {
    id,
    phone: theo.phone,
    outcome: 'crisis_988',
    duration_s: 214,
    details: { crisis_handled: handled },
  })
  callbackCall(world, STRANGER, 170)
  logCall(world, ownersLine, { phone: jordan.phone, outcome: 'missed', ...ago(64) })
  leaveVoicemail(world, frontDesk, { phone: maya.phone, ...ago(22) })

  const lineIds = [frontDesk, ownersLine]
  // The block is dated six days back, before the oldest of the calls that the loop below plays,
  // which is two days old.
  blocks(world).push({
    practiceId: DEMO.practiceId,
    number: SALES,
    lineIds,
    source: 'call',
    by: 'Dana Reyes',
    ...ago(6 * DAY),
  })
  for (const minutes of [2 * DAY, 100, 45]) hangsUpBlocked(world, frontDesk, SALES, minutesAgo(world, minutes))
  screenedOutCall(world, ROBOCALL, DAY + 60)
}

export function callHistoryDemo({ world }: DemoService): Demo {
  // Builds a button with the client list as its only field. The outcome sentence is fixed, and
  // whatever `play` returns is dropped.
  const call = (label: string, outcome: string, play: (phone: string) => unknown): DemoAction => ({
    label,
    fields: [clientField],
    run: ({ from = '' }) => {
      // Comes before `play` and returns early, so a blocked caller leaves no voicemail, request or
      // other record of the chosen kind.
      if (hangsUpBlocked(world, frontDesk, from)) return 'That number is blocked. The call shows under Calls › Blocked.'
      play(from)
      return outcome
    },
  })

  function colleagueMarksDone(): string {
    const person = world.records.people.find(({ sub }) => sub === DEMO.colleague)
    // Takes the last match in list order, so "newest" rests on the logs being listed oldest first.
    // Calls already done or called back are passed over, and a missed call on the owner's line
    // doesn't count.
    const waiting = callLogsOf(world, frontDesk).findLast(
      ({ meta }) => (meta.outcome === 'missed' || meta.outcome === 'voicemail') && !meta.done && !meta.called_back,
    )
    if (!person || !waiting) return 'No missed call waits on the front desk line.'
    markCall(world, waiting, 'done', { person, practiceId: DEMO.practiceId }, {})
    return 'Sam marked the newest missed call done.'
  }

  return {
    title: 'Calls nobody answered',
    seed: () => seed(world),
    actions: () => [
      call('Leave a voicemail', 'The voicemail is on the front desk line.', (phone) =>
        leaveVoicemail(world, frontDesk, { phone }),
      ),
      call('Ask Kivo for a call back', 'The AI receptionist took the request.', (phone) =>
        callbackCall(world, phone, 0),
      ),
      call('Call in a crisis', 'The caller was connected to 988.', (phone) => crisisCall(world, phone, 3)),
      call('Be screened out as spam', 'Call screening ended the call.', (phone) => screenedOutCall(world, phone, 0)),
      { label: 'Sam marks a missed call done', run: colleagueMarksDone },
    ],
  }
}
