/*
 * Lets someone choose who a line belongs to: one of the people on it, or the whole practice. The
 * candidates come from the line's ringing data, so the choices appear only once that has loaded.
 * The chosen value is turned into an owner for the server, and after success the caller gets the
 * same owner with a display name added.
 */
import { useState } from 'react'

import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { ownerIdOf, ownerWords } from '#renderer/lines/lineWords.ts'
import { useRinging } from '#renderer/lines/useRinging.ts'
import type { LineOwner } from '#shared/lines/lines.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Fields } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import type { DetailModalProps } from './NameModal.tsx'

/**
 * Radio cards need a text value, so this stands for the missing owner of a shared line.
 */
const SHARED = 'shared'

export function OwnerModal({ line, onSaved, onClose }: DetailModalProps) {
  const ringing = useRinging(line.id)
  const people = ringing.data?.people ?? []
  const current = ownerIdOf(line) ?? SHARED
  const [choice, setChoice] = useState(current)
  // Worked out on each render, so Save sends the choice on screen.
  const owner: LineOwner = choice === SHARED ? { kind: 'shared' } : { kind: 'person', person_user_id: choice }
  const save = useAction(() => window.kivo.lineControls.setOwner(line.id, owner), {
    failure: 'Couldn’t save. Try again.',
    check: ['lines'],
    inline: true,
    onDone() {
      // The server call takes only the id, so the name is looked up here for the rows that show
      // it. "shared" matches nobody and gives null.
      onSaved({ owner: { ...owner, person_name: people.find(({ sub }) => sub === choice)?.name ?? null } })
      onClose()
    },
  })

  return (
    <Dialog
      title="Whose line is this?"
      centered
      onClose={onClose}
      busy={save.busy}
      error={save.error}
      action={{ label: 'Save', disabled: choice === current, onClick: save.run }}
    >
      <Loaded from={ringing} what="the people on this line">
        {() => (
          <Fields>
            <RadioCardGroup
              aria-label="Whose line is this?"
              value={choice}
              onChange={setChoice}
              options={[
                { value: SHARED, label: ownerWords(null), description: 'Your practice colour on the share card.' },
                ...people.map(({ sub, name }) => ({
                  value: sub,
                  label: ownerWords(name ?? ''),
                  description: sub === choice && 'Their own gold card. Clients save it as their number.',
                })),
              ]}
            />
            <Hint>
              {people.length > 0
                ? 'Only people on this line can own it. To give it to someone else, add them in Who answers first.'
                : 'Add someone to this line first to make it their direct line.'}
            </Hint>
          </Fields>
        )}
      </Loaded>
    </Dialog>
  )
}
