/*
 * Checks how clinicians are matched to forms and line calendars, above all when a listed person is
 * no longer on the team or the team isn't fully known.
 */
import { expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { calendarsOf, cliniciansByLine } from './calendarsOf.ts'

test('a clinician is booked on the forms that list them, of which only their own can be closed', async () => {
  // Without the practice scope, an empty list of links would end the reading of forms before any
  // is loaded.
  vi.stubGlobal('kivoConfig', { practiceScope: true })
  // Ruth isn't on the team passed below, so her form counts as Dana's alone. The form for anybody
  // names no one, and the linked one follows a line's calendar, so both are left out.
  const forms: Record<string, object> = {
    own: { clinician_subs: ['dana'] },
    'with Ruth, who has left': { clinician_subs: ['dana', 'ruth'] },
    'with Sam': { clinician_subs: ['dana', 'sam'] },
    'Sam’s': { clinician_sub: 'sam' },
    'for anybody': {},
    linked: { clinician_subs: ['dana'], calendar_line_id: 'front' },
  }
  playKivo({
    lines: { listSendableLinks: async () => [] },
    lineControls: { all: async () => [] },
    forms: {
      list: async () =>
        ({ forms: Object.keys(forms).map((name) => ({ form_id: name, name, is_enabled: true })) }) as never,
      getConfig: async (id) =>
        ({ form_spec: { elements: [{ type: 'scheduling', scheduling_config: forms[id] }] } }) as never,
    },
  })
  const { own, shared } = await calendarsOf('dana', ['dana', 'sam'])
  expect(own.forms.map(({ name }) => name)).toEqual(['own', 'with Ruth, who has left'])
  expect(shared.forms.map(({ name }) => name)).toEqual(['with Sam'])
})

// With the whole team known, Elena isn't on it and is dropped, which leaves Dana. Otherwise both
// stay listed, and the line gets no entry.
test.each([
  { team: 'has all members', email: 'dana@example.com', whose: 'dana' },
  { team: 'may lack colleagues', email: 'dana', whose: undefined },
])('if the list of the team $team, a calendar of Dana and Elena is $whose’s alone', async ({ email, whose }) => {
  playKivo({
    users: { list: async () => [{ user_id: 'dana', email, role: 'owner' }] },
    lineControls: { all: async () => [{ id: 'front' }] as never },
    lines: {
      getScheduling: async () => ({
        form_id: 'form',
        data: { clinician_subs: ['dana', 'elena'] },
        enabled: true,
        notify_line_id: null,
      }),
    },
  })
  expect((await cliniciansByLine()).get('front')).toBe(whose)
})
