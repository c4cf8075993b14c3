/*
 * Shows who a line rings and for how long, and lets admins add people, remove them and change the
 * ring time. The people come from `useRinging`, while the ring time comes from the `line` prop.
 * Every change runs through one shared `useAction`, so its busy state disables the other controls
 * and its failure shows in the sheet's error line. After someone joins or leaves, both the people
 * and the server lines are reloaded before the parent is told.
 */
import { Button, Select } from 'antd'
import { useEffect, useRef, useState } from 'react'

import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { Box, ControlRow } from '#renderer/lineDialogs/FormParts.tsx'
import { offLineQuestion } from '#renderer/lineDialogs/people/offLineQuestion.ts'
import { readLineWithout } from '#renderer/lineDialogs/people/whoStays.ts'
import { nameOfLine, nameOfUser, ownerIdOf } from '#renderer/lines/lineWords.ts'
import { useRinging } from '#renderer/lines/useRinging.ts'
import { reloadServerLines, showLineChange } from '#renderer/lines/useServerLines.ts'
import { deviceWord } from '#shared/account/devices.ts'
import { isPaused, type RingingPerson, type ServerLine } from '#shared/lines/lines.ts'
import { DEFAULT_RING_SECONDS } from '#shared/lines/lineSettings.ts'
import { roleLabel } from '#shared/team/roles.ts'
import { dots } from '#shared/values/words.ts'
import { Avatar } from '#ui/Avatar.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { Hint } from '#ui/Hint.tsx'
import { PlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useNow } from '#ui/useNow.ts'
import { useToast } from '#ui/useToast.ts'

import { Sheet } from './Sheet.tsx'

import './whoAnswers.css'

/**
 * These are the choices offered, not the only values that can be shown. A stored 35 isn't in the
 * list, but `labelRender` still writes "35 seconds".
 */
const RING_LENGTHS = [10, 15, 20, 25, 30, 40, 50, 60].map((value) => ({ value, label: `${value} seconds` }))
const KEY_NOT_CHANGED = 'They’re off the line. Its key couldn’t be changed just now; Kivo changes it as soon as it can.'

/**
 * A pause wins over the device list, so a paused person's devices aren't named even when they are
 * set to ring.
 */
function devicesText(person: RingingPerson, now: number): string {
  if (isPaused(person, now)) return 'Paused their calls'
  // Filters and names in one pass, with `flatMap` dropping a device by returning []. A device
  // without a name goes by its platform's word.
  const names = (on: boolean) =>
    person.devices.flatMap(({ rings, name, platform }) => (rings === on ? name || deviceWord(platform) : [])).join(', ')
  // With "Desk" and "Laptop" ringing and "Tablet" not, the parts are "Desk, Laptop" and "Tablet
  // off". Without the `&&`, a person with no silent device would get a stray " off".
  return dots(names(true), names(false) && `${names(false)} off`) || 'No devices signed in yet'
}

export interface WhoAnswersSheetProps {
  line: ServerLine
  /**
   * When false, the ring time is shown but disabled, and the buttons for removing and adding
   * aren't drawn.
   */
  admin: boolean
  onClose: () => void
  /** Someone joined or left the line. */
  onChanged: () => void
}

export function WhoAnswersSheet({ line, admin, onClose, onChanged }: WhoAnswersSheetProps) {
  const ringing = useRinging(line.id)
  const now = useNow().getTime()
  const confirm = useConfirm()
  const toast = useToast()
  // Takes the work as an argument, so that adding, removing and ring time share one `busy` and one
  // `error` instead of each having their own.
  const change = useAction((work: () => Promise<void>) => work(), {
    failure: 'Couldn’t save',
    check: ['lines'],
    inline: true,
  })

  // Order matters here: the reloads must follow the work to see its result, and they run side by
  // side because neither needs the other. If the work throws, nothing is reloaded and `onChanged`
  // isn't called.
  const changePeople = (work: () => Promise<void>) =>
    change.run(async () => {
      await work()
      await Promise.all([ringing.reload(), reloadServerLines()])
      onChanged()
    })

  // Reads how the line would stand without this person before asking, because the question depends
  // on that, on whether they own the line and on whether they are the user.
  async function remove({ sub, name, me }: RingingPerson) {
    const question = offLineQuestion({
      name,
      isMe: me,
      ...(await readLineWithout(line, [sub])),
      isOwner: sub === ownerIdOf(line),
    })
    // No question means the removal goes ahead without asking. A declined one ends here, before
    // anything is sent.
    if (question && !(await confirm(question))) return
    changePeople(async () => {
      const { keyRotated } = await window.kivo.lines.removeMember(line.id, sub)
      // A warning and not a thrown error, because the person is already off the line. Throwing
      // would skip the reloads and leave them in the list.
      if (!keyRotated) toast.warning(KEY_NOT_CHANGED, { seconds: 10 })
    })
  }

  // Sends this one field and then patches the shown line, with no reload. The Select has no state
  // of its own and reads `line`, so it doesn't move to the new length if the update fails.
  const setRingSeconds = (voicemail_ring_seconds: number) =>
    change.run(async () => {
      await window.kivo.lines.update(line.id, { voicemail_ring_seconds })
      showLineChange(line.id, { voicemail_ring_seconds })
    })

  return (
    <Sheet
      title={`Who answers ${nameOfLine(line, 'this line')}`}
      onClose={onClose}
      error={change.error}
      footerNote={change.busy && 'Saving…'}
      footerActions={
        <Button type="primary" onClick={onClose}>
          Done
        </Button>
      }
    >
      <p>Their devices ring together when you’re open.</p>
      <Box>
        <ControlRow title="Ring for" note="Then the next step takes over">
          <Select
            aria-label="Ring for"
            disabled={!admin || change.busy}
            options={RING_LENGTHS}
            popupMatchSelectWidth={false}
            labelRender={({ value }) => `${value} seconds`}
            value={line.voicemail_ring_seconds ?? DEFAULT_RING_SECONDS}
            onChange={setRingSeconds}
          />
        </ControlRow>
      </Box>
      <Loaded from={ringing} what="the people on this line">
        {(record) => (
          <>
            {!record?.people.length && <Hint>Nobody is on this line yet.</Hint>}
            {record?.people.map((person) => (
              <div key={person.sub} className="kivo-who-answers" role="group" aria-label={person.name || 'Someone'}>
                <Avatar name={person.name || '?'} tone="soft" />
                <ControlRow
                  title={
                    <>
                      {person.name || 'Someone'}
                      {person.me && ' (you)'}{' '}
                      <span className="kivo-text-quiet kivo-who-answers__role">{roleLabel(person.role ?? '')}</span>
                    </>
                  }
                  note={devicesText(person, now)}
                >
                  {admin && (
                    <LinkButton disabled={change.busy} onClick={() => void remove(person)}>
                      Remove
                    </LinkButton>
                  )}
                </ControlRow>
              </div>
            ))}
            {admin && (
              <AddSomeone
                onLine={record?.people ?? []}
                disabled={change.busy}
                onChoose={(userId) => changePeople(() => window.kivo.lines.addMember(line.id, userId))}
              />
            )}
          </>
        )}
      </Loaded>
      <Hint>Each person chooses which of their own devices ring, from this line’s page.</Hint>
    </Sheet>
  )
}

interface AddSomeoneProps {
  onLine: readonly RingingPerson[]
  disabled: boolean
  onChoose: (userId: string) => void
}

/**
 * Switches between a button and an opened picker. Choosing someone or leaving the picker brings
 * the button back.
 */
function AddSomeone({ onLine, disabled, onChoose }: AddSomeoneProps) {
  const users = usePracticeUsers()
  const [picking, setPicking] = useState(false)

  // A change takes away the control that had the focus.
  const button = useRef<HTMLButtonElement>(null)
  // Runs on mounting and whenever `disabled` changes. Focus sits on the body when the focused
  // control was removed, such as the Remove button of a person now gone. The check for that keeps
  // this from taking focus away from a control still in use.
  useEffect(() => {
    if (!disabled && document.activeElement === document.body) button.current?.focus()
  }, [disabled])

  if (!picking) {
    return (
      <div>
        <Button ref={button} icon={<PlusIcon size={14} />} disabled={disabled} onClick={() => setPicking(true)}>
          Add someone
        </Button>
      </div>
    )
  }
  // Leaves out people already on the line, matching a user's `user_id` with a person's `sub`.
  // Until the team has loaded this is empty, and `notFoundContent` tells loading, failure and an
  // exhausted list apart.
  const others = users.data?.filter(({ user_id }) => !onLine.some(({ sub }) => sub === user_id)) ?? []
  return (
    <Select<string>
      autoFocus
      defaultOpen
      showSearch={{ optionFilterProp: 'label' }}
      aria-label="Choose someone on your team"
      placeholder="Choose someone on your team"
      notFoundContent={users.failed ? 'Couldn’t load your team.' : users.loading ? 'Loading…' : 'Nobody else to add.'}
      options={others.map((user) => ({ value: user.user_id, label: nameOfUser(user) }))}
      onBlur={() => setPicking(false)}
      onChange={(userId) => {
        // Closes the picker first, so the button is what stands there, disabled, while the
        // parent's change runs.
        setPicking(false)
        onChoose(userId)
      }}
    />
  )
}
