/*
 * Shows the newsletter rules that apply, with the due ones above the children, each with a button
 * to acknowledge it. Once none is due, a link below the children opens the whole list.
 * Acknowledging tells the service and also hides the note locally.
 */
import { useState, type ReactNode } from 'react'

import './ruleNotes.css'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { NOTE_SEEN_FAILED, type NewsletterNote, type NoteId } from '#shared/newsletters/newsletters.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

/** A failure isn't worth a word: the note itself says what matters. */
const openRules = () =>
  void window.kivo.system.openExternal(`${kivoConfig.siteUrl}/resources/newsletters-the-rules`).catch(() => {})

/** The rules for newsletters: what is due comes first, the rest opens on demand. `children` stand in between. */
export function RuleNotes({ children }: { children: ReactNode }) {
  // Lasts only as long as this component is mounted; the service's answer decides what is due
  // after that.
  const [dismissed, setDismissed] = useState<readonly NoteId[]>([])
  const [open, setOpen] = useState(false)
  const { data, set } = useLoad({ key: ['newsletters', 'notes'], load: () => window.kivo.newsletters.notes() })
  const seen = useAction(
    async (id: NoteId) => {
      const answer = await window.kivo.newsletters
        .markNoteSeen(id)
        .catch(() => ({ ok: false as const, error: NOTE_SEEN_FAILED }))
      // Runs after a failed call too, since the catch above turns a rejection into an answer. The
      // note therefore leaves the screen either way.
      setDismissed((all) => [...all, id])
      return answer
    },
    { failure: NOTE_SEEN_FAILED, onDone: set },
  )
  // While loading, or after a failed answer, this is empty and only the children show.
  const notes = data?.ok ? data.notes.filter(({ applies }) => applies) : []
  // With two notes that apply and one of them due, that one shows alone. After "Got it", due is
  // empty and the link lists both.
  const due = notes.filter((note) => note.due && !dismissed.includes(note.id))

  return (
    <>
      {due.map((note) => (
        <RuleNote key={note.id} note={note}>
          <ActionButton busy={seen.busy} onClick={() => seen.run(note.id)}>
            Got it
          </ActionButton>
        </RuleNote>
      ))}
      {children}
      {notes.length > 0 && due.length === 0 && (
        <section>
          <LinkButton expanded={open} onClick={() => setOpen(!open)}>
            Rules for newsletters
          </LinkButton>
          {open && notes.map((note) => <RuleNote key={note.id} note={note} />)}
        </section>
      )}
    </>
  )
}

const RuleNote = ({ note, children }: { note: NewsletterNote; children?: ReactNode }) => (
  <section className="kivo-rule-notes" role="note" aria-label={note.title}>
    <h3>{note.title}</h3>
    <p>{note.text}</p>
    <div>
      {children}
      <LinkButton onClick={openRules}>Read more in Help</LinkButton>
    </div>
  </section>
)
