/*
 * Edits one video link that saves itself. Typing makes a draft that covers the stored link;
 * leaving the field or pressing Enter checks the draft and sends it in normalized form. A finished
 * save drops the draft, so the stored link shows again, and the line under the input tells how the
 * save is going.
 */
import { Input } from 'antd'
import { useId, useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { normalizeVideoLink, videoLinkInputProblem, videoLinkLabel } from '#shared/schedule/videoLink.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { useBriefly } from '#ui/useBriefly.ts'

import { saveErrorText } from './useBookingSettings.ts'

const SAVED_MS = 2000

interface VideoLinkFieldProps {
  label: string
  value: string | null | undefined
  hint: string
  disabled?: boolean
  onSave: (link: string | null) => Promise<unknown>
}

/** Saves when it is left or Enter is pressed. */
export function VideoLinkField({ label, value, hint, disabled = false, onSave }: VideoLinkFieldProps) {
  const id = useId()
  // Null while the field shows the stored link.
  const [typed, setTyped] = useState<string | null>(null)
  const [problem, setProblem] = useState<string | null>(null)
  const [saved, showSaved] = useBriefly(SAVED_MS)
  // Set once a stored link is about to be replaced or cleared, and not reset afterwards. The
  // notice it controls stays hidden while a save is running or an error is showing.
  const [hadOther, setHadOther] = useState(false)
  // A rejected save is turned into a result with `ok: false` and a message, so the action has text
  // to show beside the field.
  const save = useAction(
    (text: string) =>
      onSave(normalizeVideoLink(text)).catch((error: unknown) => ({
        ok: false,
        message: saveErrorText(error, 'Couldn’t save the link. Try again.'),
      })),
    {
      check: ['bookingSettings'],
      inline: true,
      keyOf: (text) => text,
      onDone: (_result, text) => {
        // Drops the draft only if it is still the text that was sent. If “abc” was sent and the
        // field has since become “abcd”, the newer text stays.
        setTyped((current) => (current === text ? null : current))
        showSaved()
      },
    },
  )

  function commit() {
    // Leaving the field without typing must not save anything.
    if (typed === null) return
    const found = videoLinkInputProblem(typed)
    setProblem(found)
    // Both sides are compared in normalized form, with undefined counted as null, so retyping the
    // stored link sends no request.
    if (found || normalizeVideoLink(typed) === (value ?? null)) return
    if (value) setHadOther(true)
    save.run(typed)
  }

  const error = problem ?? save.error
  return (
    <div className="kivo-schedule__field">
      <label className="kivo-schedule__label" htmlFor={id}>
        {label}
      </label>
      <Input
        id={id}
        type="url"
        placeholder="Paste a link"
        autoComplete="off"
        spellCheck={false}
        disabled={disabled}
        aria-invalid={!!error}
        status={error ? 'error' : ''}
        value={typed ?? videoLinkLabel(value)}
        onChange={({ target }) => {
          // Both kinds of error are about the earlier text, so they go as soon as it changes.
          setTyped(target.value)
          setProblem(null)
          save.clear()
        }}
        onBlur={commit}
        onPressEnter={commit}
      />
      <ErrorLine>{error}</ErrorLine>
      <p className="kivo-schedule__hint">
        {hint} <strong aria-live="polite">{save.busy ? 'Saving…' : saved && 'Saved'}</strong>
      </p>
      {hadOther && !save.busy && !error && (
        <p className="kivo-schedule__hint" role="status">
          Clients who are already booked have the old link.
        </p>
      )}
    </div>
  )
}
