import { Select } from 'antd'
import { useState } from 'react'

import { NeedList } from '#renderer/data/needs/NeededBy.tsx'
import { useNeedsLoad } from '#renderer/data/needs/useNeeds.ts'
import { firstNameOf, memberName } from '#renderer/practice/team/teamWords.ts'
import type { TeamMember } from '#shared/team/team.ts'
import { Field } from '#ui/Field.tsx'

/** Stands for nobody. It can't be anyone's id. */
const NOBODY = ''

/** What the practice's forms, automations and lines still expect of someone who leaves, and who does it from then on. */
export function useTakeover(leaver: TeamMember, members: readonly TeamMember[], onLeave: () => void) {
  const { user_id, email } = leaver
  const first = firstNameOf(leaver)
  const { data: found, reload } = useNeedsLoad({ kind: 'colleague', id: user_id, name: memberName(leaver), email })
  const team = members.filter((one) => one.user_id !== user_id)
  const [chosen, setChosen] = useState<string | null>(null)
  const tasks = found?.needs.filter(({ handOver }) => handOver) ?? []
  const mustChoose = tasks.some((task) => task.mustChoose)
  const choice = chosen ?? (mustChoose ? null : (team.find(({ me }) => me)?.user_id ?? NOBODY))
  const others = found?.needs.filter(({ handOver }) => !handOver) ?? []

  /** Before the removal, so that no client meets a gap. Rejects with what the person should read. */
  async function handOver(): Promise<void> {
    const heir = team.find((one) => one.user_id === choice)
    if (!heir) return
    const successor = { user_id: heir.user_id, name: memberName(heir), email: heir.email }
    try {
      // After a refusal, somebody else may be chosen for all of it.
      for (const { canTake } of tasks) await canTake?.(successor)
      // One at a time: two may change the same form.
      for (const { handOver: run } of tasks) await run?.(successor)
    } catch (error) {
      // Some are handed over by now, and what a colleague has deleted meanwhile must not keep the leaver here.
      void reload()
      throw error
    }
  }

  const part = (
    <>
      {tasks.length > 0 && <p>{first} does this for your practice now:</p>}
      <NeedList found={{ needs: tasks, isComplete: true }} onOpen={onLeave} />
      {tasks.length > 0 && (
        <Field
          label="Who takes it over?"
          hint={choice === null && 'Callers in crisis depend on this, so choose someone.'}
        >
          {(control) => (
            <Select
              {...control}
              value={choice}
              placeholder="Choose someone"
              options={[
                ...team.map((one) => ({ value: one.user_id, label: memberName(one) })),
                { value: NOBODY, label: 'Nobody yet' },
              ]}
              onChange={setChosen}
            />
          )}
        </Field>
      )}
      {others.length > 0 && <p>This stays as it is until someone changes it:</p>}
      <NeedList found={found && { needs: others, isComplete: found.isComplete }} onOpen={onLeave} />
    </>
  )
  return { part, handOver, isReady: found !== undefined && choice !== null }
}

export type Takeover = ReturnType<typeof useTakeover>
