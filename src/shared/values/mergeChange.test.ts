import { expect, test } from 'vitest'

import { mergeCrisis, type CrisisConfig } from '#shared/calls/crisis.ts'

import { mergeChange, mergeFields } from './mergeChange.ts'

const LINK = { id: 'a', name: 'Map', enabled: true }
const OTHER = { id: 'b', name: 'Forms', enabled: true }

test.each<{ why: string; before: object; after: object; newest: object; gives: object }>([
  {
    why: 'fields that only a colleague changed, added or removed stay so',
    before: { greeting: 'Hi.', enabled: true, old: 1, voice: 'eve' },
    after: { greeting: 'Hello.', enabled: true, old: 1, voice: 'eve' },
    newest: { greeting: 'Hi.', enabled: false, added: 2, voice: 'eve' },
    gives: { greeting: 'Hello.', enabled: false, added: 2, voice: 'eve' },
  },
  {
    why: 'the same inside a record, and a removal here is one',
    before: { quiet: { start: '08:00', end: '20:00', note: 'x' } },
    after: { quiet: { start: '09:00', end: '20:00' } },
    newest: { quiet: { start: '08:00', end: '18:00', note: 'x' } },
    gives: { quiet: { start: '09:00', end: '18:00' } },
  },
  {
    why: 'one entry of a list is changed by each, and one comes and goes',
    before: { links: [LINK, OTHER] },
    after: { links: [{ ...LINK, name: 'Parking' }, OTHER, { id: 'c' }] },
    newest: { links: [{ ...LINK, enabled: false }, { id: 'd' }] },
    gives: { links: [{ id: 'a', name: 'Parking', enabled: false }, { id: 'd' }, { id: 'c' }] },
  },
  {
    why: 'entries that were moved here take their new order',
    before: { texts: ['one', 'two', 'three'] },
    after: { texts: ['three', 'one', 'two'] },
    newest: { texts: ['one', 'three', 'four'] },
    gives: { texts: ['three', 'one', 'four'] },
  },
  {
    why: 'the same field changed by both is as it was changed here',
    before: { voice: 'eve' },
    after: { voice: 'adam' },
    newest: { voice: 'ada' },
    gives: { voice: 'adam' },
  },
])('mergeChange: $why', ({ before, after, newest, gives }) => expect(mergeChange(before, after, newest)).toEqual(gives))

test('a field that was set stands, even to what was shown', () => {
  const before = { id: null, enabled: true, links: [LINK] }
  const fields = { id: null, links: [LINK, OTHER] }
  expect(mergeFields<object>(before, fields, { id: 'made since', enabled: false, links: [] })).toEqual({
    id: null,
    links: [OTHER],
  })
})

const ANA = { name: 'Ana', number: '', user_id: 'ana' }
const BEN = { name: 'Ben', number: '+4512345678' }
const settings = (...oncall: CrisisConfig['oncall']): CrisisConfig => ({
  mode: oncall.length > 0 ? 'oncall_then_988' : '988_only',
  oncall,
  ring_secs: 25,
})

test.each([
  {
    why: 'whoever a colleague took off call stays off after a change of the ring time',
    after: { ...settings(ANA, BEN), ring_secs: 45 },
    newest: settings(BEN),
    gives: { ...settings(BEN), ring_secs: 45 },
  },
  {
    why: 'two removals leave nobody, so callers get 988',
    after: settings(ANA),
    newest: settings(BEN),
    gives: settings(),
  },
  {
    why: 'whoever a colleague put on call is called, although the list was emptied here',
    after: settings(),
    newest: settings(ANA, BEN, { name: 'Cy', number: '+4587654321' }),
    gives: settings({ name: 'Cy', number: '+4587654321' }),
  },
  {
    why: 'a new name keeps its place',
    after: settings({ ...ANA, name: 'Ana Ruiz' }, BEN),
    newest: { ...settings(ANA, BEN), ring_secs: 60 },
    gives: { ...settings({ ...ANA, name: 'Ana Ruiz' }, BEN), ring_secs: 60 },
  },
])('crisis settings: $why', ({ after, newest, gives }) =>
  expect(mergeCrisis(settings(ANA, BEN), after, newest)).toEqual(gives),
)
