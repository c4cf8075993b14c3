/*
 * Two computers share one test practice, and the tests check what a merge or a deletion on one of
 * them leaves in the practice and on the other. The first test repeats a merge in a fresh
 * practice, disturbs one request further on each round, then syncs both computers and compares
 * them. The rest cover what an undisturbed merge leaves behind, and the refusals.
 */
import { setTimeout as wait } from 'node:timers/promises'

import { expect, test, vi } from 'vitest'

import { newPayload } from './contactPayload.ts'
import { createTestPractice } from './testPractice.ts'

const ANA = '+15125550143'
const BEN = '+15125550187'
const HOME = '+15125550111'
/** A merge begins by reading both contacts anew. */
const READS = 2

/** Two contacts of one client. They share a number, as most duplicates do. */
async function duplicates() {
  const { practice, computer } = createTestPractice()
  const [one, two] = [computer(), computer()]
  await Promise.all([one.sync(), two.sync()])
  const ana = await one.create(newPayload({ first_name: 'Ana', phones: [ANA, HOME], notes: 'Mornings', tags: ['vip'] }))
  const ben = await one.create(newPayload({ phones: [BEN], notes: 'Allergic to latex', tags: ['couple'] }))
  // The shared number comes in by an update, because `create` rejects a number that another
  // contact has.
  await one.update(ben.person_id, (person) => ({
    ...person,
    phones: [BEN, HOME],
    texting_consent: { [BEN]: { number: BEN } },
  }))
  await two.sync()
  return { practice, computer, one, two, keepId: ana.person_id, dropId: ben.person_id }
}

type Trouble = 'refused' | 'notSent' | 'unknown' | 'killed' | 'crossed by a merge the other way' | 'crossed by an edit'

test.each<Trouble>([
  'refused',
  'notSent',
  'unknown',
  'killed',
  'crossed by a merge the other way',
  'crossed by an edit',
])('a merge loses nothing when any of its requests is %s', async (trouble) => {
  // `step` is the number of the request to disturb. If a merge made five requests, steps 1 to 5
  // would each hit one, and step 6 would find none, leave `isMet` false and end the loop after its
  // checks.
  for (let [step, isMet] = [1, true]; isMet; step += 1) {
    const { practice, computer, one, two, keepId, dropId } = await duplicates()
    let requests = 0
    isMet = false
    practice.before = async (call) => {
      requests += 1
      if (requests !== step) return
      isMet = true
      practice.before = async () => {}
      if (trouble === 'killed') one.state.current = false
      else if (trouble === 'crossed by a merge the other way') await two.merge(dropId, keepId).catch(() => {})
      else if (trouble === 'crossed by an edit')
        await two.update(dropId, (ben) => ({ ...ben, notes: `${ben.notes}\n\nAnd to nuts` })).catch(() => {})
      else practice.fail.push({ method: call.split(' ')[0] ?? '', outcome: trouble })
      // The request never settles, as in a process that ended, so the race below is decided by its
      // 50 ms timer.
      if (trouble === 'killed') await new Promise(() => {})
    }
    const isMerged = await Promise.race([
      one.merge(keepId, dropId).then(
        () => true,
        () => false,
      ),
      wait(50, false),
    ])
    // The rest of a merge runs in the background.
    await wait(10)
    // When the merge made fewer requests than `step`, the hook is still counting, and the syncs
    // below would set it off.
    practice.before = async () => {}
    const later = one.state.current ? one : computer({ database: one.database })
    for (const store of [later, two, later, two]) await store.sync()

    const left = JSON.stringify(practice.people())
    for (const part of ['Ana', ANA, BEN, HOME, 'Mornings', 'Allergic to latex', 'vip', 'couple', `"number":"${BEN}"`])
      expect(left, `${part} at request ${step}`).toContain(part)
    const revs = async (store: typeof one) =>
      (await store.list()).map(({ person_id, rev }) => `${person_id} ${rev}`).toSorted()
    expect(await revs(later)).toEqual(await revs(two))
    // Before the first change there is nothing to finish.
    const isFinished = isMerged || (trouble === 'killed' && step > READS)
    // A merge that failed in another way may leave two contacts, so 1 is compared with itself
    // then. When it is killed at request 3, the journal entry is already saved, and the syncs must
    // finish the merge.
    expect(isFinished ? practice.people().length : 1, `at request ${step}`).toBe(1)
  }
})

test('a merged contact is found by its old id and numbers, and its faxes move', async () => {
  const { practice, one, two, keepId, dropId } = await duplicates()
  expect(await one.merge(keepId, dropId)).toMatchObject({ first_name: 'Ana', notes: 'Mornings\n\nAllergic to latex' })
  await vi.waitFor(() => expect(practice.asked).toContain(`faxes ${dropId} ${keepId}`))
  await two.sync()
  expect(await two.find(dropId)).toMatchObject({ person_id: keepId, phones: [ANA, HOME, BEN] })
  await expect(two.create(newPayload({ phones: [BEN] }))).rejects.toMatchObject({ existing: { person_id: keepId } })
  await expect(one.merge(keepId, dropId)).rejects.toThrow('CONTACT_GONE')
})

test('a merged client’s numbers pass for nobody else’s on a computer that reads the whole merge at once', async () => {
  const { practice, one, two, keepId, dropId } = await duplicates()
  // Only the deletion of a contact with a name leaves marks on its numbers, so a nameless one
  // wouldn't put this to the test.
  await one.update(dropId, (ben) => ({ ...ben, first_name: 'Anita' }))
  await two.sync()
  await one.merge(keepId, dropId)
  await vi.waitFor(() => expect(practice.asked).toContain(`faxes ${dropId} ${keepId}`))
  await two.sync()
  // Gives BEN up and takes it back, as only a gained number is checked for an earlier owner.
  for (const phones of [[ANA], [ANA, BEN]]) await two.update(keepId, (ana) => ({ ...ana, phones }))
  expect((await two.get(keepId))?.taken_phones).toBeUndefined()
})

test('a merge that would cut a note is refused before anything changes', async () => {
  const { practice, one, keepId, dropId } = await duplicates()
  // These 3,990 characters fit alone. With 2 line breaks and the 17 characters of the other note
  // they come to 4,009, which is refused.
  await one.update(keepId, (ana) => ({ ...ana, notes: 'x'.repeat(3990) }))
  const before = practice.people()
  await expect(one.merge(keepId, dropId)).rejects.toThrow('NOTES_TOO_LONG')
  expect(practice.people()).toEqual(before)
})

test('a contact that changed since someone decided to delete it stays, and can be deleted once it was seen', async () => {
  const { practice, one, two, dropId } = await duplicates()
  await two.update(dropId, (ben) => ({ ...ben, first_name: 'Ben' }))
  await expect(one.remove(dropId)).rejects.toThrow('CONTACT_CHANGED')
  expect(await one.get(dropId)).toMatchObject({ first_name: 'Ben' })
  // The refusal left `one` with the changed contact, so the second call deletes what has been
  // seen.
  await one.remove(dropId)
  expect(practice.people()).toHaveLength(1)
})
