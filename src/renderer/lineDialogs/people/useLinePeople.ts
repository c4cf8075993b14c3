/*
 * Loads who is on a line and who else could be, and offers the changes of that list as actions
 * with their own messages. Each action runs through andRead, which reads the list again before the
 * action settles and then tells the parent. The people, the owner and the line itself come from
 * the same read, so the question asked before a removal judges the members that are on show.
 */
import { useId } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction, type ActionOptions } from '#renderer/data/saving/useAction.ts'
import type { LineModalProps } from '#renderer/lineDialogs/LineDialog.tsx'
import { useToast } from '#ui/useToast.ts'

import { linePeople, type LinePerson } from './linePeople.ts'
import { readLineWithout } from './whoStays.ts'

/**
 * A line that is missing from the service's list makes the read fail, so it can't pass for a line
 * without people.
 */
async function readPeople(lineId: string) {
  const { lineControls, users, auth } = window.kivo
  // The copies on this computer keep people who were taken off the line elsewhere.
  const [lines, staff, session] = await Promise.all([lineControls.all(), users.list(), auth.getSession()])
  const line = lines.find(({ id }) => id === lineId)
  if (!line) throw new Error('This line is gone.')
  return { ...linePeople(line.members, staff, session?.user_email ?? ''), line }
}

/** The people on a line, and every change of them. After each change, done or failed, the list is read again. */
export function useLinePeople({ line, onChanged }: Pick<LineModalProps, 'line' | 'onChanged'>) {
  const { lines } = window.kivo
  const toast = useToast()
  // The useId in the key gives each mounted dialog a read of its own.
  const team = useLoad({
    key: ['lineDialogs', 'people', useId()],
    load: () => readPeople(line.id),
    live: { signals: ['line'], pollMs: false },
  })
  // Until a read succeeds the lists are empty and atService is undefined; readWithout then answers
  // 'someone' with an unknown key.
  const { people = [], owner, others = [], line: atService } = team.data ?? {}

  // An error from the work still reaches the action, because finally doesn't swallow it. Changes
  // made of several calls can stop halfway, so the list is read again after a failure too.
  async function andRead(work: () => Promise<void>): Promise<void> {
    try {
      await work()
    } finally {
      await team.reload()
      onChanged()
    }
  }

  // One person can stand on the line under several ids, and each has to go. The calls run one
  // after another, so a failure leaves the later ids in place.
  async function takeOff({ ids }: LinePerson): Promise<void> {
    for (const id of ids) await lines.removeMember(line.id, id)
  }

  // The new owner is named before the old one becomes an admin: if the first call fails, the old
  // owner keeps the role.
  async function makeOwner({ ids: [next = ''] }: LinePerson): Promise<void> {
    await lines.addMember(line.id, next, 'owner')
    for (const id of owner?.ids ?? []) await lines.addMember(line.id, id, 'admin')
  }

  const says = <Args extends unknown[]>(failure: string, done: string): ActionOptions<Args, void> => ({
    failure,
    onDone: () => toast.success(done),
  })

  const add = useAction(
    (userId: string) => andRead(() => lines.addMember(line.id, userId)),
    says('Failed to add member', 'Added. The line is ready on their computer.'),
  )
  const remove = useAction((person: LinePerson) => andRead(() => takeOff(person)), {
    ...says<[LinePerson]>('Failed to remove member', 'Member removed'),
    keyOf: ({ ids }) => ids.join(),
  })
  // Sharing adds everybody in others. Restricting compares by identity, so owner has to be the
  // very object that is in people, or the owner would be taken off too.
  const share = useAction(
    (shared: boolean) =>
      andRead(async () => {
        if (shared) for (const { user_id } of others) await lines.addMember(line.id, user_id)
        else for (const person of people.filter((one) => one !== owner)) await takeOff(person)
      }),
    {
      failure: 'Failed to update sharing',
      onDone: (_nothing, shared) =>
        toast.success(shared ? 'Line shared with all team members' : 'Line restricted to owner only'),
    },
  )
  const handOver = useAction(
    (next: LinePerson) => andRead(() => makeOwner(next)),
    says('Failed to transfer ownership', 'Ownership transferred'),
  )
  const leave = useAction(
    (me: LinePerson) =>
      andRead(async () => {
        // The first other person in the list inherits. If Sam owns the line and Dana and Lee
        // follow, Dana becomes owner, Sam an admin, and then Sam is taken off.
        const next = people.find((one) => one !== me)
        // Without a new owner nobody could restrict the line again, so a failed hand-over keeps them on it.
        if (next && me === owner) await makeOwner(next)
        await takeOff(me)
      }),
    says('Failed to leave line', 'You have left this line'),
  )

  return {
    team,
    // Both kinds of id go along, because whoStays compares them with the members' user_id when
    // devices are unknown and with sub otherwise.
    readWithout: (leaving: readonly LinePerson[]) =>
      readLineWithout(
        atService,
        leaving.flatMap(({ ids, userId }) => [...ids, userId]),
      ),
    people,
    owner,
    others,
    hasTeam: people.length + others.length > 1,
    shared: team.data !== undefined && others.length === 0 && people.length > 1,
    busy: add.busy || remove.busy || share.busy || handOver.busy || leave.busy,
    add,
    remove,
    share,
    handOver,
    leave,
  }
}
