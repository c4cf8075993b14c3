/*
 * Lets a deletion overtake a save of the same contact, using a storage whose `save` is held up
 * until `remove` has run.
 */
import { expect, test } from 'vitest'

import { newPayload } from './contactPayload.ts'
import { createPeopleRecords, type PeopleStoreDeps } from './peopleRecords.ts'

test('a contact that is deleted while it is being stored doesn’t come back at the next start', async () => {
  const stored = new Set<string>()
  let tellRemoved = () => {}
  const removed = new Promise<void>((tell) => (tellRemoved = tell))
  const storage: Partial<PeopleStoreDeps['storage']> = {
    all: async () => [],
    save: async (people, isNews) => {
      await removed
      // By now `drop` has put the id among the gone ones, so `isNews` turns the contact down.
      for (const person of people.filter(isNews)) stored.add(person.person_id)
    },
    noteDeleted: async () => {},
    remove: tellRemoved,
  }
  const keys = { hasVersion: () => true, open: () => newPayload({ first_name: 'Ana' }) }
  const records = createPeopleRecords({ storage, keys, info: () => {} } as unknown as PeopleStoreDeps)
  const record = { person_id: 'ana', rev: 1, key_version: 1, updated_at: '', ciphertext_b64: 'x', deleted: false }
  // Not awaited yet: the save settles only after the `drop` below, so waiting here would hang.
  const saving = records.fromServer(record)
  await records.load()
  await records.drop('ana', '2026-01-01T00:00:00Z')
  await saving
  expect([...stored]).toEqual([])
})
