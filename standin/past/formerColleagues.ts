/*
 * Leaves the demo practice with traces of a colleague who is gone. `formerColleagues` adds the
 * people as soon as it is called, and the demo it returns writes the rest when it is seeded. She
 * gets an account but no membership, so the line, form, flow, journey settings and team channel
 * that `seed` touches refer to someone outside the practice. The times are set back from the
 * world's clock, which keeps her story in order: form and flow, then the channel, then her
 * farewell.
 */
import { randomUUID } from 'node:crypto'

import { crisisConfigOf } from '#shared/calls/crisis.ts'
import { buildEmptyForm } from '#shared/formspec/formDefaults.ts'
import { channelThread } from '#shared/team/teamChat.ts'
import { addFlow } from '#standin/automations/flows.ts'
import { journeySettings } from '#standin/automations/journeys.ts'
import type { Demo, DemoService } from '#standin/demo/demo.ts'
import { DAY, DEMO, minutesAgo, worldAgo } from '#standin/demo/demoPractice.ts'
import { addForm } from '#standin/forms/formRecords.ts'
import { invitesOf } from '#standin/lineMembers.ts'
import { lineRecords, setFields } from '#standin/lines.ts'
import { FIRST_SETTINGS, settingsOf } from '#standin/schedule/records.ts'
import { createTeamChannel, postTeamMessage, teamRecords } from '#standin/teamChat.ts'
import type { World } from '#standin/world.ts'

const { practiceId, owner, frontDesk } = DEMO

/** Left the practice, which went on naming her. */
export const FORMER = { sub: 'kivo:ruth', name: 'Ruth Amsel', email: 'ruth@example.com' }

/** Works here and answers no line. */
const OFF_THE_LINES = { sub: 'kivo:lee', firstName: 'Lee', lastName: 'Novak', email: 'lee@example.com' }

function addPeople(world: World): void {
  const { people, memberships } = world.records
  // Her `sub` marks the whole step as done, so a second call adds no people, membership or invite
  // twice.
  if (people.some(({ sub }) => sub === FORMER.sub)) return
  const password = people[0]?.password ?? ''
  people.push({ sub: FORMER.sub, email: FORMER.email, firstName: 'Ruth', lastName: 'Amsel', password })
  people.push({ ...OFF_THE_LINES, password })
  memberships.push({ sub: OFF_THE_LINES.sub, practiceId, role: 'member' })
  // It was made 90 days ago and ran out 83 days ago, yet its status is still OPEN: only the date
  // tells that it is over.
  invitesOf(world).push({
    invite_id: randomUUID(),
    practiceId,
    intended_email: 'jules.marin@example.com',
    role: 'clinician',
    line_ids: [frontDesk],
    status: 'OPEN',
    created_at: minutesAgo(world, 90 * DAY),
    expires_at: minutesAgo(world, 83 * DAY),
  })
}

/** Names her everywhere that a colleague can be named. */
function seed(world: World): void {
  const line = lineRecords(world).find(({ id }) => id === frontDesk)
  if (line) {
    // `oncall` is taken out of the settings so that she can be appended to it. The other settings
    // are kept, except the mode.
    const { oncall, ...crisis } = crisisConfigOf(line.fields?.crisis_config)
    const onCall = { name: FORMER.name, number: '', user_id: FORMER.sub }
    const scheduling = settingsOf(line) ?? FIRST_SETTINGS
    // Without a list of clinicians the owner is put in first, which gives [owner, her] and not her
    // alone.
    setFields(line, {
      crisis_config: { ...crisis, mode: 'oncall_then_988', oncall: [...oncall, onCall] },
      scheduling: { ...scheduling, clinician_subs: [...(scheduling.clinician_subs ?? [owner]), FORMER.sub] },
    })
  }

  // The form comes before the flow, which needs its id as the trigger.
  const { form_id } = addForm(worldAgo(world, 300 * DAY), practiceId, {
    name: 'Feedback',
    form_spec: {
      ...buildEmptyForm('secure_intake').spec,
      elements: [{ id: 'feedback', type: 'textarea', label: 'What can we do better?' }],
    },
    recipientIds: [FORMER.sub, owner],
    notifyEmails: [FORMER.email],
  })
  addFlow(worldAgo(world, 300 * DAY), {
    practiceId,
    name: 'Tell Ruth about feedback',
    trigger_form_id: form_id,
    steps: [{ type: 'action.email_notify', data: { to: [FORMER.email], subject: 'New feedback', mode: 'no_phi' } }],
  })
  journeySettings(world, practiceId).assignee_sub = FORMER.sub

  const channel = createTeamChannel(worldAgo(world, 200 * DAY), practiceId, {
    name: 'Peer group',
    visibility: 'private',
    members: [owner],
    created_by: FORMER.sub,
  })
  postTeamMessage(
    worldAgo(world, 100 * DAY),
    practiceId,
    { id: FORMER.sub, name: FORMER.name },
    { channelId: channel.id },
    { body: 'Thank you all for six good years. You know where to find me.' },
  )
  // The owner's mark is 99 days old and her message 100, so it counts as read. The spread keeps
  // the marks of other threads.
  const read = teamRecords(world).read
  read[owner] = { ...read[owner], [channelThread(channel.id)]: minutesAgo(world, 99 * DAY) }
}

export function formerColleagues({ world }: DemoService): Demo {
  addPeople(world)
  return { title: 'Former colleagues', seed: () => seed(world) }
}
