/*
 * Changes which lines a member answers by saving the difference between what they have and what is
 * ticked. Save first asks about the lines to be left, then adds the new ones, then takes the
 * person off the old ones, with one call for each. With a and b now, and b and c ticked, it asks
 * about a, adds c and removes a.
 */
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { offLineQuestion } from '#renderer/lineDialogs/people/offLineQuestion.ts'
import { readLineWithout } from '#renderer/lineDialogs/people/whoStays.ts'
import { ownerIdOf } from '#renderer/lines/lineWords.ts'
import { useServerLines } from '#renderer/lines/useServerLines.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import type { TeamMember } from '#shared/team/team.ts'
import { andList } from '#shared/values/words.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { useToast } from '#ui/useToast.ts'

import { LineChecks } from './LineChecks.tsx'
import { firstNameOf, memberName } from './teamWords.ts'

interface LinesModalProps {
  member: TeamMember
  lines: readonly LineRecord[]
  /** The lines that the person answers now. */
  lineIds: string[]
  onClose: () => void
  onDone: () => void
}

export function LinesModal({ member, lines, lineIds, onClose, onDone }: LinesModalProps) {
  const toast = useToast()
  // Each finished step counts, so that a second "Save" goes on where the first one failed.
  const [current, setCurrent] = useState(lineIds)
  // What the person should end up with. Ticking alone changes nothing until Save.
  const [ticked, setTicked] = useState(lineIds)
  const { user_id: userId } = member

  const confirm = useConfirm()
  const { data: serverLines = [] } = useServerLines()

  async function askAndSave() {
    // All questions come before the first change, so one refusal stops the whole save before it
    // starts. Lines to be added need no question.
    for (const id of current.filter((one) => !ticked.includes(one))) {
      // May find nothing, as serverLines is empty until it has loaded. The person then doesn't
      // count as the owner, and the question speaks of "the line".
      const line = serverLines.find((one) => one.id === id)
      const question = offLineQuestion({
        name: memberName(member),
        isMe: member.me,
        ...(await readLineWithout(line, [userId])),
        isOwner: !!line && ownerIdOf(line) === userId,
        line: line?.display_name || 'the line',
      })
      if (question && !(await confirm(question))) return
    }
    // save is declared further down, but this runs only on a click, after the render that sets it.
    save.run()
  }

  async function saveLines() {
    const stillReadable: string[] = []
    for (const id of ticked.filter((one) => !current.includes(one))) {
      await window.kivo.lines.addMember(id, userId, 'member')
      // In this closure current stays as it was when the save began, so the updater form is needed
      // for each step to build on the one before.
      setCurrent((now) => [...now, id])
    }
    for (const id of current.filter((one) => !ticked.includes(one))) {
      const { keyRotated } = await window.kivo.lines.removeMember(id, userId)
      // The person is off the line even if its key wasn't replaced. The name is only kept for the
      // warning at the end.
      if (!keyRotated) stillReadable.push(lines.find((line) => line.id === id)?.display_name || 'a line')
      setCurrent((now) => now.filter((one) => one !== id))
    }
    return stillReadable
  }

  const save = useAction(saveLines, {
    failure: 'The lines couldn’t all be changed. Save again to finish.',
    check: ['lines'],
    inline: true,
    onDone: (stillReadable) => {
      if (stillReadable.length > 0)
        toast.warning(
          `${firstNameOf(member)} is off ${andList(stillReadable)}, but its key hasn’t been replaced yet. Kivo does that as soon as a computer that holds the key is online.`,
          { seconds: 12 },
        )
      onDone()
    },
  })

  return (
    <Dialog
      title={`Lines for ${memberName(member)}`}
      busy={save.busy}
      error={save.error}
      action={{ label: 'Save', busyLabel: 'Saving…', onClick: askAndSave }}
      onClose={onClose}
    >
      {lines.length > 0 ? (
        <LineChecks lines={lines} value={ticked} disabled={save.busy} onChange={setTicked} />
      ) : (
        <p>Your practice has no lines yet.</p>
      )}
    </Dialog>
  )
}
