/*
 * Lets someone choose between the practice name and a name of its own as a line's caller ID. The
 * choice and the typed text together give one value, where null stands for the practice name; that
 * value is saved, compared with the current one and handed to the callbacks. Going back to the
 * practice name closes the dialog with a toast whose undo saves the earlier name again.
 */
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { CALLER_ID_COPY } from '#renderer/frame/practice/callerIdCopy.ts'
import { CallerIdField, nextFoldNote } from '#renderer/frame/practice/CallerIdField.tsx'
import { callerIdFromPerson, checkCallerId } from '#renderer/frame/practice/callerIdRules.ts'
import { usePracticeCallerId } from '#renderer/frame/practice/usePractice.ts'
import { nameOfLine, ownerIdOf } from '#renderer/lines/lineWords.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Fields } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { InfoIcon } from '#ui/icons/icons.ts'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'
import { useToast } from '#ui/useToast.ts'

import type { DetailModalProps } from './NameModal.tsx'

const OWN_LABEL = 'A name for this line only'
const UNDO_SECONDS = 6

export function LineCallerIdDialog({ line, onSaved, onClose }: DetailModalProps) {
  const toast = useToast()
  const { name: practiceName } = usePracticeCallerId()
  const practiceWords = practiceName ?? 'your practice name'
  // A blank override counts as none, so the dialog then starts on the practice name.
  const own = line.caller_id_name_override?.trim() || null
  // Empty for a shared line or an owner without a name.
  const person = (ownerIdOf(line) && line.owner?.person_name) || ''
  const suggestion = callerIdFromPerson(person)
  const [choice, setChoice] = useState<'practice' | 'line'>(own ? 'line' : 'practice')
  // Filled in even while the practice name is chosen, so the suggestion is ready when the choice
  // changes.
  const [text, setText] = useState(own ?? suggestion)
  const [foldNote, setFoldNote] = useState<string | null>(null)
  const check = checkCallerId(text)
  const name = choice === 'line' ? check.value : null

  // A refusal comes back as an answer instead of an exception. Status 403 gets a code of its own,
  // which picks the wording in `words.codes`. On success the name just sent is laid over the
  // returned line, so the caller sees it whatever the answer holds.
  async function setName(caller_id_name_override: string | null) {
    const answer = await window.kivo.lineControls.setCallerIdName(line.id, caller_id_name_override)
    if (!answer.ok) return answer.status === 403 ? { ...answer, code: 'FORBIDDEN' } : answer
    return { ...answer.line, caller_id_name_override }
  }
  const words = {
    failure: 'Couldn’t save. Check your connection and try again.',
    codes: { FORBIDDEN: CALLER_ID_COPY.forbidden },
  }
  // A separate action, because it runs from the toast after the dialog has closed and so can't
  // show its error inside it.
  const undo = useAction(setName, { ...words, check: ['lines'], onDone: (fields) => onSaved(fields) })
  const save = useAction(setName, {
    ...words,
    check: ['lines'],
    inline: true,
    onDone(fields, saved) {
      onSaved(fields)
      onClose()
      // Only a return to the practice name gets a toast. `own` here is still the name from before
      // the save, which is what undo sends.
      if (saved !== null) return
      const action = { label: CALLER_ID_COPY.undo, onClick: () => undo.run(own) }
      toast.info(`${nameOfLine(line)} shows ${practiceWords} again`, { seconds: UNDO_SECONDS, action })
    },
  })
  // Blocks Save from then on. The message goes to the name field if that is showing, otherwise to
  // the dialog, so it doesn't appear twice.
  const forbidden = save.failure?.code === 'FORBIDDEN'

  const field = choice === 'line' && (
    <CallerIdField
      autoFocus
      label={OWN_LABEL}
      text={text}
      foldNote={foldNote}
      hint={!own && text === suggestion ? `Suggested from ${person}, whose line this is.` : null}
      override={forbidden ? save.error : null}
      onText={(next, fold) => {
        setText(next)
        setFoldNote(nextFoldNote(foldNote, fold))
      }}
    />
  )
  return (
    <Dialog
      title={`Caller ID for ${nameOfLine(line, 'this line')}`}
      centered
      onClose={onClose}
      busy={save.busy}
      error={!(forbidden && field) && save.error}
      action={{
        label: 'Save',
        disabled: name === own || forbidden || (choice === 'line' && !check.canSave),
        onClick: () => save.run(name),
      }}
    >
      <Fields>
        <p>What people see when someone calls from this line.</p>
        <RadioCardGroup
          aria-label={CALLER_ID_COPY.label}
          value={choice}
          onChange={setChoice}
          options={[
            { value: 'practice', label: 'Practice name', description: 'Same as every other line', meta: practiceName },
            { value: 'line', label: OWN_LABEL, details: field },
          ]}
        />
        <Hint icon={<InfoIcon size={14} />}>
          For one person’s direct line. Every other line keeps {practiceWords}. Carriers take 1–3 days to show a change.
        </Hint>
      </Fields>
    </Dialog>
  )
}
