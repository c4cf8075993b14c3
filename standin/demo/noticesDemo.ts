/*
 * Offers actions that bring up the notices a practice can get: emergency calls, 911 states, a
 * closed line, a service incident, the payments state and the closing of the practice. There is no
 * seed, so each action starts from the records as they stand and writes straight to them. Actions
 * about one line share a wrapper that adds the line picker and finds the row. The list is built
 * anew whenever it is asked for, which keeps the two toggle labels in step with the current state.
 */
import { randomUUID } from 'node:crypto'

import { PAYMENTS_STATES } from '#shared/practice/payments.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { oneOf } from '#shared/values/read.ts'
import { closingOf } from '#standin/account/closing.ts'
import { reportEmergencyDial } from '#standin/calls/emergencyReports.ts'
import { emergencyRecords } from '#standin/emergencyAddresses.ts'
import { serviceStatus } from '#standin/legal.ts'
import { changeLine, lineRecords, type Line } from '#standin/lines.ts'
import { paymentSettings } from '#standin/payments/paymentSettings.ts'
import { timestamp } from '#standin/world.ts'

import type { Demo, DemoAction, DemoField, DemoService } from './demo.ts'
import { DEMO, minutesAgo } from './demoPractice.ts'

const { practiceId, owner, colleague } = DEMO
const E911_STATES = ['active', 'provisioning', 'disabled', 'no_address', 'number_unknown', 'rejected']
const OFFICE = {
  street_address: '1200 SW Willow St',
  extended_address: '',
  locality: 'Portland',
  administrative_area: 'OR',
  postal_code: '97205',
}

/**
 * Each value serves as its own label, so the raw state names are what the person choosing sees.
 */
const choice = (name: string, label: string, values: readonly string[]): DemoField => ({
  name,
  label,
  value: values.map((value) => ({ value, label: value })),
})

export function noticesDemo({ world }: DemoService): Demo {
  const lines = () => lineRecords(world).filter((line) => line.practiceId === practiceId)

  // Puts the line picker ahead of the action's own fields and hands run the line's row instead of
  // its id. The satisfies check gives values its type while keeping the narrower shape of the
  // object.
  const onLine = (label: string, fields: DemoField[], run: (line: Line, values: Record<string, string>) => string) =>
    ({
      label,
      fields: [
        {
          name: 'line',
          label: 'Line',
          value: lines().map(({ id, displayName }) => ({ value: id, label: displayName })),
        },
        ...fields,
      ],
      run: (values) => {
        // The line is looked up again when the action runs, since it may have gone after the
        // choices were drawn up.
        const line = lines().find(({ id }) => id === values.line)
        return line ? run(line, values) : 'That line is gone.'
      },
    }) satisfies DemoAction

  function toggleIncident() {
    const status = serviceStatus(world)
    const body = 'Some texts arrive a few minutes late. Calls work as usual.'
    // A press while a notice is up clears it; otherwise the new one is dated twelve minutes back.
    status.notice = status.notice ? null : { title: 'Texts are delayed', body, started_at: minutesAgo(world, 12) }
    return 'Kivo notices when its window is next in front.'
  }

  function toggleClosure() {
    const { closures } = closingOf(world)
    // Counts whole days of milliseconds and keeps the first ten characters of the ISO text, so the
    // result is the date in UTC, not in the practice's zone.
    const dayIn = (days: number) => new Date(world.now() + days * DAY_MS).toISOString().slice(0, 10)
    const dates = { closed_at: timestamp(world), numbers_released_on: dayIn(30), export_until: dayIn(60) }
    // Only a closure whose status is 'closed' is removed. One with another status is overwritten
    // by a finished closure, with numbers released after 30 days and export open for 60.
    if (closures[practiceId]?.status === 'closed') delete closures[practiceId]
    else closures[practiceId] = { requested_at: timestamp(world), status: 'closed', ...dates }
    return 'Kivo notices when it is next started or unlocked.'
  }

  return {
    title: '911 and practice notices',
    actions: () => [
      onLine('Sam dials an emergency number', [choice('code', 'Number', ['911', '933'])], (line, { code = '911' }) => {
        // A fresh event id makes each press a separate dial, so two presses do not carry the same
        // id.
        reportEmergencyDial(world, line, { eventId: randomUUID(), code, sub: colleague, deviceId: null })
        return 'Every computer of the practice is alerted.'
      }),
      onLine('The carrier reports a 911 state', [choice('state', 'State', E911_STATES)], (line, { state }) => {
        // The time of the change is written with the state, so the two stay in step.
        changeLine(world, line, { emergency_status: state, emergency_updated_at: timestamp(world) })
        return `911 on ${line.displayName} is now "${state}".`
      }),
      onLine('Dana closed a line two hours ago', [], (line) => {
        // With until left null the closure has no set end.
        const since = { closed_at: minutesAgo(world, 120), closed_by: owner, until: null }
        changeLine(world, line, { closure: { ...since, reason: 'Lunch', mode: 'voicemail', forward_to: null } })
        return 'During practice hours, Dana is reminded to open it.'
      }),
      {
        label: 'Forget the practice’s 911 setup',
        run: () => {
          // The address list, default and acknowledgement are cleared together, and the office
          // address is left as a suggestion only.
          const blank = { addresses: [], default_id: null, acknowledged: false, suggested: OFFICE }
          Object.assign(emergencyRecords(world, practiceId), blank)
          // The lines hold an address id of their own, so they are reset too; otherwise they would
          // still point at addresses just removed.
          for (const line of lines())
            changeLine(world, line, { emergency_status: 'no_address', emergency_address_id: null })
          return 'Admins are asked for the office address.'
        },
      },
      { label: serviceStatus(world).notice ? 'End the incident' : 'Report an incident', run: toggleIncident },
      {
        label: 'Set the state of Payments',
        fields: [choice('state', 'State', PAYMENTS_STATES)],
        run: ({ state }) => {
          // A value outside the known states falls back to 'available', so the record never takes
          // an unknown state from the form.
          paymentSettings(world, practiceId).state = oneOf(PAYMENTS_STATES, state) ?? 'available'
          return 'Kivo notices when its window is next in front.'
        },
      },
      {
        label:
          closingOf(world).closures[practiceId]?.status === 'closed' ? 'Reopen the practice' : 'Close the practice',
        run: toggleClosure,
      },
    ],
  }
}
