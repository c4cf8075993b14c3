/*
 * Shows the team's note as a button that turns into an editor, and keeps unsaved text per person
 * so that it outlives this component. The kept text seeds the editor on mount, and from then on
 * useKeepNote follows the draft. A draft holds its text and the note it started from: comparing
 * the two shows whether the user changed anything, and comparing the start with the current note
 * shows whether a colleague did.
 */
import { Input } from 'antd'
import { useEffect, useState } from 'react'

import { CONTACTS_SPINE_COPY as COPY } from '#renderer/contacts/contactsCopy.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { AboutActions, AboutBlock, AboutForm, AboutSave, AboutSub } from './AboutBlock.tsx'
import { keptNote, useKeepNote } from './keptNote.ts'
import { useEditor } from './useEditor.ts'

interface TeamNoteProps {
  personId: string
  note: string
  /** The contact is gone, so the note can only be copied. */
  gone: boolean
  /** Whether there are unsaved words. */
  onWriting: (writing: boolean) => void
  onSave: (text: string) => Promise<void>
}

export function TeamNote({ personId, note, gone, onWriting, onSave }: TeamNoteProps) {
  // Read once, so it stays the same object. A restored draft is recognised by that and doesn't
  // take the focus, unlike one opened by a click.
  const [kept] = useState(() => keptNote(personId, note))
  const { draft, setDraft, refocus, close } = useEditor(kept)
  const save = useAction(onSave, { check: ['contacts'], inline: true, failure: COPY.saveFailed, onDone: close })
  const writing = useKeepNote(personId, draft)
  // The cleanup reports false, so the parent isn't left believing in unsaved words after this
  // unmounts. An onWriting that changes on each render would make this run each time.
  useEffect(() => {
    onWriting(writing)
    return () => onWriting(false)
  }, [writing, onWriting])

  function cancel() {
    close()
    save.clear()
  }

  // On focus the cursor moves to the end of an untouched note: 4000 is the field's maximum length,
  // so it lies at or past the last character.
  return (
    <AboutBlock label={COPY.note} error={save.error}>
      {draft ? (
        // An untouched note is not sent: it would put back what a colleague has changed meanwhile.
        <AboutForm onSubmit={() => (draft.text === draft.from ? cancel() : save.run(draft.text))}>
          <Input.TextArea
            autoFocus={draft !== kept}
            aria-label={COPY.note}
            autoSize={{ minRows: 2, maxRows: 8 }}
            maxLength={4000}
            readOnly={save.busy}
            value={draft.text}
            onFocus={({ target }) => target.value === draft.from && target.setSelectionRange(4000, 4000)}
            onChange={({ target }) => setDraft({ ...draft, text: target.value })}
          />
          {gone ? (
            <AboutSub>{COPY.gone}</AboutSub>
          ) : (
            note !== draft.from && !save.busy && <AboutSub>{COPY.noteChanged(note)}</AboutSub>
          )}
          <AboutActions>
            <LinkButton onClick={cancel}>Cancel</LinkButton>
            <AboutSave disabled={save.busy || gone} />
          </AboutActions>
        </AboutForm>
      ) : (
        <button
          type="button"
          className="kivo-about-block__note"
          data-empty={!note || undefined}
          aria-label={note ? 'Edit note for the team' : undefined}
          aria-description={note || undefined}
          autoFocus={refocus}
          onClick={() => setDraft({ text: note, from: note })}
        >
          {note || COPY.noteEmpty}
        </button>
      )}
    </AboutBlock>
  )
}
